import { isSlanted, normalizeFamily, normalizeFontWeight } from './fontFaceKey.ts'
import { localFontQuery, readLocalFace, type SystemFontFace } from './localFontQuery.ts'
import { fontWeightFromStyleName, isItalicStyleName } from './styleNames.ts'

export interface SystemFontFamily {
  family: string
  weights: number[]
  hasItalic: boolean
}
interface InstalledFonts {
  facesByName: Map<string, SystemFontFace>
  families: Map<string, SystemFontFamily>
  names: string[]
}
let installed: InstalledFonts = { facesByName: new Map(), families: new Map(), names: [] }
let loading: Promise<boolean> | null = null
const subscribers = new Set<() => void>()

/** Names that every page understands without a file. */
const builtIn = new Set(['serif', 'sans-serif', 'monospace', 'cursive', 'fantasy', 'system-ui', 'ui-sans-serif'])
export const isBuiltInFontFamily = (family: string): boolean => builtIn.has(normalizeFamily(family))

async function queryFaces(families: InstalledFonts['families'], facesByName: InstalledFonts['facesByName']) {
  const query = localFontQuery()
  if (!query) return
  try {
    const faces = await query()
    console.debug(`[SystemFontService] queryLocalFonts() returned ${faces.length} entries`)
    for (const face of faces) {
      facesByName.set(face.postscriptName, face)
      facesByName.set(face.fullName, face)
      const entry = families.get(face.family) ?? { family: face.family, weights: [], hasItalic: false }
      families.set(face.family, entry)
      const weight = fontWeightFromStyleName(face.style)
      if (!entry.weights.includes(weight)) entry.weights.push(weight)
      entry.hasItalic ||= isItalicStyleName(face.style)
    }
  } catch (error) {
    console.warn('[SystemFontService] queryLocalFonts() failed:', error)
  }
}

async function askHost(families: InstalledFonts['families']): Promise<void> {
  try {
    const names = (await globalThis.desktopAPI?.getSystemFonts?.()) ?? []
    console.debug(`[SystemFontService] the host lists ${names.length} font families`)
    for (const family of names)
      if (!families.has(family)) families.set(family, { family, weights: [400], hasItalic: true })
  } catch (error) {
    console.warn('[SystemFontService] getSystemFonts failed:', error)
  }
}

/** Reads the fonts of this computer. False, and the list as it was, when there are none to be found. */
export async function loadSystemFonts(): Promise<boolean> {
  const [families, facesByName] = [new Map<string, SystemFontFamily>(), new Map<string, SystemFontFace>()]
  await queryFaces(families, facesByName)
  if (!families.size) await askHost(families)
  if (!families.size) {
    console.warn('[SystemFontService] No system fonts found from any source')
    return false
  }
  for (const entry of families.values()) entry.weights.sort((a, b) => a - b)
  const names = Array.from(families.keys()).sort((a, b) => a.localeCompare(b))
  installed = { facesByName, families, names }
  console.debug(`[SystemFontService] Loaded ${families.size} system font families`)
  return true
}

async function loadAndTell(): Promise<boolean> {
  const found = await loadSystemFonts()
  if (found) for (const subscriber of Array.from(subscribers)) subscriber()
  return found
}
export async function ensureSystemFontsLoaded(): Promise<void> {
  if (installed.families.size) return
  loading ??= loadAndTell().finally(() => (loading = null))
  await loading
}
export const reloadSystemFonts = async (): Promise<boolean> => installed.families.size > 0 || loadAndTell()

export const listSystemFontFamilies = (): string[] => installed.names
export const isSystemFontInstalled = (family: string): boolean => installed.families.has(family)
export const getSystemFontFamilyInfo = (family: string): SystemFontFamily | undefined => installed.families.get(family)
export const getSystemFontFace = (name: string): SystemFontFace | undefined => installed.facesByName.get(name)

/** The upright regular face where there is one. */
export function findPostScriptNameForFamily(family: string): string | null {
  let best: SystemFontFace | null = null
  let bestScore = -1
  for (const face of installed.facesByName.values()) {
    if (normalizeFamily(face.family) !== normalizeFamily(family)) continue
    const score = (isItalicStyleName(face.style) ? 0 : 2) + (fontWeightFromStyleName(face.style) === 400 ? 1 : 0)
    if (score > bestScore) [best, bestScore] = [face, score]
    if (score === 3) break
  }
  return best?.postscriptName ?? null
}

export async function readLocalFontBytes(postscriptName: string): Promise<Uint8Array | null> {
  try {
    const [face] = (await localFontQuery()?.({ postscriptNames: [postscriptName] })) ?? []
    return face ? await readLocalFace(face) : null
  } catch {
    return null
  }
}

export function subscribeSystemFonts(subscriber: () => void): () => void {
  subscribers.add(subscriber)
  return () => void subscribers.delete(subscriber)
}

/** The face of exactly that weight and slant. */
export const findInstalledFontFace = (family: string, weight?: number | string, style?: string) =>
  [...installed.facesByName.values()].find(
    (face) =>
      normalizeFamily(face.family) === normalizeFamily(family) &&
      fontWeightFromStyleName(face.style) === normalizeFontWeight(weight) &&
      isItalicStyleName(face.style) === isSlanted(style),
  )
