import { registerEmbeddedFontFace } from '../../fonts/fontReadiness.ts'
import { lendFace } from '../../fonts/lentFonts.ts'
import type { HeskFile } from '../../../model/records.ts'
import { listHeskFilesRecursive } from '../projectListing.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import type { Archive } from './archive.ts'

interface PinnedFont {
  binaryHash: string
  family: string
  weight: number | string
  style: string
}
const isPinned = (font: unknown): font is PinnedFont =>
  typeof (font as Partial<PinnedFont> | null)?.binaryHash === 'string' &&
  typeof (font as Partial<PinnedFont>).family === 'string'

const pinnedFontsOf = (file: HeskFile): PinnedFont[] =>
  (file.slides ?? [])
    .flatMap((slide) => Object.values(slide?.variants ?? {}))
    .flatMap((variant) => (Array.isArray(variant?.projection?.fonts) ? (variant.projection.fonts as unknown[]) : []))
    .filter(isPinned)

/** Makes the fonts that a package carries available. Without one of them, text falls back to another. */
export async function registerEmbeddedFonts(
  archive: Archive,
  names: readonly string[],
  strip: (name: string) => string,
): Promise<void> {
  const files = new Map(
    names
      .filter((name) => strip(name).startsWith('fonts/'))
      .map((name) => [
        strip(name)
          .slice('fonts/'.length)
          .replace(/\.[^.]*$/, ''),
        name,
      ]),
  )
  if (!files.size) return
  const fonts = new Map<string, PinnedFont>()
  for (const name of names.filter((candidate) => candidate.endsWith('.hesk'))) {
    try {
      const content = JSON.parse(new TextDecoder().decode((await archive.read(name)) ?? undefined)) as HeskFile
      for (const font of pinnedFontsOf(content)) if (!fonts.has(font.binaryHash)) fonts.set(font.binaryHash, font)
    } catch (error) {
      console.warn('[standaloneHeskFontReader] could not read pinned fonts from', name, error)
    }
  }
  for (const { binaryHash, family, weight, style } of fonts.values()) {
    const name = files.get(binaryHash)
    if (!name) continue
    try {
      const bytes = (await archive.read(name))!
      await registerEmbeddedFontFace(family, weight, style, bytes)
      lendFace({ family, weight, style, bytes })
    } catch (error) {
      console.warn('[standaloneHeskFontReader] embedded font unusable, falling back:', family, error)
    }
  }
}

/** A project that came as a package keeps its fonts in its folder: a program that was started since has forgotten them. */
export async function registerProjectFonts(project: StorageBackend): Promise<void> {
  const fonts = (await project.listDirectory?.('fonts').catch(() => [])) ?? []
  if (!fonts.length) return
  const list = async (folder: string) =>
    (await project.listDirectory!(folder)).map(({ name, type }) => ({ name, isDirectory: type === 'directory' }))
  const files = await listHeskFilesRecursive(list, 'files')
  const names = [...fonts.map(({ name }) => `fonts/${name}`), ...files.map((name) => `files/${name}`)]
  await registerEmbeddedFonts({ names, read: (name) => project.readFile(name) }, names, (name) => name)
}
