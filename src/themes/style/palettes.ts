import type { ColorToken } from '../../content/layouts/style.ts'
import { toRgba } from '../../fills/paletteColors.ts'

export type PaletteEntry = Record<ColorToken | 'label', string>

const toHex = (channels: readonly number[]) =>
  `#${channels.map((channel) => Math.round(channel).toString(16).padStart(2, '0')).join('')}`
/** `share` of the way from the colour to black (0) or white (255). */
const towards = (color: string, grey: 0 | 255, share: number) =>
  toHex(
    toRgba(color)
      .slice(0, 3)
      .map((channel) => channel * 255 * (1 - share) + grey * share),
  )

/** Whatever the seed, words are far lighter or darker than what lies behind them. */
export function palettesFor(seed: string): PaletteEntry[] {
  const darker = (share: number) => towards(seed, 0, share)
  const lighter = (share: number) => towards(seed, 255, share)
  return [
    { label: 'Midnight', background: darker(0.92), text: '#ffffff', accent: lighter(0.35) },
    { label: 'Deep', background: darker(0.75), text: lighter(0.93), accent: lighter(0.55) },
    { label: 'Bold', background: darker(0.56), text: '#ffffff', accent: lighter(0.78) },
    { label: 'Soft', background: lighter(0.82), text: darker(0.85), accent: darker(0.5) },
    { label: 'Light', background: lighter(0.96), text: darker(0.9), accent: darker(0.4) },
  ]
}
