import type { Swatch } from '../../fills/swatchRef.ts'
import { isRecord, jsonValuesEqual } from '../../model/equality.ts'
import { generateUuid } from '../../model/ids.ts'
import type { SwatchMap } from '../projectFolder/project/swatchesFile.ts'

type Records = Record<string, unknown>

/** Changes records from the innermost outwards; whatever holds no change stays the same object. */
export function mapRecords(value: unknown, change: (record: Records) => Records): unknown {
  if (Array.isArray(value)) {
    const next = value.map((entry) => mapRecords(entry, change))
    return next.some((entry, at) => entry !== value[at]) ? next : value
  }
  if (!isRecord(value)) return value
  const entries = Object.entries(value).map(([key, below]) => [key, mapRecords(below, change)] as const)
  return change(entries.some(([key, below]) => below !== value[key]) ? Object.fromEntries(entries) : value)
}
export const swatchIn = (reference: unknown, table: SwatchMap): Swatch | undefined =>
  isRecord(reference) && typeof reference.swatchId === 'string' && reference.source !== 'brand'
    ? table[reference.swatchId]
    : undefined

/** Colours beside the references that have none, for readers without the theme's swatches. */
export const stampThemeSwatchLiterals = <T>(value: T, table: SwatchMap): T =>
  mapRecords(value, (record) => {
    const isPaint = record.type === 'color' || record.type === 'solid' || typeof record.offset === 'number'
    if (!isPaint || record.color) return record
    const swatch = swatchIn(record.colorRef, table)
    return swatch?.kind === 'color' && swatch.value ? { ...record, color: swatch.value } : record
  }) as T

/** For a copy of a theme: a project that uses both would otherwise give the slides of the one the colours of the other. */
export function withOwnSwatches<T>(value: T, theme: SwatchMap): { value: T; swatches: Swatch[] } {
  const renewed = Object.values(theme).filter(({ kind }) => ['color', 'font', 'gradient'].includes(kind))
  const ids = new Map(renewed.map(({ id }) => [id, generateUuid()]))
  const relink = (record: Records): Records => {
    const id = swatchIn(record, theme)?.id
    return id && ids.has(id) ? { ...record, swatchId: ids.get(id) } : record
  }
  const swatches = Object.values(theme).map((swatch) => ({
    ...(mapRecords(swatch, relink) as Swatch),
    id: ids.get(swatch.id) ?? swatch.id,
  }))
  return { value: mapRecords(value, relink) as T, swatches }
}

export interface LentSwatches<T> {
  value: T
  /** What the project lacks and the records refer to. */
  added: SwatchMap
}
/** The theme's swatches that were edited after the project took its copy of them, and after it last edited that. */
export const newerThemeSwatches = (theme: SwatchMap, project: SwatchMap): Swatch[] =>
  Object.values(theme).filter(({ id, kind, name, value, createdAt, lastModified }) => {
    const copy = project[id]
    // A swatch of the project's own can have the same id by chance.
    const isCopy = copy?.kind === kind && (copy.createdAt === createdAt || (copy.roleSlot && copy.name === name))
    return isCopy && copy.lastModified < lastModified && !jsonValuesEqual(copy.value, value)
  })

/**
 * Takes a theme's records into a project with the swatches that they need. A project that calls another value by the same
 * id keeps it: the theme's colour then stands by itself.
 */
export function importThemeSwatches<T>(
  value: T,
  theme: SwatchMap,
  project: Readonly<Record<string, { value?: unknown }>>,
): LentSwatches<T> {
  const added: SwatchMap = {}
  const change = (record: Records): Records => {
    const kept = Object.entries(record).filter(([key, reference]) => {
      const swatch = key.endsWith('Ref') ? swatchIn(reference, theme) : undefined
      if (!swatch) return true
      const known = project[swatch.id]
      if (!known) added[swatch.id] = swatch
      return !known || jsonValuesEqual(known.value, swatch.value)
    })
    return kept.length === Object.keys(record).length ? record : Object.fromEntries(kept)
  }
  return { value: mapRecords(stampThemeSwatchLiterals(value, theme), change) as T, added }
}
