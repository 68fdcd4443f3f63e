import { findCrowdGame } from '../../content/games/catalogue.ts'
import { withGamePoster } from '../../content/games/gameLayers.ts'
import { buildQuestionSlides } from '../../content/components/questionSlides.ts'
import { roleLabelFromId } from '../../content/pour/designRoles.ts'
import { bindingOf, fitTextAfterFill, isLiveBound, withWords } from '../../content/pour/pourItem.ts'
import { clockPlacesOf } from '../../content/quickCreate/clocks.ts'
import { initialKindState, type QuestionRequest } from '../../content/quickCreate/kindState.ts'
import { splitPairs } from '../../content/quickCreate/reading.ts'
import { plainDesignType } from '../../content/quickCreate/slideTypes.ts'
import {
  songOfSubmission,
  type QuickCreateSubmission,
  type SourceOptions,
} from '../../content/quickCreate/submission.ts'
import { formatPassageReference, parsePassageReference } from '../../content/scripture/references.ts'
import { parseChordProSong } from '../../content/songs/parseChordPro.ts'
import { buildSongBlock, withSongCredit } from '../../content/songs/songFacts.ts'
import { fitLayersToCanvas } from '../../layers/fitLayers.ts'
import type { Layer } from '../../layers/layer.ts'
import { withTriviaDefaults } from '../../model/presentationSettings.ts'
import { pourSlide, type PourResult } from '../../services/content/pourSlide.ts'
import { buildScriptureSlides } from '../../services/content/contentSlides.ts'
import { textEngine } from '../../services/content/textEngine.ts'
import { getCanvasFormat, normalizeFormatId } from '../../model/canvasFormats.ts'
import { fillFileFormats } from '../../model/formatLists.ts'
import type { PresentationSettings, StoreSlide } from '../../model/records.ts'
import { songSlideGenerator } from '../../services/songs/songSlideGenerator.ts'
import { programDefaultSlides } from '../projection/projectionDeps.ts'
import { styleSongSlides } from '../songs/songTheme.ts'
import { loadTemplates } from '../themes/applyTheme.ts'
import { addPouredSlides, lenderOf, pourRoleSlides, pourSettingOf, type PourSetting } from '../themes/roleSlides.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { withClocks } from './slideClocks.ts'

export interface QuickCreateBuildResult extends PourResult {
  /** The project that holds the template's pictures and swatches. */
  lender: string | undefined
  /** What a file of nothing but these slides is played with. */
  presentationSettings?: PresentationSettings
}
type Pour = (submission: QuickCreateSubmission, setting: PourSetting, mostSlides?: number) => Promise<PourResult>

const { getState: get } = useEditorStore

/** The first format is the primary one. */
function settingFor({ themeId, formatIds }: Pick<QuickCreateSubmission, 'themeId' | 'formatIds'>): PourSetting {
  const setting = pourSettingOf(get, get().getThemeById(themeId))
  const formats = formatIds.flatMap((id) => getCanvasFormat(id, get().availableFormats) ?? [])
  const target = formats[0] && { ...setting.target, formats, canvasSize: formats[0], primaryFormatId: formats[0].id }
  return { ...setting, theme: setting.theme ?? 'program-default', target: target ?? setting.target }
}

async function songTemplates({ templateSource, templateSlide }: PourResult, themeId: string | null) {
  const theme = templateSource === 'theme' ? get().getThemeById(themeId) : null
  if (theme) return { theme, templates: await loadTemplates(theme) }
  return { theme, templates: templateSource === 'brand' ? [templateSlide as StoreSlide] : programDefaultSlides() }
}

const pourSong: Pour = async (submission, setting, mostSlides) => {
  const {
    canvasSize: { width, height },
    formats = [],
    languageCode = 'en',
    primaryFormatId,
  } = setting.target
  const place = { canvasSize: { width, height }, languageCode, formatId: normalizeFormatId(primaryFormatId) }
  const song = songOfSubmission(submission)
  const empty = await pourSlide({ ...setting, role: 'lyrics' })
  const { theme, templates } = await songTemplates(empty, submission.themeId)
  const plain = (await songSlideGenerator({ ...song, ...place })).slides.slice(0, mostSlides).map((slide) => ({
    ...slide,
    variants: fillFileFormats({
      variants: slide.variants,
      formats,
      languageCode,
      primaryFormatId: place.formatId,
      reflow: fitLayersToCanvas,
    }),
  }))
  const facts = buildSongBlock(song, parseChordProSong(song.chordProSource).metadata, [])
  return { ...empty, slides: withSongCredit(styleSongSlides(plain, templates, theme), song.title, facts) }
}

const pourPassage: Pour = ({ content, options }, setting, mostSlides) => {
  const typed = parsePassageReference(options.reference ?? '')
  const reference = typed ? formatPassageReference(typed) : (options.reference ?? '')
  const passage = { reference, text: content['text'] ?? '', translation: options.translation }
  return buildScriptureSlides(passage, setting, { ...options, mostSlides })
}

const pourFields: Pour = async ({ role, content, media, addedFields, tier }, setting) => {
  const ofMedia = (field: 'fit' | 'alt') =>
    Object.fromEntries(Object.entries(media).map(([key, one]) => [key, one[field]]))
  const pictures = { mediaFields: media, mediaFits: ofMedia('fit'), mediaDescriptions: ofMedia('alt') }
  const poured = await pourRoleSlides(
    { ...setting, role, fields: content, ...pictures, ...(tier && { tier }) },
    addedFields,
  )
  const name = !Object.keys(content).length && Object.values(media)[0]?.name
  return name ? { ...poured, slides: poured.slides.map((slide) => ({ ...slide, name })) } : poured
}

/** In every format of every slide. */
function withLayers(poured: PourResult, change: (layers: Layer[]) => Layer[]): PourResult {
  const changed = <Holder extends { layers: Layer[] }>(holder: Holder) => ({ ...holder, layers: change(holder.layers) })
  const slides = poured.slides.map((slide) => ({
    ...changed(slide),
    variants: Object.fromEntries(Object.entries(slide.variants).map(([key, variant]) => [key, changed(variant)])),
  }))
  return { ...poured, slides }
}

/** What a bound text says now is also what it says where its service can't be reached, and what names its slide. */
function withKnownValues(poured: PourResult, fields: QuickCreateSubmission['fields']): PourResult {
  const bindings = Object.values(fields ?? {}).flatMap(({ binding }) => binding ?? [])
  if (!bindings.length) return poured
  const known = new Map(bindings.map((one) => [one.template, one.resolvedName ?? '']))
  const names = new Map(bindings.map((one) => [one.template, one.resolvedName || one.position]))
  const filled = withLayers(poured, (layers) =>
    layers.map((layer) => {
      const dataBinding = bindingOf(layer)
      const fallback = known.get(dataBinding?.template ?? '')
      return fallback ? withWords(layer, { content: fallback, dataBinding: { ...dataBinding!, fallback } }) : layer
    }),
  )
  return { ...filled, slides: filled.slides.map((slide) => ({ ...slide, name: names.get(slide.name) ?? slide.name })) }
}

const pourReading: Pour = async (submission, setting, mostSlides) => {
  const { content, options } = submission
  const said = (label: string | undefined, words: string) => (label && words ? `${label}: ${words}` : words)
  const pairs = splitPairs(content['call'], content['response']).slice(0, mostSlides)
  const poured = await Promise.all(
    pairs.map(({ leader, all }) => {
      const voices = { call: said(options.labels?.leader, leader), response: said(options.labels?.all, all) }
      return pourFields({ ...submission, content: { ...content, ...voices } }, setting)
    }),
  )
  return poured[0] ? { ...poured[0], slides: poured.flatMap(({ slides }) => slides) } : pourFields(submission, setting)
}

const unitFields = (unitCount: number | undefined): Record<string, string> =>
  unitCount ? { rows: String(unitCount) } : {}

/** Teams that got no name keep the template's. */
const pourWithClocks: Pour = async (submission, setting) => {
  const { clocks = {}, unitCount } = submission.options
  const { role, content } = submission
  const heading = Object.keys(content).length > 0 && { heading: roleLabelFromId(role) }
  const keeping = { ...setting, clearUnfilled: 'targeted' }
  const poured = await pourFields(
    { ...submission, content: { ...heading, ...content, ...unitFields(unitCount) } },
    keeping,
  )
  return withLayers(poured, (layers) => withClocks(layers, clocks))
}

/** The theme's join card under the game's name, on the game's poster. */
const pourGame: Pour = async (submission, setting) => {
  const { game } = submission.options
  const known = findCrowdGame(game?.gameId)
  if (!known) return pourFields(submission, setting)
  const keeping = { ...setting, clearUnfilled: 'targeted' }
  const poured = await pourFields({ ...submission, content: { heading: known.name } }, keeping)
  const painted = withLayers(poured, (layers) => withGamePoster(layers, known))
  return { ...painted, slides: painted.slides.map((slide) => ({ ...slide, name: known.name, game })) }
}

async function buildQuickCreateSlides(request: QuestionRequest, setting: PourSetting): Promise<QuickCreateBuildResult> {
  const { mode, defaultQuestionMs, basePoints } = request
  const { formats = [], languageCode } = setting.target
  const empty = await pourSlide({ ...setting, role: 'question' })
  const lender = lenderOf(setting, empty)
  const slides = buildQuestionSlides(request, formats, languageCode, lender ? empty.slides[0] : undefined)
  return {
    ...withLayers({ ...empty, slides }, (layers) => layers.map((layer) => fitTextAfterFill(layer, textEngine))),
    lender,
    ...(mode === 'trivia' && {
      presentationSettings: { mode, trivia: withTriviaDefaults({ defaultQuestionMs, basePoints }) },
    }),
  }
}

const pours = new Map([
  ['lyrics', pourSong],
  ['scripture', pourPassage],
  ['game', pourGame],
  ['call-and-response', pourReading],
])

/** The slides that a submission makes. The preview shows the very same. */
export async function pourSubmission(
  submission: QuickCreateSubmission,
  mostSlides?: number,
): Promise<QuickCreateBuildResult> {
  if (submission.role === plainDesignType.id) return pourEmptyRole(submission)
  const setting = settingFor(submission)
  if (submission.request?.kind === 'question') return buildQuickCreateSlides(submission.request, setting)
  const pour = pours.get(submission.role) ?? (clockPlacesOf(submission.role).length ? pourWithClocks : pourFields)
  const filled = await pour(submission, setting, mostSlides)
  const poured = withKnownValues(filled, submission.fields)
  return { ...poured, lender: lenderOf(setting, poured) }
}

const withoutWords = (layer: Layer): Layer =>
  layer.text && !isLiveBound(layer) ? withWords(layer, { content: '' }) : layer
const sampleQuestion = { prompt: 'Your question here?', a: 'Answer A', b: 'Answer B', c: 'Answer C', d: 'Answer D' }

/** One slide of a role with its template's own words; a plain design begins without any. */
export async function pourEmptyRole(
  choice: Pick<QuickCreateSubmission, 'role' | 'themeId' | 'formatIds' | 'tier'> & Pick<SourceOptions, 'unitCount'>,
): Promise<QuickCreateBuildResult> {
  const setting = settingFor(choice)
  const { tier, unitCount } = choice
  const isPlain = choice.role === plainDesignType.id
  const role = isPlain ? 'title' : choice.role
  const question = role !== 'form' && initialKindState(role)
  if (question) return buildQuickCreateSlides({ ...question, kind: 'question', rows: [sampleQuestion] }, setting)
  const poured = await pourSlide({ ...setting, role, fields: unitFields(unitCount), ...(tier && { tier }) })
  const slides = isPlain ? withLayers(poured, (layers) => layers.map(withoutWords)) : poured
  return { ...slides, lender: lenderOf(setting, poured) }
}

/** At the end of the file that is open now. Answers the new slides' ids. */
export async function addToOpenFile(pouring: Promise<QuickCreateBuildResult>): Promise<string[]> {
  const { activeFileId: fileId, files } = get()
  const { fileType } = files.find(({ id }) => id === fileId) ?? {}
  const { slides, lender } = await pouring
  const own = slides.map((slide) => ({ ...slide, source: 'design', ...(fileType && { fileType }) }))
  return addPouredSlides(get, own, { fileId, lender })
}
