import type { Point } from '../../../fills/fill.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { layerUnder, slidePoint, type CanvasInput, type Drag, type Press } from '../canvasInput.ts'
import * as gesture from '../gesture.ts'
import { gradientDragLine } from '../gradientDragLine.ts'
import { maskGround } from '../maskGround.ts'
import { maskStrokeOverlay } from '../maskStrokeOverlay.ts'

/** The chosen layer is painted; without one, that under the pointer. */
function targetOf(input: CanvasInput, press: PointerEvent): Layer | null {
  const state = useEditorStore.getState()
  const chosen = state.layers.find(({ id }) => id === state.selectedLayerIds[0])
  const layer = chosen ?? layerUnder(input, press)
  if (!layer) {
    toastService.info('Choose the layer to paint on first.')
    return null
  }
  if (layer.locked) return null
  if (!chosen) state.selectLayer(layer.id, false, false)
  return layer
}

const layerNow = (id: string) => useEditorStore.getState().layers.find((layer) => layer.id === id)

export const pressMaskBrush: Press = (input, press) => {
  const layer = targetOf(input, press)
  const maskId = layer && useEditorStore.getState().ensurePaintMask(layer.id)
  if (!layer || !maskId) return null
  const { frame, toMask } = maskGround(layer, useEditorStore.getState().layers, input.design)
  const contentSize = { width: frame.contentWidth, height: frame.contentHeight }
  const bounds = layerNow(layer.id)?.masks?.find(({ id }) => id === maskId)?.brushSource?.originalBounds ?? contentSize
  const { size, hardness, opacity, mode } = useEditorStore.getState().maskBrushSettings
  const scale = bounds.width / (contentSize.width || 1) / (frame.scaleX || 1)
  const { x, y } = toMask(slidePoint(input, press), bounds)
  const brush = { brushSize: size * scale, brushHardness: hardness, opacity, mode }
  const createdMask = !layer.masks?.some(({ id }) => id === maskId)
  let isOver = false
  gesture.begin('paint', [layer.id], () => {
    isOver = true
    maskStrokeOverlay.clear()
    // Made for this stroke alone, it would be a change that no step takes back.
    if (createdMask) useEditorStore.getState().updateLayer(layer.id, { masks: layer.masks })
  })
  const stroke = { ...brush, id: 'pending', timestamp: 0, points: [x, y] }
  maskStrokeOverlay.set({ layerId: layer.id, maskId, bounds, stroke })
  return {
    move(event) {
      if (isOver) return
      const at = toMask(slidePoint(input, event), bounds)
      maskStrokeOverlay.addPoint(at.x, at.y)
    },
    release() {
      if (isOver) return
      gesture.commit()
      useEditorStore.getState().commitMaskStroke(layer.id, maskId, { ...brush, points: stroke.points })
      maskStrokeOverlay.clear()
    },
    cancel: gesture.cancel,
  }
}

const straightDegrees = 45
function straightened(start: Point, end: Point): Point {
  const step = (straightDegrees * Math.PI) / 180
  const angle = Math.round(Math.atan2(end.y - start.y, end.x - start.x) / step) * step
  const length = Math.hypot(end.x - start.x, end.y - start.y)
  return { x: start.x + Math.cos(angle) * length, y: start.y + Math.sin(angle) * length }
}

/** Fades a layer out from where the drag begins to where it ends. */
export const pressMaskGradient: Press = (input, press): Drag | null => {
  const layer = targetOf(input, press)
  if (!layer) return null
  const start = slidePoint(input, press)
  let isOver = false
  const stop = () => {
    isOver = true
    gradientDragLine.clear()
  }
  gesture.begin('paint', [layer.id], stop)
  return {
    move(event) {
      if (isOver) return
      const end = slidePoint(input, event)
      gradientDragLine.set({ start, end: event.shiftKey ? straightened(start, end) : end })
    },
    release() {
      const line = gradientDragLine.get()
      if (isOver) return
      gesture.commit()
      stop()
      if (!line || Math.hypot(line.end.x - start.x, line.end.y - start.y) < 1) return
      const { toMask } = maskGround(layer, useEditorStore.getState().layers, input.design)
      const ends = { start: toMask(line.start, null), end: toMask(line.end, null) }
      const state = useEditorStore.getState()
      const maskId = state.addGradientMaskV2(layer.id, { type: 'linear', ...ends, startValue: 1, endValue: 0 })
      if (maskId) state.enterGradientMaskEdit(layer.id, maskId)
    },
    cancel: gesture.cancel,
  }
}
