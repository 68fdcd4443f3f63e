import type { Point } from '../../fills/fill.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { slidePoint, type CanvasInput, type Drag } from './canvasInput.ts'
import { dragOverlay, type OverlayPatch } from './dragOverlay.ts'
import * as gesture from './gesture.ts'
import { pointInBox } from './stage.ts'

/** Takes the press on a handle; `part` is what its id says after the beginning that led here. */
export type HandlePress = (input: CanvasInput, press: PointerEvent, part: string) => Drag | null

/** The layer whose handles show: the one that is chosen alone, under the tool that chooses. */
export function loneLayer({ layers, selectedLayerIds, activeTool, isTextEditing }: EditorState): Layer | undefined {
  if (selectedLayerIds.length !== 1 || activeTool !== 'select' || isTextEditing) return undefined
  return layers.find(({ id, locked }) => id === selectedLayerIds[0] && !locked)
}

/** Drags a handle of a layer, as one undo step. `patchFor` gets how far the hand went, in the space of `pointAt`. */
export function dragLayer(
  layerId: string,
  pointAt: (event: PointerEvent) => Point | null,
  press: PointerEvent,
  patchFor: (by: Point, event: PointerEvent) => OverlayPatch,
): Drag | null {
  const from = pointAt(press)
  if (!from) return null
  let isOver = false
  gesture.begin('move', [layerId], () => (isOver = true))
  return {
    move(event) {
      const to = pointAt(event)
      if (isOver || !to || (!dragOverlay.get(layerId) && to.x === from.x && to.y === from.y)) return
      dragOverlay.replace(layerId, patchFor({ x: to.x - from.x, y: to.y - from.y }, event))
    },
    release() {
      if (!isOver) gesture.commit()
    },
    cancel: gesture.cancel,
  }
}

/** Of the chosen layer, along its own sides. `patchFor` gets the layer as it was at the press. */
export function dragInBox(
  input: CanvasInput,
  press: PointerEvent,
  patchFor: (layer: Layer, by: Point, event: PointerEvent) => OverlayPatch,
): Drag | null {
  const state = useEditorStore.getState()
  const layer = loneLayer(state)
  if (!layer) return null
  const pointAt = (event: PointerEvent) => pointInBox(layer, state.layers, slidePoint(input, event))
  return dragLayer(layer.id, pointAt, press, (by, event) => patchFor(layer, by, event))
}

/** A mode has handles of its own, and those of the box would be in their way. */
export const isInEditMode = (state: EditorState): boolean =>
  Boolean(state.activeMode.kind || state._distortEditLayerId || state._featherEditLayerId)
