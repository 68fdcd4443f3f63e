import { fontFaceKey, normalizeFamily, normalizeFontWeight, type FontFaceSpec } from './fontFaceKey.ts'
import type { ParsedFont } from './parsedFont.ts'

const fontsById = new Map<string, ParsedFont>()
const idsByFace = new Map<string, string>()
const idsByFamily = new Map<string, string>()
const listeners = new Set<() => void>()
let generation = 0

/** Rises with every change of the fonts that text can be measured and drawn with. */
export const fontGeneration = (): number => generation
export function raiseFontGeneration(): void {
  generation++
  for (const listener of Array.from(listeners)) listener()
}
/** Text that was laid out before must be laid out again. */
export function onFontsChanged(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

const usedFamilies = new Set<string>()
/** Families that text was measured or drawn in, whether they were there or not. */
export const noteFontUse = (family: string): void => void usedFamilies.add(normalizeFamily(family))

// Faces of style sheets arrive without passing through here. A list of fonts loads hundreds that no text uses.
globalThis.document?.fonts?.addEventListener?.('loadingdone', (event) => {
  const arrived = event.fontfaces.map((face) => normalizeFamily(face.family.replace(/^["']|["']$/g, '')))
  if (arrived.some((family) => usedFamilies.has(family))) raiseFontGeneration()
})

/** With the shaper, whose start would hold back the first screen of every window. */
export const loadFontParser = () => import('./parsedFont.ts')

async function tryParse(bytes: Uint8Array | readonly Uint8Array[]): Promise<ParsedFont | null> {
  const { parseFont } = await loadFontParser()
  try {
    return parseFont(bytes)
  } catch {
    return null
  }
}

/** A face may come in several files that share its characters. Null when the bytes are no font. */
export async function registerFontBinary(
  id: string,
  bytes: Uint8Array | readonly Uint8Array[],
  family?: string,
  weight?: number | string,
  style?: string,
): Promise<ParsedFont | null> {
  const font = await tryParse(bytes)
  if (!font) return null
  fontsById.set(id, font)
  if (family) {
    if (weight !== undefined || style !== undefined) idsByFace.set(fontFaceKey({ family, weight, style }), id)
    idsByFamily.set(normalizeFamily(family), id)
  }
  const ownFamily = normalizeFamily(font.family)
  if (ownFamily && !idsByFamily.has(ownFamily)) idsByFamily.set(ownFamily, id)
  raiseFontGeneration()
  return font
}

export const hasRegisteredFace = (face: FontFaceSpec): boolean => idsByFace.has(fontFaceKey(face))
/** Whether any file of the family can be measured with. */
export const hasFontBinary = (family: string): boolean => idsByFamily.has(normalizeFamily(family))

/** For a file that turned out to be another face than the one it was fetched for. */
export function forgetFace(face: FontFaceSpec): void {
  const key = fontFaceKey(face)
  const id = idsByFace.get(key)
  idsByFace.delete(key)
  if (id && idsByFamily.get(normalizeFamily(face.family)) === id) idsByFamily.delete(normalizeFamily(face.family))
}

/** The face asked for, else whichever of its family came last. */
export function getRegisteredParsedFont(
  family: string,
  weight?: number | string,
  style?: string,
): ParsedFont | undefined {
  const id = idsByFace.get(fontFaceKey({ family, weight, style })) ?? idsByFamily.get(normalizeFamily(family))
  return id === undefined ? undefined : fontsById.get(id)
}

/** The weight that a page face of this file should carry, so that the page thickens letters only where it must. */
export function pageFaceWeight(font: ParsedFont, wanted: number | string | undefined): string {
  if (font.weightRange) return font.weightRange.join(' ')
  const weight = normalizeFontWeight(wanted)
  return String(Math.abs(font.weight - weight) >= 250 ? font.weight : weight)
}
