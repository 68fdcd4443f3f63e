import type { Handle } from '../../../geometry/handles.ts'
import { layerPivot, type Rect } from '../../../geometry/transform.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { listMovedLayers } from '../../../layers/layerTree.ts'
import type { Layer } from '../../../layers/layer.ts'
import { isInteractiveQuestionGroup } from '../../../layers/questionGroups.ts'
import { slidePoint, type CanvasInput, type Drag } from '../canvasInput.ts'
import { dragOverlay, type OverlayPatch } from '../dragOverlay.ts'
import * as gesture from '../gesture.ts'
import { inHolder, getLayerFrame, placeLayers } from '../stage.ts'
import { resizeLayer, resizeMembers, turnLayers } from '../transforming.ts'

const turnStepDegrees = 15
const show = (patches: Iterable<readonly [string, OverlayPatch]>) => {
  for (const [id, patch] of patches) dragOverlay.replace(id, patch)
}

/** A question places its parts itself when its box changes. */
const isResizedAsWhole = (layer: Layer) => layer.type !== 'group' || isInteractiveQuestionGroup(layer)

function dragging(kind: 'resize' | 'rotate', ids: readonly string[], update: (event: PointerEvent) => void): Drag {
  let isOver = false
  gesture.begin(kind, ids, () => (isOver = true))
  return {
    move: (event) => {
      if (!isOver) update(event)
    },
    release: () => {
      if (!isOver) gesture.commit()
    },
    cancel: gesture.cancel,
  }
}

function startResize(input: CanvasInput, press: PointerEvent, layer: Layer, handle: Handle): Drag {
  const { layers } = useEditorStore.getState()
  const placement = placeLayers(layers)
  const isWhole = isResizedAsWhole(layer)
  const members = isWhole ? [layer] : listMovedLayers(placement.tree, [layer.id])
  const { left: x, top: y, width, height } = getLayerFrame(layer, layers)
  const around: Rect = { x, y, width, height }
  const point = (event: PointerEvent) => {
    const at = slidePoint(input, event)
    return isWhole ? (inHolder(layer, placement, at) ?? at) : at
  }
  const from = point(press)
  return dragging(
    'resize',
    members.map(({ id }) => id),
    (event) => {
      const to = point(event)
      const drag = [handle, to.x - from.x, to.y - from.y, { isKeyHeld: event.shiftKey }] as const
      show(isWhole ? [[layer.id, resizeLayer(layer, ...drag)]] : resizeMembers(around, members, ...drag))
    },
  )
}

function startTurn(input: CanvasInput, press: PointerEvent, layer: Layer): Drag {
  const { layers } = useEditorStore.getState()
  const placement = placeLayers(layers)
  const isGroup = layer.type === 'group'
  const members = isGroup ? listMovedLayers(placement.tree, [layer.id]).filter(({ type }) => type !== 'group') : [layer]
  const frame = getLayerFrame(layer, layers)
  const centre = { x: frame.originX, y: frame.originY }
  const angleOf = (event: PointerEvent) => {
    const at = slidePoint(input, event)
    return (Math.atan2(at.y - centre.y, at.x - centre.x) * 180) / Math.PI
  }
  const from = angleOf(press)
  return dragging(
    'rotate',
    members.map(({ id }) => id),
    (event) => {
      const by = angleOf(event) - from
      const held = frame.rotation + by
      const turn = event.shiftKey ? Math.round(held / turnStepDegrees) * turnStepDegrees - frame.rotation : by
      show(turnLayers(members, isGroup ? centre : layerPivot(layer).onCanvas, turn))
    },
  )
}

/** `handleId` as the handle itself names it. */
export function startTransform(input: CanvasInput, press: PointerEvent, handleId: string): Drag | null {
  const { layers, selectedLayerIds } = useEditorStore.getState()
  const layer = layers.find(({ id }) => id === selectedLayerIds[0])
  if (!layer || layer.locked) return null
  if (handleId.startsWith('rotate-')) return startTurn(input, press, layer)
  return startResize(input, press, layer, handleId as Handle)
}
