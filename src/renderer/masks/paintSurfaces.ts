import type { Texture } from 'pixi.js'
import type { MaskStroke, Size } from '../../layers/mask.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import { createCanvas } from '../canvas2d/blur.ts'
import { paintLuminanceMaskStroke, type MaskPen } from './brush.ts'
import { strokeTransform, type MaskArea } from './maskPictures.ts'

interface PaintSurface {
  pen: MaskPen
  texture: Texture
  area: MaskArea
  /** The picture without the stroke that is being painted. */
  stored?: OffscreenCanvas
}
const maskPaintSurfaces = new WeakMap<RenderEngine, Map<string, PaintSurface>>()

/** The picture of a layer's only mask, on which strokes can be shown without building the layer anew. */
export function registerPaintSurface(engine: RenderEngine, layerId: string, surface: PaintSurface): void {
  if (!maskPaintSurfaces.has(engine)) maskPaintSurfaces.set(engine, new Map())
  maskPaintSurfaces.get(engine)!.set(layerId, surface)
}

/** Forgets the live canvases of painted masks, but for those of the layers given. */
export function keepMaskSurfaces(engine: RenderEngine, layerIds: ReadonlySet<string>): void {
  const known = maskPaintSurfaces.get(engine)
  for (const id of known?.keys() ?? []) if (!layerIds.has(id)) known!.delete(id)
}

function copyOf({ canvas }: MaskPen): OffscreenCanvas {
  const pen = createCanvas(canvas.width, canvas.height)
  pen.drawImage(canvas, 0, 0)
  return pen.canvas
}

/**
 * Shows a stroke in progress without a render, in place of the one shown before; a stroke without points takes that
 * back. False when only a render can show it.
 */
export function previewMaskStroke(engine: RenderEngine, layerId: string, stroke: MaskStroke, bounds: Size): boolean {
  const surface = maskPaintSurfaces.get(engine)?.get(layerId)
  if (!surface || surface.texture.destroyed) return false
  const { pen, texture, area } = surface
  surface.stored ??= copyOf(pen)
  pen.drawImage(surface.stored, 0, 0)
  paintLuminanceMaskStroke(pen, stroke, strokeTransform(pen.canvas, area, bounds))
  texture.source.update()
  return true
}
