import type { SlideGame } from '../../../content/games/catalogue.ts'
import type { Fill } from '../../../fills/fill.ts'
import { mapLayerFills } from '../../../layers/fillLists.ts'
import { findLeadVideoFill } from '../../../layers/leadVideo.ts'
import { relinkTexts } from '../../../layers/textBinding.ts'
import { applySlideOpToPresentationFile, type Presentation } from '../../../hooks/deck/deckWriteBack.ts'
import { isInOpenProject } from '../../../hooks/deck/openProjectFiles.ts'
import { isStillToLoad } from '../../../hooks/saving/fileLoad.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { freshIds } from '../../../layers/templates/lendTemplate.ts'
import { placeMediaOnSlide } from '../../../services/projectFolder/assets/mediaLayers.ts'
import type { PlaceableMedia } from '../../../services/projectFolder/assets/placeableMedia.ts'
import { generateUuid } from '../../../model/ids.ts'
import { remapReferences } from '../../../model/idReferences.ts'
import { remapLayerIds } from '../../../model/layerIds.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import { patchPresentationSettings } from '../../../model/presentationSettings.ts'
import type {
  Arrangement,
  HeskSlide,
  HeskSlideVariant,
  PresentationSettings,
  TextBuildSpec,
  StoredTransition,
} from '../../../model/records.ts'
import type { ProviderBinding } from '../../../services/providers/records.ts'
import { tellAudience } from '../ports.ts'
import { noteAddedSlides, ovcApplyArrangementChange, replaceDeck } from './deck.ts'
import { findPosition } from './playOrder.ts'
import { applyActiveDeckEdit, tellNotSaved, type SlidesEdit } from './writeBack.ts'
import type { Layer } from '../../../layers/layer.ts'
import { jsonValuesEqual } from '../../../model/equality.ts'

const { getState } = useEditorStore

/** What is undefined is taken away. */
const withFields = <Fields extends object>(record: Fields, fields: Partial<Fields>): Fields =>
  Object.fromEntries(Object.entries({ ...record, ...fields }).filter(([, value]) => value !== undefined)) as Fields

const ofSlides =
  (change: (slide: HeskSlide) => HeskSlide): SlidesEdit =>
  (slides) => {
    const changed = slides.map(change)
    return changed.some((slide, at) => slide !== slides[at]) ? changed : null
  }
const ofSlide = (slideId: string, change: (slide: HeskSlide) => HeskSlide): SlidesEdit =>
  ofSlides((slide) => (slide.id === slideId ? change(slide) : slide))
function withVariants(slide: HeskSlide, change: (variant: HeskSlideVariant, key: string) => HeskSlideVariant) {
  const entries = Object.entries(slide.variants).map(([key, variant]) => [key, change(variant, key)] as const)
  const isSame = entries.every(([key, variant]) => variant === slide.variants[key])
  return isSame ? slide : { ...slide, variants: Object.fromEntries(entries) }
}

const setFields = (slideId: string, fields: Partial<HeskSlide>) =>
  applyActiveDeckEdit(
    ofSlide(slideId, (slide) => withFields<HeskSlide>(slide, fields)),
    { rerenders: false },
  )
export const ovcSetSlideDisplayDuration = (slideId: string, durationMs: number | null) =>
  setFields(slideId, { displayDurationMs: durationMs ?? undefined })
export const ovcSetSlideAutoAdvanceMode = (slideId: string, mode: 'afterVideo' | null) =>
  setFields(slideId, { autoAdvance: mode ? { mode } : undefined })
/** How long a slide stays while its presentation runs by itself. */
export const ovcSetSlideHold = (slideId: string, durationMs: number | null) =>
  setFields(slideId, { displayDurationMs: durationMs ?? undefined, autoAdvance: undefined })
function withLeadClipOnce(variant: HeskSlideVariant): HeskSlideVariant {
  const lead = findLeadVideoFill(variant.layers)
  const once = (fill: Fill): Fill =>
    fill.id === lead?.fillId ? { ...fill, video: { ...fill.video, playbackMode: 'freeze-last' } } : fill
  return lead?.looping ? { ...variant, layers: variant.layers.map((layer) => mapLayerFills(layer, once)) } : variant
}
/** A clip that loops would never end. */
export const ovcHoldUntilVideoEnds = (slideId: string) =>
  applyActiveDeckEdit(
    ofSlide(slideId, (slide) =>
      withFields(withVariants(slide, withLeadClipOnce), {
        displayDurationMs: undefined,
        autoAdvance: { mode: 'afterVideo' },
      }),
    ),
  )
export const ovcReplaceQuestionSlide = (slideId: string, { name, variants, quickCreateQuestion }: HeskSlide) =>
  setFields(slideId, { name, variants, quickCreateQuestion })
export const ovcSetSlideGame = (slideId: string, game: SlideGame) => setFields(slideId, { game })
export const ovcEditGameSlide = (slideId: string, edit: (slide: HeskSlide) => Partial<HeskSlide>) =>
  applyActiveDeckEdit(ofSlide(slideId, (slide) => ({ ...slide, ...edit(slide) })))
export const ovcSetSlideTier = (slideId: string, tier: string | null) =>
  setFields(slideId, { tier: tier === 'overlay' ? tier : undefined })
export const ovcSetSlideActions = (slideId: string, actions: ProviderBinding[]) =>
  setFields(slideId, { actions: actions.length ? actions : undefined })

function setInActiveVariant(slideId: string, fields: Partial<HeskSlideVariant>, how?: { rerenders: boolean }) {
  const { ovcActiveFormatId } = getState()
  const change = (slide: HeskSlide) => {
    const [active] = pickVariantEntry(slide, ovcActiveFormatId) ?? []
    return withVariants(slide, (variant, key) => (key === active ? withFields(variant, fields) : variant))
  }
  return applyActiveDeckEdit(ofSlide(slideId, change), how)
}
export const ovcSetSlideTransition = (slideId: string, transition?: StoredTransition) =>
  setInActiveVariant(slideId, { transition })
export const ovcSetSlideTextBuild = (slideId: string, textBuild?: TextBuildSpec) =>
  setInActiveVariant(slideId, { textBuild }, { rerenders: false })

const changeEveryVariant = (change: (variant: HeskSlideVariant) => HeskSlideVariant) =>
  applyActiveDeckEdit(ofSlides((slide) => withVariants(slide, change)))
export const ovcClearSlideTransitionOverrides = () =>
  changeEveryVariant((variant) => (variant.transition ? withFields(variant, { transition: undefined }) : variant))

export const hasBackground = ({ backgroundColor, backgroundUrl, layers }: HeskSlideVariant): boolean =>
  Boolean(backgroundColor ?? backgroundUrl) || layers.some(({ tier }) => tier === 'background')
export const ovcClearPresentationBackground = () =>
  changeEveryVariant((variant) => {
    if (!hasBackground(variant)) return variant
    const layers = variant.layers.filter(({ tier }) => tier !== 'background')
    const gone = { backgroundColor: undefined, backgroundColorRef: undefined, backgroundUrl: undefined }
    return withFields(variant, { ...gone, layers })
  })

/** Layers are made once: console and file must agree on their ids, or a clip would begin anew with the save. */
export function placeOnSlide(slideId: string, place: (slide: HeskSlide) => HeskSlide | undefined): Promise<boolean> {
  const shown = getState().ovcActivePresentationFile?.slides.find(({ id }) => id === slideId)
  const placed = shown && place(shown)
  if (!placed) return Promise.resolve(false)
  const change = (variant: HeskSlideVariant, key: string) => {
    const [before = [], after = []] = [shown, placed].map((slide) => slide.variants[key]?.layers)
    // A new background takes the id of the one before.
    const isKnown = (layer: Layer) =>
      before.some((old) => (layer.tier === 'background' ? jsonValuesEqual(old, layer) : old.id === layer.id))
    const added = after.filter((layer) => !isKnown(layer))
    if (!added.length) return variant
    const isBackground = ({ tier }: Layer) => tier === 'background'
    const kept = variant.layers.filter((layer) => !(isBackground(layer) && added.some(isBackground)))
    return {
      ...variant,
      layers: [...added.filter(isBackground), ...kept, ...added.filter((layer) => !isBackground(layer))],
    }
  }
  return applyActiveDeckEdit(ofSlide(slideId, (slide) => withVariants(slide, change)))
}

type Placement = 'background' | 'foreground'
/** An overlay has no background: that would never be seen on air. */
const mediaPlacementFor = ({ tier }: HeskSlide, asked: Placement): Placement =>
  tier === 'overlay' ? 'foreground' : asked

export const ovcApplyMediaToSlide = (slideId: string, media: PlaceableMedia, placement: Placement) =>
  placeOnSlide(slideId, (slide) => {
    const alone = { ...getState().ovcActivePresentationFile, slides: [slide] }
    return placeMediaOnSlide(alone, slideId, media, mediaPlacementFor(slide, placement))?.slides?.[0]
  })

function insertedBefore(slides: HeskSlide[], added: HeskSlide[], beforeId: string | null): HeskSlide[] | null {
  const at = beforeId === null ? slides.length : slides.findIndex(({ id }) => id === beforeId)
  return at < 0 ? null : slides.toSpliced(at, 0, ...added)
}

/** Answers the ids of those that came in. `position` is their place in an arrangement, which repeats slides. */
export async function ovcInsertSlides(added: HeskSlide[], beforeId: string | null, position?: number) {
  const { ovcCurrentPresentationSlides: order } = getState()
  const ids = added.map(({ id }) => id)
  noteAddedSlides(ids, position ?? (beforeId === null ? order.length : findPosition(order, beforeId)))
  await applyActiveDeckEdit((slides) => (added.length ? insertedBefore(slides, added, beforeId) : null))
  return ids.filter((id) => findPosition(getState().ovcCurrentPresentationSlides, id) >= 0)
}

export async function ovcDuplicateSlide(slideId: string, position?: number): Promise<string | null> {
  const { ovcActivePresentationFile: deck, ovcCurrentPresentationSlides: order } = getState()
  const shown = deck?.slides.find(({ id }) => id === slideId)
  if (!shown) return null
  const id = generateUuid()
  const ids = freshIds(shown)
  const copyOf = (slide: HeskSlide): HeskSlide => ({
    ...withVariants(slide, (variant) => ({
      ...variant,
      layers: relinkTexts(remapLayerIds(variant.layers, ids), ids, id),
    })),
    ...(slide.textFlows && { textFlows: remapReferences(slide.textFlows, ids) }),
    ...(slide.triggers && { triggers: remapReferences(slide.triggers, ids) }),
    id,
    name: `${slide.name} Copy`,
  })
  noteAddedSlides([id], findPosition(order, slideId, position) + 1 || order.length)
  await applyActiveDeckEdit((slides) => {
    const at = slides.findIndex((slide) => slide.id === slideId)
    return at < 0 ? null : slides.toSpliced(at + 1, 0, copyOf(slides[at]!))
  })
  return id
}

/** When it is on air the room keeps it until the operator goes on. A presentation keeps its last slide. */
export const ovcDeleteSlide = (slideId: string) =>
  applyActiveDeckEdit((slides) => {
    const kept = slides.filter(({ id }) => id !== slideId)
    return kept.length && kept.length < slides.length ? kept : null
  })

export const ovcReorderSlides = (slideId: string, beforeId: string | null) =>
  applyActiveDeckEdit((slides) => {
    const moved = slides.filter(({ id }) => id === slideId)
    const others = slides.filter(({ id }) => id !== slideId)
    const next = insertedBefore(others, moved, beforeId)
    return next?.some((slide, at) => slide !== slides[at]) ? next : null
  })

/** A field of the file itself, from what the file holds then. */
export async function storeInFile(
  change: (file: Presentation) => Presentation | null,
  inEditor: (fileId: string) => void,
  { fileId, filePath } = {
    fileId: getState().ovcActivePresentationFileId,
    filePath: getState().ovcActivePresentationFilePath,
  },
): Promise<boolean> {
  // While the editor reads the file it knows none of its fields, and would store the change alone.
  const isInEditor = () =>
    fileId !== null && fileId === getState().activeFileId && !isStillToLoad(fileId) && isInOpenProject(filePath)
  const isStored =
    isInEditor() ||
    (filePath !== null &&
      (await applySlideOpToPresentationFile(filePath, {}, (file) => (file.slides ? change(file) : null))))
  // Also when it was opened meanwhile: its next save would undo the change.
  if (isStored && isInEditor()) inEditor(fileId!)
  return isStored
}

export async function ovcUpdateHeskPresentationSettings(patch: Partial<PresentationSettings>): Promise<void> {
  const { ovcActivePresentationFile: deck } = getState()
  if (!deck) return
  const patched = <File extends Presentation>(file: File): File => ({
    ...file,
    presentationSettings: patchPresentationSettings(file.presentationSettings, patch),
  })
  const shown = replaceDeck(patched(deck))
  if (!(await storeInFile(patched, (fileId) => getState().updatePresentationSettings(fileId, patch))))
    tellNotSaved(deck.name)
  await shown
  tellAudience((audience) => audience.contentChanged())
}

/** In place of the one of its former name, whose notes and timing it keeps. Answers whether it was stored. */
export async function saveEditedArrangement(edited: Omit<Arrangement, 'id'> & { name: string }, former: string | null) {
  const { ovcActivePresentationFile: deck } = getState()
  const id = generateUuid()
  const merged = ({ arrangements = [] }: Presentation): Arrangement[] => {
    const at = arrangements.findIndex(({ name }) => name.trim() === former?.trim())
    const saved = { id, ...arrangements[at], ...edited } as Arrangement
    return at < 0 ? [...arrangements, saved] : arrangements.with(at, saved)
  }
  if (!deck) return false
  let arrangements = merged(deck)
  const isStored = await storeInFile(
    (file) => ({ ...file, arrangements: (arrangements = merged(file)) }),
    (fileId) => {
      // The console learns of the editor's newest arrangements only with the next save.
      const held = getState().files.find((file) => file.id === fileId)?.arrangements
      if (held) arrangements = merged({ arrangements: held })
      getState().setFileArrangements(fileId, arrangements)
    },
  )
  if (isStored) await ovcApplyArrangementChange({ fileId: deck.id, arrangements, selectedName: edited.name })
  return isStored
}
