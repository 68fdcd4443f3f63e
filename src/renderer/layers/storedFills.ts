import type { Fill, GradientFill, ImageFill } from '../../fills/fill.ts'

interface PaintFields {
  fills?: Fill[]
  fillType?: string
  fill?: string
  fillOpacity?: number
  gradient?: unknown
  imageFill?: ImageFill
}

const single = (type: string, paint: Partial<Fill>, opacity = 1): Fill[] => [
  { id: `legacy-${type}`, type, visible: true, opacity, blendMode: 'normal', ...paint },
]

/** The fills of a shape or vector; of older files, the one kept in fields of its own. */
export function storedFills(record: PaintFields, defaultColor?: string): Fill[] {
  const { fills, fillType, fill = defaultColor, fillOpacity, gradient, imageFill } = record
  if (fills?.length) return fills
  if (fillType === 'none' || (fills && !fillType)) return []
  if (fillType === 'gradient' && gradient) return single('gradient', { gradient: gradient as GradientFill })
  if (fillType === 'image' && imageFill) return single('image', { image: imageFill })
  return fill && fill !== 'transparent' && fill !== 'none' ? single('color', { color: fill }, fillOpacity) : []
}
