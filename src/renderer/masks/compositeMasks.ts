import { CanvasSource, Sprite, Texture } from 'pixi.js'
import { getCanvasMatrix, getHolderMatrix, invertMatrix } from '../../geometry/canvasPlace.ts'
import type { Layer } from '../../layers/layer.ts'
import { compositableMasks } from '../../layers/layerMasks.ts'
import type { Size } from '../../layers/mask.ts'
import { createCanvas } from '../canvas2d/blur.ts'
import type { BuildContext } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'
import type { MaskPen } from './brush.ts'
import { applyMaskAdjustments, isPlainMask } from './maskAdjustments.ts'
import { paintMaskPicture, type MaskArea } from './maskPictures.ts'
import { registerPaintSurface } from './paintSurfaces.ts'

/** A soft edge shows no more detail than this, and each rebuild paints all of it. */
const PAINT_MASK_BAKE_MAX = 4096

const blendModes = new Set<string>([
  'multiply',
  'screen',
  'overlay',
  'darken',
  'lighten',
  'color-dodge',
  'color-burn',
  'hard-light',
  'soft-light',
  'difference',
  'exclusion',
])
const otherNames: Record<string, GlobalCompositeOperation> = {
  normal: 'source-over',
  'source-over': 'source-over',
  add: 'lighter',
  lighter: 'lighter',
}
const blendOf = (mode: string): GlobalCompositeOperation =>
  otherNames[mode] ?? (blendModes.has(mode) ? (mode as GlobalCompositeOperation) : 'multiply')

/** The box of a layer; of a group, the slide that its children lie on, or as much room in the frame around it. */
export function maskAreaOf(ctx: BuildContext, layer: Layer): MaskArea {
  const isGroup = layer.type === 'group'
  const toCanvas = isGroup ? getHolderMatrix(layer, ctx.tree) : getCanvasMatrix(layer, ctx.tree)
  const fromCanvas = invertMatrix(toCanvas) ?? [1, 0, 0, 1, 0, 0]
  if (isGroup) return { ...ctx.slideSize, fromCanvas }
  const { width, height, originalBounds, cropOrigin } = layer
  return { width, height, fromCanvas, originalBounds, cropOrigin }
}

interface PaintedMasks {
  pen: MaskPen
  /** The only mask, as it was painted. */
  isPlain: boolean
}
async function stampPaintMasks(
  ctx: BuildContext,
  layer: Layer,
  area: MaskArea,
  canvas: Size,
): Promise<PaintedMasks | null> {
  const masks = compositableMasks(layer)
  const scale = canvas.width / area.width
  let all: MaskPen | null = null
  for (const mask of masks) {
    const pen = createCanvas(canvas.width, canvas.height)
    const painted = await paintMaskPicture(ctx, pen, mask, area)
    if (!painted) continue
    if (painted === 'late') {
      // What it hides must not flash up until then.
      pen.fillRect(0, 0, canvas.width, canvas.height)
      return { pen, isPlain: false }
    }
    if (masks.length === 1 && isPlainMask(mask)) return { pen, isPlain: mask.type === 'brush' }
    applyMaskAdjustments(pen, mask, scale)
    if (!all) {
      all = createCanvas(canvas.width, canvas.height)
      all.fillStyle = '#ffffff'
      all.fillRect(0, 0, canvas.width, canvas.height)
    }
    all.globalAlpha = Math.min(1, Math.max(0, mask.opacity ?? 1))
    all.globalCompositeOperation = blendOf(mask.blendMode)
    all.drawImage(pen.canvas, 0, 0)
  }
  if (!all) return null
  all.globalAlpha = 1
  all.globalCompositeOperation = 'source-over'
  return { pen: all, isPlain: false }
}

/**
 * All masks of a layer as one picture, opaque: white shows, black hides. Put the sprite beside what it masks and set it
 * as its `mask`; it owns its texture. Null when no mask has anything to show. A group's covers the slide.
 */
export async function compositeMasks(ctx: BuildContext, layer: Layer): Promise<Sprite | null> {
  const area = maskAreaOf(ctx, layer)
  if (!(area.width > 0) || !(area.height > 0)) return null
  const scale = Math.min(ctx.scale, PAINT_MASK_BAKE_MAX / Math.max(area.width, area.height))
  const canvas = {
    width: Math.max(1, Math.round(area.width * scale)),
    height: Math.max(1, Math.round(area.height * scale)),
  }
  const painted = await stampPaintMasks(ctx, layer, area, canvas)
  if (!painted) return null
  const texture = new Texture({ source: new CanvasSource({ resource: painted.pen.canvas }) })
  const sprite = new Sprite({ texture, label: `masks-${layer.id}` })
  sprite.setSize(area.width, area.height)
  own(sprite, texture)
  if (painted.isPlain && ctx.purpose === 'live' && !ctx.suppressMaskPaintSurface)
    registerPaintSurface(ctx.engine, layer.id, { pen: painted.pen, texture, area })
  return sprite
}
