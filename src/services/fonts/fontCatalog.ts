/*
 * Keeps the current catalog of web font families and their weights. It starts with the program's
 * static list, and load() lays fetched entries over that. getFontCatalog reads the current state
 * at once, while loadPopularFontCatalog fetches first when the last success is too old. Each load
 * builds a new map and hands it to the subscribers.
 */
import { staticFontWeights } from './popularFonts.ts'

export interface CatalogFont {
  weights: readonly number[]
  isVariable: boolean
  variableWeightRange?: { min: number; max: number }
}
export type FontCatalog = ReadonlyMap<string, CatalogFont>

/** The relay that lists web font families. Without an address the program's own list serves. */
export const fontCatalogSettings = { address: '', timeLimitMs: 8_000, validForMs: 86_400_000 }

const staticCatalog: FontCatalog = new Map(
  Array.from(staticFontWeights, ([family, weights]) => [family, { weights, isVariable: false }]),
)
let catalog = staticCatalog
/**
 * Makes the age infinite, so the first request counts as out of date.
 */
let loadedAt = -Infinity
let loading: Promise<FontCatalog> | null = null
const listeners = new Set<(catalog: FontCatalog) => void>()

interface CatalogItem {
  family: string
  variants?: string[]
  axes?: { tag: string; start: number; end: number }[]
}
function toEntry({ family, variants = [], axes }: CatalogItem): [string, CatalogFont] {
  // "700italic" gives 700, while "regular" and "italic" hold no number and count as 400. The set
  // merges the upright and slanted variants of a weight.
  const weights = new Set(variants.map((variant) => parseInt(variant, 10) || 400))
  const range = axes?.find((axis) => axis.tag === 'wght')
  return [
    family,
    {
      weights: weights.size ? Array.from(weights).sort((a, b) => a - b) : (staticFontWeights.get(family) ?? [400]),
      isVariable: !!range,
      ...(range && { variableWeightRange: { min: range.start, max: range.end } }),
    },
  ]
}

async function fetchCatalog(): Promise<[string, CatalogFont][]> {
  const { address, timeLimitMs } = fontCatalogSettings
  if (!address) return []
  const answer = await fetch(address, { signal: AbortSignal.timeout(timeLimitMs) })
  if (!answer.ok) throw new Error(`proxy ${answer.status}`)
  const { items } = (await answer.json()) as { items: CatalogItem[] }
  return items.map(toEntry)
}

async function load(): Promise<FontCatalog> {
  // Null marks a failure; an empty list is a success and does set loadedAt.
  const fetched = await fetchCatalog().catch(() => null)
  // A fetched family replaces the static entry of the same name; the other static ones stay.
  catalog = new Map([...staticCatalog, ...(fetched ?? [])])
  // After a failure the next one who asks tries again.
  if (fetched) loadedAt = Date.now()
  // Goes over a copy, so a listener may unsubscribe while it is being called. Listeners are told
  // after a failed fetch too.
  for (const listener of Array.from(listeners)) listener(catalog)
  return catalog
}

export const getFontCatalog = (): FontCatalog => catalog
export async function loadPopularFontCatalog(): Promise<FontCatalog> {
  if (Date.now() - loadedAt < fontCatalogSettings.validForMs) return catalog
  // Callers during a running load share it. Clearing the field afterwards lets a later call start
  // a new one.
  loading ??= load().finally(() => (loading = null))
  return loading
}
/**
 * The listener isn't called on subscribing, only after the next load; getFontCatalog gives the
 * state until then.
 */
export function subscribeFontCatalog(listener: (catalog: FontCatalog) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
