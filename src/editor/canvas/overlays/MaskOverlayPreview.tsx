import { useEffect, useRef } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { BrushSource } from '../../../layers/mask.ts'
import { createCanvas } from '../../../renderer/canvas2d/blur.ts'
import { paintLuminanceMaskStroke } from '../../../renderer/masks/brush.ts'
import { strokeTransform, type MaskArea } from '../../../renderer/masks/maskPictures.ts'
import { layerFramePlacement } from '../layerFramePlacement.ts'
import { maskStrokeOverlay, withPendingMaskStroke } from '../maskStrokeOverlay.ts'

const rubylith = { color: [232, 32, 64], opacity: 0.55 }
/** A tint needs no more detail, and is painted anew at every move of the brush. */
const largestSidePx = 640

/** What is dark becomes red, what is light becomes clear. */
function rubylithTint(pixels: Uint8ClampedArray): void {
  for (let at = 0; at < pixels.length; at += 4) {
    const hidden = 255 - (pixels[at]! + pixels[at + 1]! + pixels[at + 2]!) / 3
    pixels.set(rubylith.color, at)
    pixels[at + 3] = Math.round(hidden * rubylith.opacity)
  }
}

function renderMaskPreviewRaster(canvas: HTMLCanvasElement, area: MaskArea, source: BrushSource): void {
  const scale = Math.min(1, largestSidePx / Math.max(area.width, area.height, 1))
  const pen = createCanvas(area.width * scale, area.height * scale)
  const { width, height } = pen.canvas
  pen.fillStyle = source.base === 'hide' ? '#000000' : '#ffffff'
  pen.fillRect(0, 0, width, height)
  const transform = strokeTransform(pen.canvas, area, source.originalBounds)
  for (const stroke of source.strokes) paintLuminanceMaskStroke(pen, stroke, transform)
  const picture = pen.getImageData(0, 0, width, height)
  rubylithTint(picture.data)
  Object.assign(canvas, { width, height })
  canvas.getContext('2d')?.putImageData(picture, 0, 0)
}

function Tint({ layer }: { layer: Layer }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const layers = useEditorStore((state) => state.layers)
  const zoom = useEditorStore((state) => state.cameraZoom)
  const activeMaskId = useEditorStore((state) => state.maskEditingStateV2.activeMaskId)
  const design = useEditorStore(useShallow(getActiveCanvasSize))
  const isGroup = layer.type === 'group'
  useEffect(() => {
    let request = 0
    const paint = () => {
      request = 0
      const [{ masks = [] }] = withPendingMaskStroke([layer], maskStrokeOverlay.get()) as [Layer]
      const mask = masks.find(({ id }) => id === activeMaskId) ?? masks.findLast(({ type }) => type === 'brush')
      const source = mask?.type === 'brush' && mask.brushSource
      const area: MaskArea = { ...(isGroup ? design : layer), fromCanvas: [1, 0, 0, 1, 0, 0] }
      renderMaskPreviewRaster(canvas.current!, area, source || { base: 'reveal', strokes: [] })
    }
    paint()
    const stop = maskStrokeOverlay.subscribe(() => (request ||= requestAnimationFrame(paint)))
    return () => {
      stop()
      cancelAnimationFrame(request)
    }
  }, [layer, activeMaskId, isGroup, design])
  const place = isGroup ? { inset: 0, width: '100%', height: '100%' } : layerFramePlacement(layer, layers, zoom)
  return <canvas ref={canvas} data-mask-overlay-preview="" style={{ position: 'absolute', ...place }} />
}

function tintedLayer({ activeTool, maskEditingStateV2, layers, selectedLayerIds }: EditorState): Layer | undefined {
  const isBrush = activeTool === 'mask-brush' || activeTool === 'mask-eraser'
  return isBrush && maskEditingStateV2.viewMode === 'overlay'
    ? layers.find(({ id }) => id === selectedLayerIds[0])
    : undefined
}

/** Shows in red what the brush has hidden of the chosen layer. */
export function MaskOverlayPreview() {
  const layer = useEditorStore(tintedLayer)
  return layer ? <Tint layer={layer} /> : null
}
