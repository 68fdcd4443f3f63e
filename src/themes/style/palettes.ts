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

const samplePx = 48
/** What a picture shows most of, apart from white, black and greys; null when it has nothing else. */
export async function dominantColor(picture: Blob): Promise<string | null> {
  const bitmap = await createImageBitmap(picture)
  const pen = new OffscreenCanvas(samplePx, samplePx).getContext('2d')!
  pen.drawImage(bitmap, 0, 0, samplePx, samplePx)
  bitmap.close()
  const { data } = pen.getImageData(0, 0, samplePx, samplePx)
  const bins = new Map<string, { color: string; count: number }>()
  for (let at = 0; at < data.length; at += 4) {
    const channels = [...data.subarray(at, at + 3)]
    if (data[at + 3]! < 128 || Math.max(...channels) - Math.min(...channels) < 24) continue
    const key = channels.map((channel) => channel >> 5).join()
    const { color = toHex(channels), count = 0 } = bins.get(key) ?? {}
    bins.set(key, { color, count: count + 1 })
  }
  return [...bins.values()].sort((a, b) => b.count - a.count)[0]?.color ?? null
}
