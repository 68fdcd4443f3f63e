import { createFill } from '../fills/createFill.ts'
import type { Layer, TextRecord } from '../layers/layer.ts'
import { layerForSlot } from './contentRules.ts'
import { jsonValuesEqual } from './equality.ts'
import type { StoreSlide, StyleOverrideEntry, StyleOverrides } from './records.ts'
import type { VariantKey } from './variantKeys.ts'

/** The key of changes that hold in every variant of a slide. */
const everyVariant = '*'
/** Canvas units are not shared between formats. */
const geometricPaths = ['x', 'y', 'width', 'height']
const layerNumbers = [...geometricPaths, 'rotation', 'opacity']
const textNumbers = ['fontSize', 'fontWeight', 'letterSpacing', 'lineHeight']

const finite = (value: unknown): number | undefined => {
  const number = typeof value === 'string' && !value.trim() ? NaN : Number(value ?? NaN)
  return Number.isFinite(number) ? number : undefined
}
/** A fixed id, so that applying the same colour twice changes nothing. */
const overrideFill = (color: string) => createFill('color', { id: 'style-override-fill', color })

function textPatch(name: string, value: unknown): Partial<TextRecord> | undefined {
  if (name === 'align' || name === 'verticalAlign') return { [name]: value }
  const property = name.replace(/^style\./, '')
  if (property === name) return undefined
  if (property === 'fontFamily') return { fontFamily: String(value) }
  if (property === 'fill') return { fills: [overrideFill(String(value))] }
  const number = textNumbers.includes(property) ? finite(value) : undefined
  // One value that is no number would make every later save of the file fail.
  return number === undefined ? undefined : { [property]: number }
}

export function applyStyleOverridePath(layer: Layer, path: string, value: unknown): Layer {
  if (layerNumbers.includes(path)) {
    const number = finite(value)
    return number === undefined ? layer : { ...layer, [path]: number }
  }
  const patch = path.startsWith('text.') ? textPatch(path.slice('text.'.length), value) : undefined
  if (!patch) return layer
  const { fontFamilyRef, ...text } = layer.text ?? ({} as TextRecord)
  // A font of its own no longer follows the theme's.
  const followed = fontFamilyRef && patch.fontFamily === undefined && { fontFamilyRef }
  return { ...layer, text: { ...text, ...followed, ...patch } as TextRecord }
}

/** What holds for one variant under one theme; its own changes come last, and win. */
export function styleOverridesFor(
  overrides: StyleOverrides | undefined,
  themeId: string | undefined,
  variantKey: VariantKey,
): StyleOverrideEntry[] {
  const byVariant = overrides?.byTheme[themeId ?? '']?.byVariant ?? {}
  return [...(byVariant[everyVariant] ?? []), ...(byVariant[variantKey] ?? [])]
}
export const applyStyleOverrides = (layers: readonly Layer[], entries: readonly StyleOverrideEntry[]): Layer[] =>
  layers.map((layer) =>
    entries
      .filter(({ slot }) => layerForSlot(layers, slot) === layer)
      .flatMap(({ set }) => Object.entries(set))
      .reduce((changed, [path, value]) => applyStyleOverridePath(changed, path, value), layer),
  )

export function readStyleOverridePath(layer: Layer, path: string): unknown {
  if (layerNumbers.includes(path)) return layer[path as keyof Layer]
  const { text } = layer
  if (path === 'text.align' || path === 'text.verticalAlign') return text?.[path.slice('text.'.length)]
  if (path === 'text.style.fill') {
    const [fill, ...others] = text?.fills ?? []
    return fill?.type === 'color' && !others.length ? fill.color : undefined
  }
  const property = path.replace('text.style.', '')
  return property !== path && [...textNumbers, 'fontFamily'].includes(property) ? text?.[property] : undefined
}

interface StyleChange {
  themeId: string
  /** A variant key or "*". */
  variantKey: VariantKey
  slot: string
  set: Record<string, unknown>
  /** Milliseconds. */
  now: number
}
function withoutRefused({ variantKey, set }: StyleChange): Record<string, unknown> {
  if (variantKey !== everyVariant) return set
  for (const path of Object.keys(set).filter((name) => geometricPaths.includes(name)))
    console.warn(
      `[styleOverrides] refused geometric path "${path}" at the '*' level — canvas units are not shared between ` +
        'formats; store it under a variant key',
    )
  return Object.fromEntries(Object.entries(set).filter(([path]) => !geometricPaths.includes(path)))
}

export function setStyleOverride(
  overrides: StyleOverrides | undefined,
  change: StyleChange,
): StyleOverrides | undefined {
  const set = withoutRefused(change)
  if (!Object.keys(set).length) return overrides
  const { themeId, variantKey, slot, now } = change
  const record = overrides ?? { v: 1, byTheme: {} }
  const bucket = record.byTheme[themeId] ?? { touchedAt: now, byVariant: {} }
  const list = bucket.byVariant[variantKey] ?? []
  const merged = list.some((entry) => entry.slot === slot)
    ? list.map((entry) => (entry.slot === slot ? { slot, set: { ...entry.set, ...set } } : entry))
    : [...list, { slot, set: { ...set } }]
  const byVariant = { ...bucket.byVariant, [variantKey]: merged }
  return { ...record, byTheme: { ...record.byTheme, [themeId]: { ...bucket, touchedAt: now, byVariant } } }
}

function refreshEntry(entry: StyleOverrideEntry, layers: readonly Layer[]): StyleOverrideEntry {
  const layer = layerForSlot(layers, entry.slot)
  if (!layer) return entry
  const current = Object.entries(entry.set).flatMap(([path, recorded]) => {
    const value = readStyleOverridePath(layer, path)
    return value === undefined || jsonValuesEqual(value, recorded) ? [] : [[path, value] as const]
  })
  return current.length ? { ...entry, set: { ...entry.set, ...Object.fromEntries(current) } } : entry
}

/** Brings the recorded values in line with the layers, as an undo leaves them. */
export function refreshStyleOverridesFromLayers(
  overrides: StyleOverrides | undefined,
  { themeId, variantKey, layers }: { themeId?: string; variantKey: VariantKey; layers: readonly Layer[] },
): StyleOverrides | undefined {
  const bucket = themeId ? overrides?.byTheme[themeId] : undefined
  if (!overrides || !themeId || !bucket) return overrides
  const byVariant = { ...bucket.byVariant }
  let changed = false
  for (const key of [everyVariant, variantKey]) {
    const list = byVariant[key]
    const refreshed = list?.map((entry) => refreshEntry(entry, layers))
    if (!refreshed || refreshed.every((entry, index) => entry === list![index])) continue
    byVariant[key] = refreshed
    changed = true
  }
  return changed ? { ...overrides, byTheme: { ...overrides.byTheme, [themeId]: { ...bucket, byVariant } } } : overrides
}

export interface ThemeRegistry {
  /** False while the library of themes is not known: then no theme counts as gone. */
  resolved: boolean
  libraryThemeIds: ReadonlySet<string>
  referencedThemeIds: ReadonlySet<string>
}

export function buildThemeRegistry(
  state: { themes?: readonly { id: string }[]; activeThemeId?: string | null },
  slides: readonly StoreSlide[],
): ThemeRegistry {
  const referenced = slides.flatMap((slide) => [
    slide.themeRef?.themeId,
    ...Object.values(slide.variants).map((variant) => variant.projection?.themeId),
  ])
  const libraryThemeIds = new Set(state.themes?.map((theme) => theme.id))
  return {
    resolved: libraryThemeIds.size > 0,
    libraryThemeIds,
    referencedThemeIds: new Set([state.activeThemeId, ...referenced].filter((id) => typeof id === 'string')),
  }
}

export function evictStyleOverrideBuckets(
  overrides: StyleOverrides | undefined,
  registry: ThemeRegistry | undefined,
): StyleOverrides | undefined {
  if (!overrides || !registry?.resolved) return overrides
  const { libraryThemeIds, referencedThemeIds } = registry
  const isInUse = ([themeId]: [string, unknown]) => referencedThemeIds.has(themeId) || libraryThemeIds.has(themeId)
  const buckets = Object.entries(overrides.byTheme)
  const evicted = buckets.filter((entry) => !isInUse(entry))
  if (!evicted.length) return overrides
  evicted.sort(([, a], [, b]) => (a.touchedAt ?? 0) - (b.touchedAt ?? 0))
  for (const [themeId, bucket] of evicted)
    console.info(
      `[styleOverrides] evicted bucket themeId=${themeId} bytes=${JSON.stringify(bucket).length} ` +
        `touchedAt=${bucket.touchedAt ?? 0}`,
    )
  const kept = buckets.filter(isInUse)
  return kept.length ? { ...overrides, byTheme: Object.fromEntries(kept) } : undefined
}
