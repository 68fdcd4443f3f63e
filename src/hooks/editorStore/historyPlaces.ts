import type { Layer } from '../../layers/layer.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import { placeKey, type VariantPlace } from '../../model/variantPlaces.ts'
import { activePlace } from './canvasSize.ts'
import { editorTuning } from './constants.ts'
import { noteDocumentSteps } from './documentSteps.ts'
import type { EditorGet, EditorState } from './state.ts'

/** The steps of a place that was left; undo and redo go back there to take or repeat them. */
export interface LeftHistory {
  fileId: string | null
  place: VariantPlace
  snapshots: Layer[][]
  index: number
}
export interface HistoryFields {
  /** The layer lists after each finished step of this place, the first as it was loaded. */
  historyStack: Layer[][]
  historyIndex: number
  historyPlace: VariantPlace | null
  /** Newest last. */
  historyBefore: LeftHistory[]
  /** Next to redo last. */
  historyAfter: LeftHistory[]
}
export const initialHistoryFields = (): HistoryFields => ({
  historyStack: [[]],
  historyIndex: 0,
  historyPlace: null,
  historyBefore: [],
  historyAfter: [],
})

export const currentPlace = (state: EditorState): VariantPlace | null =>
  state.activeSlideId ? { slideId: state.activeSlideId, ...activePlace(state) } : null

export const samePlace = (a: VariantPlace | null, b: VariantPlace | null): boolean =>
  a?.slideId === b?.slideId && (a === b || placeKey(a!) === placeKey(b!))

const inStack = (layers: readonly Layer[]): readonly Layer[] =>
  layers.every((layer, index) => index === 0 || layers[index - 1]!.zIndex <= layer.zIndex)
    ? layers
    : layers.toSorted((a, b) => a.zIndex - b.zIndex)

/** Lists that hold the same stack in another order are no step: taking it back would seem to do nothing. */
export const looksSame = (a: readonly Layer[], b: readonly Layer[]): boolean =>
  a === b || jsonValuesEqual(inStack(a), inStack(b))

/** Splits the steps of the place that is left at the present: the done ones to undo, the undone ones to redo. */
export function leaveHistory(get: EditorGet): Pick<HistoryFields, 'historyBefore' | 'historyAfter'> {
  noteDocumentSteps(get, get().historyPlace ?? currentPlace(get()))?.markBoundary()
  get().finishOpenEdit()
  const { historyStack, historyIndex, historyPlace: place, historyBefore, historyAfter, activeFileId } = get()
  if (!place) return { historyBefore, historyAfter }
  const fileId = get().slides.find((slide) => slide.id === place.slideId)?.fileId ?? activeFileId
  const done = { fileId, place, snapshots: historyStack.slice(0, historyIndex + 1), index: historyIndex }
  const undone = { fileId, place, snapshots: historyStack.slice(historyIndex), index: 0 }
  return {
    historyBefore: historyIndex > 0 ? [...historyBefore, done].slice(-editorTuning.historyPlaces) : historyBefore,
    historyAfter: undone.snapshots.length > 1 ? [...historyAfter, undone] : historyAfter,
  }
}
