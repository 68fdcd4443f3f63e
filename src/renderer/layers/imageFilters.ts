import type { Filter } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import { rendererPorts } from '../ports.ts'

interface PictureFilters {
  grayscale?: boolean
  invert?: boolean
  brightness?: number
  contrast?: number
  hue?: number
  saturation?: number
  /** Pixels. */
  blur?: number
  motionBlur?: { angle?: number; distance?: number }
  radialBlur?: { amount?: number; centerX?: number; centerY?: number }
}
type Wanted = [isWanted: unknown, name: string, parameters: Record<string, unknown>]

const make = (wanted: readonly Wanted[]): Filter[] =>
  wanted
    .filter(([isWanted]) => !!isWanted)
    .map(([, name, parameters]) => rendererPorts.effects.adjustment(name, parameters))
    .filter((filter) => filter !== null)

const filtersOf = ({ image }: Layer) => (image?.['filters'] ?? {}) as PictureFilters

export const blurOf = (layer: Layer): number => filtersOf(layer).blur ?? 0

/** The picture's own filters, but for its blur. */
export function pictureFilters(layer: Layer): Filter[] {
  const { grayscale, invert, brightness, contrast, hue, saturation, motionBlur, radialBlur } = filtersOf(layer)
  return make([
    [grayscale, 'grayscale', {}],
    [invert, 'invert', {}],
    [brightness || contrast, 'brightnessContrast', { brightness: brightness ?? 0, contrast: contrast ?? 0 }],
    [hue || saturation, 'hueSaturation', { hue: hue ?? 0, saturation: saturation ?? 0 }],
    [(motionBlur?.distance ?? 0) > 0, 'motionBlur', { angle: 0, ...motionBlur }],
    [(radialBlur?.amount ?? 0) > 0, 'radialBlur', { centerX: 0.5, centerY: 0.5, ...radialBlur }],
  ])
}
