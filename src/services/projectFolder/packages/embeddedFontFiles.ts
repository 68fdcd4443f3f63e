import { registerEmbeddedFontFace } from '../../fonts/fontReadiness.ts'
import type { HeskFile } from '../model/records.ts'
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
      await registerEmbeddedFontFace(family, weight, style, (await archive.read(name))!)
    } catch (error) {
      console.warn('[standaloneHeskFontReader] embedded font unusable, falling back:', family, error)
    }
  }
}
