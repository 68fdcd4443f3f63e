import { deriveActiveVariantState } from '../../model/activeVariant.ts'
import type { Size } from '../../layers/mask.ts'
import { DEFAULT_CANVAS_SIZE, normalizeFormatId, sameFormat, type CanvasFormat } from '../../model/canvasFormats.ts'
import type { StoreSlide } from '../../model/records.ts'
import { parseVariantKey } from '../../model/variantKeys.ts'
import { activateCollabProjection, deactivateCollabProjection } from '../collabDocument/documentRegistry.ts'
import { initialHistoryFields, leaveHistory } from '../editorStore/historyPlaces.ts'
import type { EditorGet, EditorSet, EditorState } from '../editorStore/state.ts'
import { enterVariant } from '../editorStore/workingCopy.ts'

export const inSlideOrder = (slides: readonly StoreSlide[]): StoreSlide[] =>
  slides.toSorted((a, b) => a.order - b.order)
const firstCanvasSize = (slide: StoreSlide | undefined, fallback?: Size): Size =>
  Object.values(slide?.variants ?? {})[0]?.canvasSize ?? fallback ?? { ...DEFAULT_CANVAS_SIZE }

/** Where a file that was just read opens: at the first variant of its first slide. */
export function firstPlace(
  state: EditorState,
  { slides, formats }: { slides: readonly StoreSlide[]; formats: CanvasFormat[] },
  defaultSize?: Size,
) {
  const size = firstCanvasSize(slides[0], defaultSize)
  const variant = Object.values(slides[0]?.variants ?? {})[0]
  const derived = deriveActiveVariantState(variant, size, formats.length ? formats : state.availableFormats)
  return {
    fields: { baseCanvasSize: size, availableFormats: derived.availableFormats },
    place: {
      languageCode: derived.activeLanguageCode,
      formatId: derived.activeFormatId,
      snapshotId: derived.activeSnapshotId_v2,
    },
  }
}

/** Keeps what is on the canvas in its slide, before another file takes the canvas. */
export function leaveOpenSlide(get: EditorGet): void {
  if (get().activeSlideId) get().saveCurrentLayersToVariant()
}

const emptyCanvas = (state: EditorState): Partial<EditorState> => ({
  activeSlideId: null,
  layers: [],
  selectedLayerIds: [],
  renderVersion: state.renderVersion + 1,
})

/** An empty canvas. The steps of the slide that was open stay undoable. */
export function clearCanvas(set: EditorSet, get: EditorGet, more: Partial<EditorState> = {}): void {
  const { historyBefore, historyAfter } = leaveHistory(get)
  deactivateCollabProjection()
  set((state) => ({ ...more, ...initialHistoryFields(), historyBefore, historyAfter, ...emptyCanvas(state) }))
}

/** The format that stays active when the file has it, else the first one that its slides use. */
export function chooseFormat(state: EditorState, slides: readonly StoreSlide[]): string {
  const used = slides.flatMap((slide) =>
    Object.keys(slide.variants).flatMap((key) => parseVariantKey(key)?.formatId || []),
  )
  if (!used.length || used.some((id) => sameFormat(id, state.activeFormatId))) return state.activeFormatId
  return normalizeFormatId(used[0])
}

/** The language that stays active when the slide has it, else its own: in a new one it would be shown without its words. */
export function chooseLanguage({ activeLanguageCode }: EditorState, { variants }: StoreSlide): string {
  const own = Object.values(variants).map(({ languageCode }) => languageCode)
  return own.includes(activeLanguageCode) ? activeLanguageCode : (own[0] ?? activeLanguageCode)
}

/** Shows a slide of the file that is active now, fed by the file's document where there is one. */
export function showSlide(
  set: EditorSet,
  get: EditorGet,
  slide: StoreSlide,
  place: { languageCode: string; formatId: string; snapshotId: string },
): void {
  const { activeFileId } = get()
  if (activeFileId) activateCollabProjection(activeFileId)
  enterVariant(set, get, { slideId: slide.id, ...place }, { setAddress: true })
}
