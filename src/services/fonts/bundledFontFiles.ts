/*
 * Finds font files that ship with the program and fetches their bytes. bundledFontFiles wants the
 * exact weight and slant, while nearestBundledFontFiles settles for the closest face; both answer
 * null for a family that isn't shipped. The fetching goes through load(), which keeps one promise
 * per address, so faces and callers that need the same file share one request.
 */
import { nearestWeight } from './embeddedFonts.ts'
import { isSlanted, normalizeFamily, normalizeFontWeight } from './fontFaceKey.ts'
import { shippedFonts, type ShippedFont } from './shippedFontFiles.ts'

const ofFamily = (family: string) =>
  shippedFonts.filter((font) => normalizeFamily(font.family) === normalizeFamily(family))
const slant = (style: string) => (isSlanted(style) ? 'italic' : 'normal')

export const isBundledFontFamily = (family: string): boolean => ofFamily(family).length > 0

const loads = new Map<string, Promise<Uint8Array>>()
async function fetchFile(url: string): Promise<Uint8Array> {
  const answer = await fetch(url)
  if (!answer.ok) throw new Error(`The font file ${url} did not load.`)
  return new Uint8Array(await answer.arrayBuffer())
}
function load(url: string): Promise<Uint8Array> {
  const running = loads.get(url) ?? fetchFile(url)
  loads.set(url, running)
  // A failed fetch leaves the map, so the next call tries again. The caller still gets the
  // rejection, because the original promise is what is returned.
  running.catch(() => loads.delete(url))
  return running
}
/**
 * The bytes come in the order of font.urls, and one failed file rejects the whole face.
 */
export const fetchShippedFont = (font: ShippedFont): Promise<Uint8Array[]> => Promise.all(font.urls.map(load))

export async function bundledFontFiles(
  family: string,
  weight: number | string = 400,
  style = 'normal',
): Promise<Uint8Array[] | null> {
  const wanted = normalizeFontWeight(weight)
  const font = ofFamily(family).find((one) => one.weight === wanted && one.style === slant(style))
  return font ? fetchShippedFont(font) : null
}

export async function nearestBundledFontFiles(
  family: string,
  weight: number,
  style: string,
): Promise<Uint8Array[] | null> {
  // Slant counts before weight: an italic 400 is preferred to an upright 700 when italic 700 is
  // asked for. The other slant serves only if the family has none of the wanted one.
  const sameSlant = ofFamily(family).filter((font) => font.style === slant(style))
  const font = nearestWeight(sameSlant.length ? sameSlant : ofFamily(family), weight)
  return font ? fetchShippedFont(font) : null
}

/** The file with the Latin letters of a font that ships with the program. */
export const getBundledFontBinary = async (
  family: string,
  weight?: number | string,
  style?: string,
): Promise<Uint8Array | null> => (await bundledFontFiles(family, weight, style))?.[0] ?? null
