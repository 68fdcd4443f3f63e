export const editTiming = { fps: 30, minSpanMs: 100, slideMs: 5000, dissolveMs: 500, zoomStep: 2, snapPx: 8 }
/** Pixels for a second. */
export const zoomRange = { least: 2, usual: 60, most: 960 }
export const dissolve = { type: 'dissolve', durationMs: editTiming.dissolveMs }

/** "01:05:12": minutes, seconds, frames. */
export function formatTimecode(ms: number): string {
  const { fps } = editTiming
  const frames = Math.round((Math.max(0, ms) * fps) / 1000)
  return [frames / fps / 60, (frames / fps) % 60, frames % fps]
    .map((part) => String(Math.floor(part)).padStart(2, '0'))
    .join(':')
}

/** The nearest point within reach, else the time itself. */
export const snapTime = (ms: number, points: readonly number[], reachMs: number): number =>
  points
    .filter((point) => Math.abs(point - ms) <= reachMs)
    .toSorted((a, b) => Math.abs(a - ms) - Math.abs(b - ms))[0] ?? ms
