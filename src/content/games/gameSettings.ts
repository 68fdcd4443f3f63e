import { isRecord } from '../../model/equality.ts'

export type GameSettings = Record<string, unknown>
interface Named {
  key: string
  label: string
  /** It is shown only while this switch is on. */
  needs?: string
}
export type SimpleField = Named &
  (
    | { kind: 'text'; maxLength: number; placeholder?: string }
    | { kind: 'number'; default: number; min: number; max: number; unit?: string }
    | { kind: 'duration'; default: number; minSec: number; maxSec: number }
    | { kind: 'toggle'; default: boolean; help?: string }
    | { kind: 'choice'; options: { value: string | number; label: string }[] }
  )
interface List extends Named {
  minItems: number
  maxItems: number
}
export interface TextListField extends List {
  kind: 'text-list'
  maxLength: number
  placeholders?: string[]
  /** Each text has a number beside it. */
  count?: { key: string; label: string; min: number; max: number; maxTotal?: number }
}
export interface RecordListField extends List {
  kind: 'record-list'
  item: SimpleField[]
}
export type GameField = SimpleField | TextListField | RecordListField

const within = (value: unknown, min: number, max: number, otherwise: number) =>
  Number.isFinite(value) ? Math.min(max, Math.max(min, value as number)) : otherwise
const cut = (value: unknown, most: number) => (typeof value === 'string' ? value.slice(0, most) : '')

export function normalizeItem(field: TextListField | RecordListField, value?: unknown): unknown {
  if (field.kind === 'record-list') return normalizeGameSettings(field.item, value)
  const { count, maxLength } = field
  if (!count) return cut(value, maxLength)
  const given = isRecord(value) ? value : {}
  return {
    label: cut(given['label'], maxLength),
    [count.key]: within(given[count.key], count.min, count.max, count.min),
  }
}
function normalize(field: GameField, value: unknown): unknown {
  if (field.kind === 'text') return cut(value, field.maxLength)
  if (field.kind === 'number') return within(value, field.min, field.max, field.default)
  if (field.kind === 'duration') return within(value, field.minSec, field.maxSec, field.default)
  if (field.kind === 'toggle') return typeof value === 'boolean' ? value : field.default
  if (field.kind === 'choice') return (field.options.find((one) => one.value === value) ?? field.options[0])?.value
  const items: unknown[] = Array.isArray(value) ? value : []
  const length = within(items.length, field.minItems, field.maxItems, 0)
  return Array.from({ length }, (_, at) => normalizeItem(field, items[at]))
}
/** A valid value for every field, whatever was stored. */
export const normalizeGameSettings = (fields: readonly GameField[], stored: unknown): GameSettings =>
  Object.fromEntries(fields.map((field) => [field.key, normalize(field, isRecord(stored) ? stored[field.key] : null)]))
