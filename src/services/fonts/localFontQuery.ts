import { nearestWeight } from './embeddedFonts.ts'
import { isSlanted, normalizeFamily } from './fontFaceKey.ts'
import { fontWeightFromStyleName, isItalicStyleName } from './styleNames.ts'

/** A face installed on this computer, as the page's local font query names it. */
export interface SystemFontFace {
  postscriptName: string
  fullName: string
  family: string
  style: string
  blob(): Promise<Blob>
}
type LocalFontQuery = (options?: { postscriptNames?: string[] }) => Promise<SystemFontFace[]>

export const localFontQuery = (): LocalFontQuery | undefined => {
  const query = (globalThis as { queryLocalFonts?: LocalFontQuery }).queryLocalFonts
  return query && ((options) => query.call(globalThis, options))
}
export const readLocalFace = async (face: SystemFontFace): Promise<Uint8Array> =>
  new Uint8Array(await (await face.blob()).arrayBuffer())

/** Without `exact` the nearest weight serves, of another slant where the family lacks the wanted one. */
export async function queryLocalFontBytes(
  family: string,
  weight: number,
  style: string,
  exact = false,
): Promise<Uint8Array | null> {
  try {
    const faces = ((await localFontQuery()?.()) ?? [])
      .filter((face) => normalizeFamily(face.family) === normalizeFamily(family))
      .map((face) => ({ face, weight: fontWeightFromStyleName(face.style), italic: isItalicStyleName(face.style) }))
    const sameSlant = faces.filter((one) => one.italic === isSlanted(style))
    const found = exact
      ? sameSlant.find((one) => one.weight === weight)
      : nearestWeight(sameSlant.length ? sameSlant : faces, weight)
    return found ? await readLocalFace(found.face) : null
  } catch (error) {
    console.warn('[FontBinaryProvider] queryLocalFonts failed:', error)
    return null
  }
}
