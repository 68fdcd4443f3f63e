export const hundredths = (value: number): number => Math.round(value * 100) / 100
export const sumOf = (values: number[]): number => values.reduce((sum, value) => sum + value, 0)
export const meanOf = (values: number[]): number => (values.length ? hundredths(sumOf(values) / values.length) : 0)
export const leastOf = (values: number[], otherwise: number): number =>
  values.length ? Math.min(...values) : otherwise
export const column = <Row, Name extends keyof Row>(rows: Row[], name: Name): Row[Name][] =>
  rows.map((row) => row[name])

/** By nearest rank. */
function percentile(values: number[], percent: number): number {
  const sorted = values.toSorted((one, other) => one - other)
  return hundredths(sorted[Math.max(0, Math.ceil((percent / 100) * sorted.length) - 1)] ?? 0)
}
export const spreadOf = (values: number[]) => ({
  p50: percentile(values, 50),
  p95: percentile(values, 95),
  max: percentile(values, 100),
})
/** Of margins the small ones are the bad ones. */
export const marginSpreadOf = (values: number[]) =>
  values.length ? { p50: percentile(values, 50), p5: percentile(values, 5), min: percentile(values, 0) } : null

export function countByName(names: string[], usual: string[]): Record<string, number> {
  const counts = new Map(usual.map((name) => [name, 0]))
  for (const name of names) counts.set(name, (counts.get(name) ?? 0) + 1)
  return Object.fromEntries(counts)
}
