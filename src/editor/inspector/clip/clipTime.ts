import type { Fill } from '../../../fills/fill.ts'

/** "1:05.15" is fifteen frames into that second, "1:05.150" 150 ms; plain numbers are seconds. Null is no time. */
export function parseClipTime(text: string, fps: number): number | null {
  const [, minutes, seconds, fraction = ''] = /^(\d+):(\d+)(?:\.(\d+))?$/.exec(text.trim()) ?? []
  if (minutes === undefined) return /^(\d+\.?\d*|\.\d+)$/.test(text.trim()) ? Number(text) : null
  if (Number(seconds) >= 60) return null
  const part = fraction.length > 2 ? Number(`0.${fraction}`) : Number(fraction) / Math.max(1, fps)
  return Number(minutes) * 60 + Number(seconds) + part
}

/** To the millisecond, so that it is read back as the same time at any frame rate. */
export function formatClipTime(seconds: number): string {
  const ms = Math.round(Math.max(0, seconds) * 1000)
  return `${Math.floor(ms / 60_000)}:${((ms % 60_000) / 1000).toFixed(3).padStart(6, '0')}`
}

export interface Trim {
  startTime: number
  endTime: number
}
export type TrimHandle = keyof Trim
const shortestSeconds = 0.05

/** Neither end passes the other, nor leaves the clip. */
export function withTrimAt(trim: Trim, handle: TrimHandle, seconds: number, duration: number): Trim {
  const [min, max] =
    handle === 'startTime' ? [0, trim.endTime - shortestSeconds] : [trim.startTime + shortestSeconds, duration]
  return { ...trim, [handle]: Math.round(Math.max(0, Math.min(max, Math.max(min, seconds))) * 1000) / 1000 }
}

function cssFiltersOf({ type, blur, brightnessContrast: tones, hueSaturation: hues }: Fill): unknown[] {
  const factor = (name: string, percent: unknown) => percent && `${name}(${(1 + Number(percent) / 100).toFixed(3)})`
  if (type === 'blur') return [Number(blur?.['radius']) > 0 && `blur(${Number(blur!['radius'])}px)`]
  if (type === 'brightness-contrast')
    return [factor('brightness', tones?.['brightness']), factor('contrast', tones?.['contrast'])]
  if (type === 'hue-saturation')
    return [hues?.['hue'] && `hue-rotate(${Number(hues['hue'])}deg)`, factor('saturate', hues?.['saturation'])]
  return [type === 'invert' && 'invert(1)']
}
/** As near as a page's own filters come to the effects of a stack. */
export const buildClipPreviewFilter = (fills: readonly Fill[] = []): string =>
  fills
    .filter(({ visible }) => visible)
    .flatMap(cssFiltersOf)
    .filter(Boolean)
    .join(' ')
