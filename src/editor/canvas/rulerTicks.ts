const majorPx = 64

export interface Tick {
  /** Of the slide. */
  at: number
  isMajor: boolean
}

/** Round numbers, far enough apart to be read. */
function tickStep(zoom: number): { major: number; minor: number } {
  const least = majorPx / (zoom || 1)
  const power = 10 ** Math.floor(Math.log10(least))
  const digit = [1, 2, 5, 10].find((one) => one * power >= least)!
  const major = Math.max(1, digit * power)
  return { major, minor: major / (digit === 2 ? 4 : 5) }
}

/** The ticks of a ruler between two places of the slide. */
export function rulerTicks(zoom: number, from: number, to: number): Tick[] {
  const { major, minor } = tickStep(zoom)
  const first = Math.ceil(from / minor)
  const count = Math.max(0, Math.floor(to / minor) - first + 1)
  return Array.from({ length: count }, (_, index) => {
    const at = (first + index) * minor
    return { at, isMajor: Math.abs(at / major - Math.round(at / major)) < 1e-6 }
  })
}
