import { toRgba } from '../../fills/paletteColors.ts'
import { toHexColor } from './toHexColor.ts'

export type Channels = [number, number, number]

/** Each from 0 to 255. */
export const hexToRgb = (color: string): Channels =>
  toRgba(toHexColor(color))
    .slice(0, 3)
    .map((share) => Math.round(share * 255)) as Channels

export const rgbToHex = (channels: readonly number[]): string =>
  `#${channels.map((level) => Math.round(level).toString(16).padStart(2, '0')).join('')}`

/** Hue in degrees, saturation and lightness in percent. */
export function hexToHsl(color: string): Channels {
  const [red, green, blue] = hexToRgb(color).map((level) => level / 255) as Channels
  const [most, least] = [Math.max(red, green, blue), Math.min(red, green, blue)]
  const [chroma, lightness] = [most - least, (most + least) / 2]
  if (!chroma) return [0, 0, lightness * 100]
  const sixths = [(green - blue) / chroma + 6, (blue - red) / chroma + 2, (red - green) / chroma + 4]
  const hue = (sixths[[red, green, blue].indexOf(most)]! % 6) * 60
  return [hue, (100 * chroma) / (1 - Math.abs(2 * lightness - 1)), lightness * 100]
}

export function hslToHex([hue, saturation, lightness]: Channels): string {
  const reach = (saturation / 100) * Math.min(lightness, 100 - lightness)
  const level = (shift: number) => {
    const twelfth = (shift + hue / 30) % 12
    return 2.55 * (lightness - reach * Math.max(-1, Math.min(twelfth - 3, 9 - twelfth, 1)))
  }
  return rgbToHex([0, 8, 4].map((shift) => Math.max(0, level(shift))))
}
