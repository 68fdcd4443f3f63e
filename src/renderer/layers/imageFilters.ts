import type { Filter } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import { rendererPorts } from '../ports.ts'

type Numbers = Record<string, unknown> & { enabled?: boolean; amount?: number; size?: number }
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

const range = (channel: unknown) => {
  if (!channel) return undefined
  const { inputBlack, inputWhite, gamma, outputBlack, outputWhite } = channel as Record<string, number>
  return { inputMin: inputBlack, inputMax: inputWhite, gamma, outputMin: outputBlack, outputMax: outputWhite }
}

/** Filters that were laid over the finished picture. */
export function fxFilters({ fx }: Layer): Filter[] {
  const on = (name: string): Numbers => {
    const filter = ((fx?.filters ?? {}) as Record<string, Numbers | undefined>)[name]
    return filter?.enabled ? filter : {}
  }
  const [levels, curves] = [on('levels'), on('curves')]
  const channels = ['composite', 'red', 'green', 'blue']
  const strong = (name: string, keys: string[]): Wanted => {
    const filter = on(name)
    return [(filter.amount ?? 0) > 0, name, Object.fromEntries(keys.map((key) => [key, filter[key]]))]
  }
  const pixelate = on('pixelate')
  return make([
    [levels['composite'], 'levels', Object.fromEntries(channels.map((name) => [name, range(levels[name])]))],
    [channels.some((name) => curves[name]), 'curves', Object.fromEntries(channels.map((name) => [name, curves[name]]))],
    strong('sharpen', ['amount']),
    strong('noise', ['amount', 'type', 'monochromatic']),
    [(pixelate.size ?? 0) >= 2, 'pixelate', { size: pixelate.size }],
    strong('vignette', ['amount', 'size', 'roundness']),
  ])
}
