import type { BlendMode, EffectSolidGradient, RGB, UnitsValue } from 'ag-psd'
import { rgbOfHex } from '../../services/proPresenter/colors.ts'

export const pixels = (value: number): UnitsValue => ({ units: 'Pixels', value })
export const psdColor = (hex: string | undefined): RGB => rgbOfHex(hex) ?? { r: 0, g: 0, b: 0 }

const blendModes: readonly BlendMode[] = [
  'multiply',
  'screen',
  'overlay',
  'darken',
  'lighten',
  'color dodge',
  'color burn',
  'hard light',
  'soft light',
  'difference',
  'exclusion',
  'hue',
  'saturation',
  'color',
  'luminosity',
]
export const toPsdBlendMode = (mode: string | undefined): BlendMode =>
  blendModes.find((name) => name.replace(' ', '-') === mode) ?? 'normal'

/** The same modes by the names that a canvas gives them. */
export function toCanvasCompositeOperation(mode: string | undefined): GlobalCompositeOperation {
  const name = toPsdBlendMode(mode).replace(' ', '-')
  return name === 'normal' ? 'source-over' : (name as GlobalCompositeOperation)
}

const weightNames = ['Thin', 'ExtraLight', 'Light', 'Regular', 'Medium', 'SemiBold', 'Bold', 'ExtraBold', 'Black']
const textualWeights: Record<string, string> = { bold: 'Bold', normal: 'Regular' }

export function buildPostScriptFontName(family: string, weight: number | string = 400, style = ''): string {
  const asText = textualWeights[String(weight).toLowerCase()] ?? String(weight)
  const upright = Number.isNaN(Number(weight)) ? asText : (weightNames[Number(weight) / 100 - 1] ?? 'Regular')
  const name = /italic/i.test(style) ? `${upright === 'Regular' ? '' : upright}Italic` : upright
  return `${family.replace(/\s/g, '')}-${name}`
}

interface Stop {
  color: string
  location: number
  opacity?: number
}
export function psdGradient(stops: readonly Stop[]): EffectSolidGradient {
  const placed = stops.map(({ color, location, opacity = 1 }) => ({
    at: { location: Math.min(1, Math.max(0, location)), midpoint: 0.5 },
    color: psdColor(color),
    opacity,
  }))
  return {
    name: 'Custom',
    type: 'solid',
    smoothness: 1,
    colorStops: placed.map(({ at, color }) => ({ ...at, color })),
    opacityStops: placed.every(({ opacity }) => opacity === 1)
      ? [0, 1].map((location) => ({ location, midpoint: 0.5, opacity: 1 }))
      : placed.map(({ at, opacity }) => ({ ...at, opacity })),
  }
}
