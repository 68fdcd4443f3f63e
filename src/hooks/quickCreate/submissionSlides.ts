import { splitPairs } from '../../content/quickCreate/reading.ts'
import { songOfSubmission, type QuickCreateSubmission } from '../../content/quickCreate/submission.ts'
import { formatPassageReference, parsePassageReference } from '../../content/scripture/references.ts'
import { parseChordProSong } from '../../content/songs/parseChordPro.ts'
import { buildSongBlock, withSongCredit } from '../../content/songs/songFacts.ts'
import { fitLayersIntoCanvas } from '../../layers/fitLayers.ts'
import { pourSlide, type PourResult } from '../../services/content/pourSlide.ts'
import { buildScriptureSlides } from '../../services/content/scriptureSlides.ts'
import { getCanvasFormat, normalizeFormatId } from '../../services/projectFolder/model/canvasFormats.ts'
import { fillFileFormats } from '../../services/projectFolder/model/formatLists.ts'
import type { StoreSlide } from '../../services/projectFolder/model/records.ts'
import { songSlideGenerator } from '../../services/songs/songSlideGenerator.ts'
import { programDefaultSlides, styleSongSlides } from '../songs/songTheme.ts'
import { loadTemplates } from '../themes/applyTheme.ts'
import { addPouredSlides, lenderOf, pourRoleSlides, pourSettingOf, type PourSetting } from '../themes/roleSlides.ts'
import { useEditorStore } from '../useEditorStore.ts'

export interface SubmissionSlides extends PourResult {
  /** The project that holds the template's pictures and swatches. */
  lender: string | undefined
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
      reflow: fitLayersIntoCanvas,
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

const pourFields: Pour = async ({ role, content, media, addedFields }, setting) => {
  const ofMedia = (field: 'fit' | 'alt') =>
    Object.fromEntries(Object.entries(media).map(([key, one]) => [key, one[field]]))
  const pictures = { mediaFields: media, mediaFits: ofMedia('fit'), mediaDescriptions: ofMedia('alt') }
  const poured = await pourRoleSlides({ ...setting, role, fields: content, ...pictures }, addedFields)
  const name = !Object.keys(content).length && Object.values(media)[0]?.name
  return name ? { ...poured, slides: poured.slides.map((slide) => ({ ...slide, name })) } : poured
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

const pours = new Map([
  ['lyrics', pourSong],
  ['scripture', pourPassage],
  ['call-and-response', pourReading],
])

/** The slides that a submission makes. The preview shows the very same. */
export async function pourSubmission(
  submission: QuickCreateSubmission,
  mostSlides?: number,
): Promise<SubmissionSlides> {
  const setting = settingFor(submission)
  const poured = await (pours.get(submission.role) ?? pourFields)(submission, setting, mostSlides)
  return { ...poured, lender: lenderOf(setting, poured) }
}

/** One slide of a role with its template's own words. */
export async function pourEmptyRole(
  choice: Pick<QuickCreateSubmission, 'role' | 'themeId' | 'formatIds'>,
): Promise<SubmissionSlides> {
  const setting = settingFor(choice)
  const poured = await pourSlide({ ...setting, role: choice.role })
  return { ...poured, lender: lenderOf(setting, poured) }
}

/** At the end of the file that is open now. Answers the new slides' ids. */
export async function addToOpenFile(pouring: Promise<SubmissionSlides>): Promise<string[]> {
  const { activeFileId: fileId, files } = get()
  const { fileType } = files.find(({ id }) => id === fileId) ?? {}
  const { slides, lender } = await pouring
  const own = slides.map((slide) => ({ ...slide, source: 'design', ...(fileType && { fileType }) }))
  return addPouredSlides(get, own, { fileId, lender })
}
