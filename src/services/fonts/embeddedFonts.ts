/*
 * Keeps font faces from opened packages in memory, grouped by normalized family name. Storing and
 * both lookups normalize family, weight and slant the same way, so different spellings of a face
 * meet in one entry. findEmbeddedFont takes an exact face only, and findAnyEmbeddedFont falls back
 * to the nearest.
 */
import { isSlanted, normalizeFamily, normalizeFontWeight } from './fontFaceKey.ts'

interface EmbeddedFace {
  weight: number
  italic: boolean
  bytes: Uint8Array
}
const faces = new Map<string, EmbeddedFace[]>()

/** Faces that opened packages carry; the newest of a kind wins. */
export function storeEmbeddedFont(family: string, weight: number | string, style: string, bytes: Uint8Array): void {
  const face = { weight: normalizeFontWeight(weight), italic: isSlanted(style), bytes }
  // Drops the face of the same weight and slant, so a family never holds two of a kind.
  const others = (faces.get(normalizeFamily(family)) ?? []).filter(
    (one) => one.weight !== face.weight || one.italic !== face.italic,
  )
  faces.set(normalizeFamily(family), [...others, face])
}

export function findEmbeddedFont(family: string, weight: number | string, style: string): Uint8Array | null {
  const wanted = normalizeFontWeight(weight)
  const face = faces
    .get(normalizeFamily(family))
    ?.find((one) => one.weight === wanted && one.italic === isSlanted(style))
  return face?.bytes ?? null
}
/**
 * On a tie the earlier one wins, as the sort is stable: 500 between 400 and 600 gives whichever
 * stands first. An empty list gives undefined.
 */
export const nearestWeight = <T extends { weight: number }>(faces: readonly T[], weight: number): T | undefined =>
  faces.toSorted((a, b) => Math.abs(a.weight - weight) - Math.abs(b.weight - weight))[0]

export function findAnyEmbeddedFont(family: string, weight: number | string, style: string): Uint8Array | null {
  const all = faces.get(normalizeFamily(family)) ?? []
  const sameSlant = all.filter((face) => face.italic === isSlanted(style))
  return nearestWeight(sameSlant.length ? sameSlant : all, normalizeFontWeight(weight))?.bytes ?? null
}
