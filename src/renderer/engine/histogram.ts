/** 256 counts, from dark to bright; a missing one counts as 0. */
type Histogram = ArrayLike<number>
const countsOf = (histogram: Histogram) => Array.from({ length: 256 }, (_, bin) => histogram[bin] ?? 0)

export const isHistogramEmpty = (histogram: Histogram): boolean => countsOf(histogram).every((count) => count === 0)

/** From 0 to 1, the highest count being 1. "log" lets small counts be seen beside large ones. */
export function normalizeHistogram(histogram: Histogram, scale: 'linear' | 'log' = 'linear'): number[] {
  const counts = countsOf(histogram)
  const measure = scale === 'log' ? Math.log1p : (count: number) => count
  const peak = measure(Math.max(...counts))
  return counts.map((count) => (peak ? measure(count) / peak : 0))
}
