/*
 * Finds installed fonts by what their file names tell, without opening them. The first
 * readDiskFont call lists the files through the desktop host and builds an index by family and
 * slant; later calls share that index. The bytes are read only for the one file that is picked.
 */
import { nearestWeight } from './embeddedFonts.ts'
import { isSlanted, normalizeFamily } from './fontFaceKey.ts'
import { fontWeightFromStyleName, isItalicStyleName } from './styleNames.ts'

export interface DiskFontFile {
  weight: number
  path: string
}
export type DiskFontIndex = Map<string, { normal: DiskFontFile[]; italic: DiskFontFile[] }>

/**
 * Matches a style at the end of a name. All its parts are optional, so a name without a style
 * matches the empty end.
 */
const styleWord =
  /[-_ ]?((?:(?:thin|hairline|(?:ultra|extra|semi|demi)[ -]?(?:light|bold)|light|regular|normal|book|roman|medium|bold|black|heavy)[-_ ]?)?(?:italic|oblique)?)$/i

/** What a font file's name tells, for files that are not worth opening yet. */
export function parseFontFileName(path: string): { family: string; weight: number; italic: boolean } {
  // "OpenSans-BoldItalic.ttf" loses folder and ending, then the style "BoldItalic". The left-over
  // "OpenSans-" is split at the change of case and trimmed to "Open Sans" before it is normalized.
  const name = path.replace(/^.*[/\\]/, '').replace(/\.(ttf|otf|ttc)$/i, '')
  const style = styleWord.exec(name)?.[1] ?? ''
  const family = style ? name.slice(0, name.length - style.length) : name
  return {
    family: normalizeFamily(
      family
        .replace(/(\p{Ll})(\p{Lu})/gu, '$1 $2')
        .replace(/[-_]+/g, ' ')
        .trim(),
    ),
    weight: fontWeightFromStyleName(style),
    italic: isItalicStyleName(style),
  }
}

export async function indexDiskFontFiles(): Promise<DiskFontIndex> {
  const index: DiskFontIndex = new Map()
  try {
    for (const path of (await globalThis.desktopAPI?.listFontFiles?.()) ?? []) {
      const { family, weight, italic } = parseFontFileName(path)
      if (!family) continue
      const entry = index.get(family) ?? { normal: [], italic: [] }
      index.set(family, entry)
      const files = italic ? entry.italic : entry.normal
      // The first file listed for a weight and slant stays; later ones are skipped.
      if (!files.some((file) => file.weight === weight)) files.push({ weight, path })
    }
  } catch (error) {
    console.warn('[FontBinaryProvider] listFontFiles failed:', error)
  }
  // A failed listing isn't thrown on: what was indexed so far is the answer, possibly nothing.
  return index
}

/**
 * Holds the promise and not the result, so calls that arrive during the listing wait for the same
 * one.
 */
let indexing: Promise<DiskFontIndex> | null = null

export async function readDiskFont(
  family: string,
  weight: number,
  style: string,
  exact: boolean,
): Promise<Uint8Array | null> {
  const entry = (await (indexing ??= indexDiskFontFiles())).get(normalizeFamily(family))
  if (!entry) return null
  const slanted = isSlanted(style)
  const sameSlant = slanted ? entry.italic : entry.normal
  // With exact, the slant has to fit as well. Otherwise the other slant steps in, but only when
  // the family has no file of the wanted one.
  const candidates = sameSlant.length || exact ? sameSlant : slanted ? entry.normal : entry.italic
  const file = exact ? candidates.find((one) => one.weight === weight) : nearestWeight(candidates, weight)
  return file ? ((await globalThis.desktopAPI?.getFontFileBinary?.(file.path)) ?? null) : null
}
