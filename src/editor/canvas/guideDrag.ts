import { getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Guide } from '../../hooks/editorStore/guidesSlice.ts'
import { snapGuidePosition } from './snapping.ts'
import { boxOnSlide } from './stage.ts'

const snapPx = 8
type Axis = Guide['axis']
type At = Pick<MouseEvent, 'clientX' | 'clientY'>

/** Where a guide under the pointer stands on the slide, drawn to what is near. */
export function guidePosition(axis: Axis, at: At, stage: { left: number; top: number }, isClamped: boolean): number {
  const state = useEditorStore.getState()
  const zoom = state.cameraZoom || 1
  const canvas = getActiveCanvasSize(state)
  const raw = axis === 'x' ? (at.clientX - stage.left) / zoom : (at.clientY - stage.top) / zoom
  const length = axis === 'x' ? canvas.width : canvas.height
  const position = isClamped ? Math.min(length, Math.max(0, raw)) : raw
  if (!state.snapEnabled) return position
  const boxes = state.layers.map((layer) => boxOnSlide(layer, state.layers))
  return snapGuidePosition(axis, position, boxes, canvas, snapPx / zoom).position
}

export const isOnCanvas = (axis: Axis, position: number): boolean => {
  const { width, height } = getActiveCanvasSize(useEditorStore.getState())
  return position >= 0 && position <= (axis === 'x' ? width : height)
}

/** Follows the pointer through the whole window, up to its release. A lost pointer or window ends it too. */
export function followPointer(move: (event: PointerEvent) => void, end: (event: PointerEvent | null) => void): void {
  const watch = new AbortController()
  const { signal } = watch
  const finish = (event: PointerEvent | null) => {
    watch.abort()
    end(event)
  }
  window.addEventListener('pointermove', move, { signal })
  window.addEventListener('pointerup', finish, { signal })
  window.addEventListener('pointercancel', () => finish(null), { signal })
  window.addEventListener('blur', () => finish(null), { signal })
}
