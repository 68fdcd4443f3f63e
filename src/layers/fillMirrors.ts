import { createFill } from '../fills/createFill.ts'
import { isPaintFill, type Fill, type GradientFill, type ImageFill } from '../fills/fill.ts'
import type { Layer, ShapeRecord, VectorRecord } from './layer.ts'

/** Shapes and vectors keep their paint twice: as a stack, and as these fields for readers that know one fill only. */
interface Painted {
  fills?: Fill[]
  fill?: string
  fillOpacity?: number
  fillType?: string
  gradient?: unknown
  imageFill?: ImageFill
}

function readFills(record: Painted | undefined, kind: 'shape' | 'vector'): Fill[] {
  if (!record) return []
  if (record.fills?.length) return record.fills
  const { fillType, fill, gradient, imageFill, fillOpacity: opacity = 1 } = record
  if (fillType === 'gradient' && gradient)
    return [createFill('gradient', { gradient: gradient as GradientFill, opacity })]
  if (fillType === 'image' && imageFill) {
    const { src = '', fit = 'cover', assetHash } = imageFill
    return [createFill('image', { image: { src, fit, ...(kind === 'shape' && assetHash && { assetHash }) }, opacity })]
  }
  return fill && (kind === 'shape' || fillType === 'color') ? [createFill('color', { color: fill, opacity })] : []
}
export const readShapeFills = (layer: Layer): Fill[] => readFills(layer.shape, 'shape')
export const readVectorFills = (layer: Layer): Fill[] => readFills(layer.vector, 'vector')

/** The topmost paint that shows stands for the stack. */
function mirrorOf(fills: readonly Fill[]): Painted | null {
  const shown = fills.findLast((fill) => fill.visible !== false && isPaintFill(fill))
  if (!shown) return null
  const { type: fillType, opacity: fillOpacity, color, gradient, image } = shown
  if (fillType === 'color') return { fillType, fillOpacity, ...(color && { fill: color }) }
  if (fillType === 'gradient' && gradient) return { fillType, fillOpacity, gradient }
  return fillType === 'image' && image
    ? { fillType, fillOpacity, imageFill: { src: image.src ?? '', fit: image.fit ?? 'cover' } }
    : {}
}
function withStack<R extends Painted>(record: R, fills: Fill[], whenEmpty: Painted): R {
  const {
    fill: _fill,
    fillOpacity: _opacity,
    fillType: _type,
    gradient: _gradient,
    imageFill: _image,
    ...others
  } = record
  return { ...others, fills, ...(mirrorOf(fills) ?? whenEmpty) } as R
}
export const writeShapeFills = (layer: Layer, fills: Fill[]): ShapeRecord =>
  withStack(layer.shape ?? { type: 'rect' }, fills, {})
export const writeVectorFills = (layer: Layer, fills: Fill[]): VectorRecord =>
  withStack(layer.vector ?? { pathData: '' }, fills, { fillType: 'none' })
