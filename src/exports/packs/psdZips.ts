import { collectTextFontFaces } from '../../renderer/text/textFaces.ts'
import { errorText } from '../../services/app/errorText.ts'
import { normalizeFontWeight } from '../../services/fonts/fontFaceKey.ts'
import { twoDigits } from '../../services/packs/downloadsManifest.ts'
import {
  finalPsdFolder,
  packPsdZipPath,
  parsePsdZipName,
  sanitizePackFileName,
} from '../../services/packs/packLayout.ts'
import { toSafeName } from '../../services/projectFolder/fileNames.ts'
import { packFiles } from '../../services/projectFolder/packages/archive.ts'
import { toBytes, type StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'
import type { ExportedSlide } from '../exportedSlides.ts'
import { specimenAddress } from '../usedFonts.ts'
import type { PackSlides } from './packSlides.ts'
import { getFontCatalog } from '../../services/fonts/fontCatalog.ts'

type Entries = Record<string, Uint8Array>
export interface WrittenFile {
  /** From the project's folder. */
  path: string
  size: number
}
export const archiveLevel = 5
export const entryNameOf = ({ slideNumber, slideName }: ExportedSlide): string =>
  `${twoDigits(slideNumber)}_${toSafeName(slideName, 'Slide')}`

const fontsHeading = `Fonts used by these PSD files
${'='.repeat(30)}

Install the fonts below (double-click the .ttf, then "Install") before
editing text layers in Photoshop. Those with a link are open-source (SIL
Open Font License) from Google Fonts. Bundled copies may be Latin-subset
builds; the full character sets are available at the links.

`

/** Open fonts alone: one that is only installed here may not be given away. */
async function fetchOpenFont(family: string, weight: number, style: string) {
  const bytes = await globalThis.desktopAPI?.fetchGoogleFontBinary(family, weight, style).catch(() => null)
  if (!bytes) return null
  const font = (await import('fontkit')).create(bytes as Buffer)
  return {
    bytes,
    name: toSafeName(('postscriptName' in font && font.postscriptName) || '', `${family}-${weight}-${style}`),
  }
}

async function addFonts(entries: Entries, slides: readonly ExportedSlide[], warnings: string[]): Promise<void> {
  const lines = new Map<string, string>()
  for (const face of slides.flatMap(({ layers }) => layers.flatMap(collectTextFontFaces))) {
    const [{ family, style = 'normal' }, weight] = [face, normalizeFontWeight(face.weight)]
    const named = `${family} (${weight} ${style})`
    if (lines.has(named)) continue
    const font = await fetchOpenFont(family, weight, style).catch(() => null)
    if (font) entries[`fonts/${font.name}.ttf`] = font.bytes
    else warnings.push(`font not bundled: ${family} ${weight} ${style}`)
    const missing = getFontCatalog().has(family) ? `not bundled, download: ${specimenAddress(family)}` : 'not bundled'
    lines.set(named, `${named} — ${font ? `fonts/${font.name}.ttf — ${specimenAddress(family)}` : missing}\n`)
  }
  if (lines.size) entries['FONTS.txt'] = new TextEncoder().encode(fontsHeading + [...lines.values()].join(''))
}

/** Those of formats that the file no longer has, and what older versions wrote. */
async function deleteFormerZips(project: StorageBackend, fileName: string, formatIds: string[]): Promise<void> {
  await project.deleteDirectory?.(finalPsdFolder(fileName))
  await project.deleteFile(`${finalPsdFolder(fileName)}.zip`)
  for (const { name } of (await project.listDirectory?.('psd')) ?? []) {
    const named = parsePsdZipName(name, formatIds)
    if (named?.fileSlug === sanitizePackFileName(fileName) && !formatIds.includes(named.formatId))
      await project.deleteFile(`psd/${name}`)
  }
}

/** One archive for each format, with a layered file of each slide and the fonts that it needs. */
export async function generatePsdZip(
  { project, pack, signal }: { project: StorageBackend; pack: PackSlides; signal: AbortSignal },
  psdOfSlide: (slide: ExportedSlide) => Promise<Blob>,
): Promise<WrittenFile[]> {
  const written = new Map<string, WrittenFile>()
  const warnings: string[] = []
  for (const { format, slides } of pack.formats) {
    const entries: Entries = {}
    for (const slide of slides) {
      signal.throwIfAborted()
      const skip = (why: string) =>
        warnings.push(`slide ${slide.slideNumber} "${slide.slideName}" ${format.id}: ${why}`)
      if (!slide.layers.length) skip('empty variant, skipped')
      else
        try {
          entries[`${entryNameOf(slide)}.psd`] = await toBytes(await psdOfSlide(slide))
        } catch (error) {
          skip(errorText(error))
        }
    }
    if (!Object.keys(entries).length) continue
    await addFonts(entries, slides, warnings)
    const [path, bytes] = [packPsdZipPath(pack.outputName, format.id), await packFiles(entries, archiveLevel)]
    await project.writeFile(path, bytes)
    written.set(format.id, { path, size: bytes.size })
  }
  if (warnings.length) console.warn('[generatePsdZip] Skipped variants:', warnings)
  if (!written.size)
    throw new Error(
      'PSD generator produced no output — the source file may have no slides, or every variant failed to render.',
    )
  await deleteFormerZips(project, pack.outputName, [...written.keys()]).catch(() => {})
  return [...written.values()]
}
