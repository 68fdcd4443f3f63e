import { isRecord } from '../../../../model/equality.ts'

/** A record of an older layout, of which nothing is known for sure. */
export type Loose = Record<string, unknown>
export { isRecord }
export const recordOf = (value: unknown): Loose => (isRecord(value) ? value : {})
export const listOf = (value: unknown): Loose[] => (Array.isArray(value) ? value.filter(isRecord) : [])
export const numberOr = (value: unknown, fallback: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : fallback
