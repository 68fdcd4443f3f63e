import type { Point } from '../../../fills/fill.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { slidePoint, type CanvasInput, type Drag } from '../canvasInput.ts'
import { dragOverlay } from '../dragOverlay.ts'
import * as gesture from '../gesture.ts'
import { pointInBox } from '../stage.ts'
import { reboxed } from './reboxed.ts'

const leastSize = 20
type Window = Pick<Layer, 'x' | 'y' | 'width' | 'height' | 'cropOrigin' | 'originalBounds'>

/** The layer after one side of its window went by (dx, dy) in its own box. It never shows more than there is. */
export function croppedBy(layer: Layer, side: string, { x: dx, y: dy }: Point): Window {
  const { width, height, cropOrigin: origin = { x: 0, y: 0 }, originalBounds = { width, height } } = layer
  const window = { left: 0, top: 0, right: width, bottom: height }
  if (side === 'w') window.left = Math.max(-origin.x, Math.min(dx, width - leastSize))
  if (side === 'e') window.right = Math.min(originalBounds.width - origin.x, Math.max(width + dx, leastSize))
  if (side === 'n') window.top = Math.max(-origin.y, Math.min(dy, height - leastSize))
  if (side === 's') window.bottom = Math.min(originalBounds.height - origin.y, Math.max(height + dy, leastSize))
  const [left, top] = [Math.round(window.left), Math.round(window.top)]
  const size = { width: Math.round(window.right) - left, height: Math.round(window.bottom) - top }
  return {
    ...reboxed(layer, { x: left, y: top, ...size }),
    cropOrigin: { x: origin.x + left, y: origin.y + top },
    originalBounds,
  }
}

export function startCrop(input: CanvasInput, press: PointerEvent, side: string): Drag | null {
  const { layers, activeMode } = useEditorStore.getState()
  const layer = layers.find(({ id }) => id === activeMode.layerId)
  const from = layer && pointInBox(layer, layers, slidePoint(input, press))
  if (!layer || !from || layer.locked) return null
  let isOver = false
  gesture.begin('resize', [layer.id], () => (isOver = true))
  return {
    move(event) {
      const to = pointInBox(layer, layers, slidePoint(input, event))
      if (!isOver && to) dragOverlay.replace(layer.id, croppedBy(layer, side, { x: to.x - from.x, y: to.y - from.y }))
    },
    release() {
      if (!isOver) gesture.commit()
    },
    cancel: gesture.cancel,
  }
}
