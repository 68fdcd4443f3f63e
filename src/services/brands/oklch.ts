import {
  clampChroma,
  differenceEuclidean,
  formatHex,
  modeLrgb,
  modeOklab,
  modeOklch,
  modeRgb,
  useMode as addMode,
  wcagContrast,
} from 'culori/fn'

for (const mode of [modeRgb, modeLrgb]) addMode(mode)
const toOklab = addMode(modeOklab)
const toOklch = addMode(modeOklch)

export interface Oklch {
  l: number
  c: number
  h: number
}
/** What is no colour reads as a middle grey. */
export function oklchOf(color: string): Oklch {
  const { l = 0.5, c = 0, h = 0 } = toOklch(color) ?? {}
  return { l, c, h }
}
/** With as much of its chroma as a screen can show. */
export const hexOf = ({ l, c, h }: Oklch): string =>
  formatHex(clampChroma({ mode: 'oklch', l: Math.min(1, Math.max(0, l)), c, h: h % 360 }, 'oklch'))
export const contrastOf = (a: string, b: string): number => wcagContrast(a, b)
export const areColorsClose = (a: string, b: string): boolean => differenceEuclidean('oklab')(a, b) < 0.08

export function linearSrgbToOklab(red: number, green: number, blue: number): { L: number; a: number; b: number } {
  const { l: L, a, b } = toOklab({ mode: 'lrgb', r: red, g: green, b: blue })
  return { L, a, b }
}
