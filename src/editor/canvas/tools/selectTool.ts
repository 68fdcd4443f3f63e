import type { Rect } from '../../../geometry/transform.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { isBackgroundLayer } from '../../../services/projectFolder/assets/mediaLayers.ts'
import { hasMoved, layerUnder, slidePoint, type CanvasInput, type Drag, type Press } from '../canvasInput.ts'
import { editModes, type EditMode } from '../editModes.ts'
import * as gesture from '../gesture.ts'
import type { HandlePress } from '../handleDrag.ts'
import { pressCornerRadius, pressShapeHandle } from '../shapeHandles/shapeDrags.ts'
import { rotatedLayerBounds, getLayerFrame, placeLayers } from '../stage.ts'
import { startMove } from './moveDrag.ts'
import { startTransform } from './transformDrag.ts'

/** Two points of the slide, as the store holds them while the rectangle is drawn. */
export interface Marquee {
  active: boolean
  startX: number
  startY: number
  currentX: number
  currentY: number
}
export const marqueeRect = ({ startX, startY, currentX, currentY }: Marquee): Rect => ({
  x: Math.min(startX, currentX),
  y: Math.min(startY, currentY),
  width: Math.abs(currentX - startX),
  height: Math.abs(currentY - startY),
})

/** A press on a part of a group means the group. */
export function chosenFor(layer: Layer, layers: readonly Layer[]): Layer {
  const { tree } = placeLayers(layers)
  let chosen = layer
  const seen = new Set<Layer>()
  for (let holder = tree.parentOf(layer); holder && !seen.has(holder); holder = tree.parentOf(holder)) {
    seen.add(holder)
    if (holder.type === 'group') chosen = holder
  }
  return chosen
}

/** Once a member of a group is chosen by itself, a press means its neighbours by themselves too. */
function isInOpenGroup(hit: Layer, layers: readonly Layer[], chosenIds: readonly string[]): boolean {
  if (chosenIds.includes(hit.id)) return true
  const { tree } = placeLayers(layers)
  const holder = tree.parentOf(hit)
  return (
    !!holder && !chosenIds.includes(holder.id) && tree.childrenOf(holder.id).some(({ id }) => chosenIds.includes(id))
  )
}

/** The layer that a press on this one means. */
function pressedLayer(hit: Layer): Layer {
  const { layers, selectedLayerIds } = useEditorStore.getState()
  return isInOpenGroup(hit, layers, selectedLayerIds) ? hit : chosenFor(hit, layers)
}

const overlap = (a: Rect, b: Rect) =>
  a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height

/** What the rectangle touches, each group once. */
function layersTouched(layers: readonly Layer[], rect: Rect): string[] {
  const touched = layers.filter(
    (layer) =>
      layer.visible &&
      !layer.locked &&
      !isBackgroundLayer(layer) &&
      !['group', 'adjustment'].includes(layer.type) &&
      overlap(rotatedLayerBounds(getLayerFrame(layer, layers)), rect),
  )
  return [...new Set(touched.map((layer) => chosenFor(layer, layers).id))]
}

function startMarquee(input: CanvasInput, press: PointerEvent): Drag {
  const { x: startX, y: startY } = slidePoint(input, press)
  const { selectedLayerIds: held } = useEditorStore.getState()
  const kept = press.shiftKey ? held : []
  const choose = (ids: string[]) => useEditorStore.getState().setSelectedLayerIds(ids)
  let isOver = false
  let marquee: Marquee | null = null
  return {
    move(event) {
      if (isOver || (!marquee && !hasMoved(press, event))) return
      if (!marquee) {
        gesture.begin('marquee', [], () => {
          isOver = true
          choose(held)
        })
        choose(kept)
      }
      const { x: currentX, y: currentY } = slidePoint(input, event)
      marquee = { active: true, startX, startY, currentX, currentY }
      useEditorStore.getState().setMarquee(marquee)
    },
    release() {
      if (isOver) return
      gesture.commit()
      const touched = marquee ? layersTouched(useEditorStore.getState().layers, marqueeRect(marquee)) : []
      choose([...new Set([...kept, ...touched])])
    },
    cancel: gesture.cancel,
  }
}

const pressHandle: HandlePress = (input, event, id) => {
  const owners: NonNullable<EditMode['handles']>[] = [
    ['shape-', pressShapeHandle],
    ['corner-radius-', pressCornerRadius],
    ...editModes.flatMap(({ handles }) => (handles ? [handles] : [])),
  ]
  const [prefix, press] = owners.find(([begin]) => id.startsWith(begin)) ?? ['', startTransform]
  return press(input, event, id.slice(prefix.length))
}

export const pressSelect: Press = (input, event) => {
  const handle = (event.target as Element).closest('[data-handle-id]')?.getAttribute('data-handle-id')
  if (handle) return pressHandle(input, event, handle)
  const hit = layerUnder(input, event)
  if (!hit) return startMarquee(input, event)
  const { id } = event.metaKey || event.ctrlKey ? hit : pressedLayer(hit)
  const isHeld = useEditorStore.getState().selectedLayerIds.includes(id)
  if (event.shiftKey || !isHeld) useEditorStore.getState().selectLayer(id, event.shiftKey, false)
  // One of several that are held together: only a click without a move means it alone.
  return startMove(input, event, () => {
    if (isHeld && !event.shiftKey) useEditorStore.getState().selectLayer(id, false, false)
  })
}
