import type { Layer } from '../../layers/layer.ts'
import type { HeskFile } from '../../model/records.ts'
import { ALWAYS_INCLUDED_CHARACTERS, subsetFontForText } from './fontSubset.ts'
import { fontFaceKey, type FontFaceSpec } from './fontFaceKey.ts'

export interface ProjectionFont extends FontFaceSpec {
  /** Of the whole font file's content. */
  binaryHash: string
}
export interface EmbeddedFont {
  binaryHash: string
  ext: 'otf'
  bytes: Uint8Array
}
export type ResolveProjectionFont = (font: ProjectionFont) => Promise<Uint8Array | null>

const latinLetters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz'

/** All words of a value: which language is shown, and in which case, is settled only where the file is opened. */
function charactersOf(value: unknown): string {
  if (typeof value === 'string') return value + value.toUpperCase() + value.toLowerCase()
  if (!value || typeof value !== 'object') return ''
  const isFilledFromOutside = 'variable' in value || 'binding' in value
  return (isFilledFromOutside ? latinLetters : '') + Object.values(value).map(charactersOf).join('')
}

function facesOf({ text }: Layer): FontFaceSpec[] {
  if (!text) return []
  const own = { family: text.fontFamily, weight: text.fontWeight, style: text.fontStyle }
  const parts = (text.structuredText?.lines ?? []).flatMap((line) => [
    line,
    ...line.words.flatMap((word) => [word, ...(word.characters ?? [])]),
  ])
  const styled = parts.flatMap(({ style }) =>
    style
      ? {
          family: style.fontFamily || own.family,
          weight: style.fontWeight ?? own.weight,
          style: style.fontStyle ?? own.style,
        }
      : [],
  )
  return [own, ...styled].filter((face) => face.family)
}

/** The characters that a file sets in each face, by its key. */
function collectFaceCharacters(layers: readonly Layer[]): Map<string, Set<string>> {
  const census = new Map<string, Set<string>>()
  for (const layer of layers) {
    if (layer.type !== 'text' || !layer.text) continue
    const { content, structuredText, listStyle, dataBinding, songLines } = layer.text
    const bound = dataBinding ? latinLetters : ''
    const characters = charactersOf([content, structuredText?.content, listStyle, songLines]) + bound + '•'
    for (const key of new Set(facesOf(layer).map(fontFaceKey))) {
      const known = census.get(key) ?? new Set<string>()
      census.set(key, known)
      for (const character of characters) known.add(character)
    }
  }
  return census
}

/** The fonts that a file's text needs elsewhere, each cut down to its characters. */
export async function collectSubsetFontsForFile(
  file: Pick<HeskFile, 'slides'>,
  resolveFont: ResolveProjectionFont,
): Promise<EmbeddedFont[]> {
  const variants = file.slides.flatMap((slide) => Object.values(slide.variants))
  const entries = variants.flatMap((variant) => (variant.projection?.fonts as ProjectionFont[] | undefined) ?? [])
  if (!entries.length) return []
  const census = collectFaceCharacters(variants.flatMap((variant) => variant.layers))
  // Two faces can share one file, which then must hold the characters of both.
  const byFile = new Map<string, ProjectionFont[]>()
  for (const entry of entries) byFile.set(entry.binaryHash, [...(byFile.get(entry.binaryHash) ?? []), entry])
  const fonts: EmbeddedFont[] = []
  for (const [binaryHash, faces] of byFile) {
    const characters = new Set(faces.flatMap((face) => Array.from(census.get(fontFaceKey(face)) ?? [])))
    const full = await resolveFont(faces[0]!).catch((error: unknown) => {
      console.warn('[shareStandaloneHesk] font resolution failed, omitting:', faces[0]!.family, error)
      return null
    })
    if (!full?.length) continue
    const text = Array.from(characters).join('') + ALWAYS_INCLUDED_CHARACTERS
    const bytes = await subsetFontForText(full, { fontCacheKey: binaryHash, text })
    if (bytes) fonts.push({ binaryHash, ext: 'otf', bytes })
  }
  return fonts
}
