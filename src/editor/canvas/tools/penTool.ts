import {
  addPenAnchor,
  canCommitPenDraft,
  dragPenHandle,
  isNearPenStart,
  newPenDraft,
  PEN_CLOSE_PX,
  penDraftToVectorLayer,
  penDraftOverlay,
  removeLastPenAnchor,
} from '../../../geometry/penDraft.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { hasMoved, slidePoint, type CanvasInput, type Press } from '../canvasInput.ts'
import { drawingInk } from './ink.ts'

/** The path drawn so far becomes a layer; one point alone is nothing. */
export function finishPen(closed: boolean): void {
  const drawn = penDraftOverlay.get()
  penDraftOverlay.clear()
  if (drawn && canCommitPenDraft(drawn.draft))
    useEditorStore.getState().addLayer(penDraftToVectorLayer(drawn.draft, closed, drawn.color, drawn.width))
}

export const isPenDrawing = (): boolean =>
  useEditorStore.getState().activeTool === 'pen' && penDraftOverlay.get() !== null

/** A path that was begun on one slide must not end on another. */
export const watchPen = (): (() => void) =>
  useEditorStore.subscribe((state, before) => {
    if (state.activeSlideId !== before.activeSlideId || state.activeFormatId !== before.activeFormatId)
      penDraftOverlay.clear()
  })

/** The second press of the double-click has set a point that nobody meant. */
export function finishPenAtDoubleClick(): void {
  const drawn = penDraftOverlay.get()
  if (!drawn) return
  penDraftOverlay.set({ ...drawn, draft: removeLastPenAnchor(drawn.draft) })
  finishPen(false)
}

/** The stretch from the last point to the pointer. */
export function followPen(input: CanvasInput, event: PointerEvent): void {
  const drawn = penDraftOverlay.get()
  if (drawn) penDraftOverlay.set({ ...drawn, cursor: slidePoint(input, event) })
}

/** Each press sets a point; a drag from there bends the path. A press on the first point closes it. */
export const pressPen: Press = (input, press) => {
  const state = useEditorStore.getState()
  const { x, y } = slidePoint(input, press)
  const drawn = penDraftOverlay.get() ?? { draft: newPenDraft(), ...drawingInk(state) }
  if (isNearPenStart(drawn.draft, x, y, PEN_CLOSE_PX / (state.cameraZoom || 1))) {
    finishPen(true)
    return null
  }
  penDraftOverlay.set({ ...drawn, draft: addPenAnchor(drawn.draft, x, y), cursor: { x, y } })
  let isBending = false
  return {
    move(event) {
      const now = penDraftOverlay.get()
      if (!now || (!isBending && !hasMoved(press, event))) return
      isBending = true
      const at = slidePoint(input, event)
      penDraftOverlay.set({ ...now, draft: dragPenHandle(now.draft, at.x, at.y), cursor: at })
    },
    release() {},
    cancel() {},
  }
}
