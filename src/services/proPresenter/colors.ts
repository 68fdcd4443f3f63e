import { toRgba } from '../../fills/paletteColors.ts'
import { normalizeHexColor } from '../../model/layerLists.ts'
import type { Color } from './schema/shared.ts'

/** Each from 0 to 255. */
export interface Rgb {
  r: number
  g: number
  b: number
}
export const white: Rgb = { r: 255, g: 255, b: 255 }

export function parseHexColor(text: string | null | undefined, opacity = 1): Color | undefined {
  const hex = /^#?([\da-f]{4}){1,2}$/i.test(text?.trim() ?? '') ? text!.trim() : normalizeHexColor(text)
  if (!hex) return undefined
  const [red, green, blue, alpha] = toRgba(hex)
  return { red, green, blue, alpha: alpha * opacity }
}

const toByte = (share: number) => Math.round(Math.min(1, Math.max(0, share)) * 255)
const rgbOfColor = ({ red, green, blue }: Color): Rgb => ({ r: toByte(red), g: toByte(green), b: toByte(blue) })
export const colorOfRgb = ({ r, g, b }: Rgb): Color => ({ red: r / 255, green: g / 255, blue: b / 255, alpha: 1 })

export function rgbOfHex(text: string | null | undefined): Rgb | undefined {
  const color = parseHexColor(text)
  return color && rgbOfColor(color)
}
export const hexOfRgb = ({ r, g, b }: Rgb): string =>
  `#${[r, g, b].map((channel) => channel.toString(16).padStart(2, '0')).join('')}`
export const hexOfColor = (color: Color | undefined): string => (color ? hexOfRgb(rgbOfColor(color)) : '#000000')

/** The angle of a shadow runs clockwise here and against the clock in ProPresenter; this turns either into the other. */
export const mirrorAngle = (degrees: number): number => (360 - (degrees % 360)) % 360
