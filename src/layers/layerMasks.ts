import type { Layer } from './layer.ts'
import type { LayerMask, TextureMaskSource } from './mask.ts'

export type NewMask = Omit<LayerMask, 'id'>

export const createMask = (type: LayerMask['type'], name: string, source: Partial<LayerMask>): NewMask => ({
  type,
  name,
  visible: true,
  opacity: 1,
  blendMode: 'multiply',
  feather: 0,
  invert: false,
  expand: 0,
  ...source,
})

/** The light parts of the picture show. */
export const maskTextureSource = (
  picture: Pick<TextureMaskSource, 'src' | 'assetHash'>,
  fit: TextureMaskSource['fit'] = 'fill',
): TextureMaskSource => ({
  ...picture,
  fit,
  channel: 'luma',
  invert: false,
  levels: { black: 0, white: 255 },
  scale: 1,
  rotation: 0,
  offset: { x: 0, y: 0 },
})

/** Others have no painted strokes in their picture. */
export const isPaintableMask = ({ type }: LayerMask): boolean =>
  type === 'brush' || type === 'texture' || type === 'ai-removal'

/** The masks that decide together which pixels show; ink bleed is a filter instead. */
export const compositableMasks = ({ masks }: Pick<Layer, 'masks'>): LayerMask[] =>
  (masks ?? []).filter((mask) => {
    if (!mask?.visible) return false
    if (mask.type === 'brush') return !!mask.brushSource
    if (mask.type === 'gradient') return !!mask.gradientSource
    if (mask.type === 'shape') return !!mask.shapeSource?.layerId || !!mask.shapeDefinition
    return (mask.type === 'texture' || mask.type === 'ai-removal') && !!mask.textureSource?.src
  })

/** At a type size of 100 pixels. */
const inkBleedLengths = {
  soften: 1.2,
  spread: 0.6,
  edgeAmt: 1.4,
  edgeSize: 24,
  crust: 0.8,
  crustSize: 4,
  warp: 0.8,
  warpSize: 120,
  erode: 1,
  erodeSize: 30,
  grainSize: 2,
  poolW: 4,
  haloSize: 8,
  misreg: 0,
}
export type InkBleedSource = Record<string, number | string>

/** The size of the letters that the ink is for; of other layers, that of usual text. */
export const inkTypeSizeOf = (layer: Layer | undefined): number =>
  layer?.text?.fittedFontSize || layer?.text?.fontSize || 32

/** The same ink for larger or smaller letters. */
export const scaleInkBleed = (source: InkBleedSource, factor: number): InkBleedSource =>
  Object.fromEntries(
    Object.entries(source).map(([name, value]) => [name, name in inkBleedLengths ? Number(value) * factor : value]),
  )

/** Ordinary ink on paper, for letters of a size. */
export function createInkBleedSource(typeSizePx: number): InkBleedSource {
  const shares = { amount: 1, roughness: 1, grain: 0.15, pool: 0.2, halo: 0.1, deboss: 0, seed: 1, inkB: '#ffffff' }
  return { ...scaleInkBleed(inkBleedLengths, typeSizePx / 100), ...shares }
}
