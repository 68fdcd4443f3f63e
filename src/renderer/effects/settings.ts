import { toRgba } from '../../fills/paletteColors.ts'

/** What a stored record says about an effect. It may come from any program, so each field is read with a fallback. */
export type Settings = Readonly<Record<string, unknown>>

export const numberOf = (value: unknown, otherwise: number, min = -Infinity, max = Infinity): number =>
  Math.min(max, Math.max(min, typeof value === 'number' && Number.isFinite(value) ? value : otherwise))

export const shareOf = (value: unknown, otherwise: number): number => numberOf(value, otherwise, 0, 1)
export const radiansOf = (degrees: unknown, otherwise = 0): number => (numberOf(degrees, otherwise) * Math.PI) / 180
export const textOf = (value: unknown, otherwise: string): string => (typeof value === 'string' ? value : otherwise)
export const rgbOf = (color: unknown, otherwise: string): number[] => toRgba(textOf(color, otherwise)).slice(0, 3)
