import type { Layer } from '../../layers/layer.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import type { StoreSlide, StoreVariant } from '../../model/records.ts'
import type { StructuredText, TextStyle } from '../../text/textValue.ts'
import { isBundledFontFamily } from './bundledFontFiles.ts'
import { normalizeFamily } from './fontFaceKey.ts'
import { hasFontBinary } from './fontRegistry.ts'
import { isBuiltInFontFamily } from './systemFonts.ts'

interface Styled {
  style?: TextStyle
}
function* styledParts(structured: StructuredText | undefined): Generator<Styled> {
  for (const line of structured?.lines ?? []) {
    yield line
    for (const word of line.words) {
      yield word
      yield* word.characters ?? []
    }
  }
}
function familiesOf({ type, text }: Layer): string[] {
  if (type !== 'text' || !text) return []
  const styled = Array.from(styledParts(text.structuredText), ({ style }) => style?.fontFamily)
  return [text.fontFamily, ...styled].flatMap((family) => family?.trim() || [])
}

/** The families that visible texts are set in, by name. */
export function collectTextLayerFontFamilies(layers: readonly Layer[]): string[] {
  // Lists of fonts and style fragments are no names of a family.
  const names = layers
    .filter((layer) => layer.visible !== false)
    .flatMap(familiesOf)
    .filter((family) => !/[:;]/.test(family))
  return Array.from(new Set(names)).sort((a, b) => a.localeCompare(b))
}

export interface FontAvailability {
  available: string[]
  /** Web fonts that can be fetched. */
  fetchable: string[]
  missing: string[]
}
export function splitFontFamiliesByAvailability(
  families: readonly string[],
  { installedFamilies, catalogFamilies }: { installedFamilies: readonly string[]; catalogFamilies: readonly string[] },
): FontAvailability {
  const [installed, catalog] = [installedFamilies, catalogFamilies].map((names) => new Set(names.map(normalizeFamily)))
  const split: FontAvailability = { available: [], fetchable: [], missing: [] }
  for (const family of families) {
    const isHere =
      installed!.has(normalizeFamily(family)) ||
      isBuiltInFontFamily(family) ||
      isBundledFontFamily(family) ||
      hasFontBinary(family)
    if (isHere) split.available.push(family)
    else if (catalog!.has(normalizeFamily(family))) split.fetchable.push(family)
    // Without a list of installed fonts nothing can be called missing.
    else (installed!.size ? split.missing : split.available).push(family)
  }
  return split
}

export const countLayersUsingFontFamily = (layers: readonly Layer[], family: string): number =>
  layers.filter((layer) => familiesOf(layer).includes(family)).length

/** The same object when nothing in it changed, so that only changed layers are saved and drawn again. */
function mapChanged<T>(items: readonly T[], map: (item: T) => T): readonly T[] {
  const mapped = items.map(map)
  return mapped.some((item, index) => item !== items[index]) ? mapped : items
}

export function replaceFontFamilyInLayers(layers: readonly Layer[], from: string, to: string): Layer[] {
  const matches = (family: string | undefined) => family?.trim() === from
  const restyle = <T extends Styled>(part: T): T =>
    matches(part.style?.fontFamily) ? { ...part, style: { ...part.style, fontFamily: to } } : part
  const replaceInText = (structured: StructuredText): StructuredText => {
    const lines = mapChanged(structured.lines, (line) => {
      const words = mapChanged(line.words, (word) => {
        const characters = word.characters && mapChanged(word.characters, restyle)
        const own = restyle(word)
        return characters === word.characters ? own : { ...own, characters: characters as typeof word.characters }
      })
      const own = restyle(line)
      return words === line.words ? own : { ...own, words: words as typeof line.words }
    })
    return lines === structured.lines ? structured : { ...structured, lines: lines as typeof structured.lines }
  }
  return layers.map((layer) => {
    const { type, text } = layer
    if (type !== 'text' || !text) return layer
    const structuredText = text.structuredText && replaceInText(text.structuredText)
    const isOwn = matches(text.fontFamily)
    if (!isOwn && structuredText === text.structuredText) return layer
    return { ...layer, text: { ...text, ...(isOwn && { fontFamily: to }), ...(structuredText && { structuredText }) } }
  })
}

export interface SlideFontReplacement {
  slides: Record<string, { id: string; variants: Record<string, StoreVariant> }>
  layersUpdated: number
}
export function replaceFontFamilyInSlides(
  slides: readonly StoreSlide[],
  from: string,
  to: string,
): SlideFontReplacement {
  const result: SlideFontReplacement = { slides: {}, layersUpdated: 0 }
  for (const slide of slides) {
    let changed = 0
    const variants = Object.entries(slide.variants).map(([key, variant]) => {
      const before = getVariantLayers(slide, key as Parameters<typeof getVariantLayers>[1])
      const layers = replaceFontFamilyInLayers(before, from, to)
      const count = layers.filter((layer, index) => layer !== before[index]).length
      changed += count
      return [key, count ? { ...variant, layers } : variant] as const
    })
    if (changed) result.slides[slide.id] = { id: slide.id, variants: Object.fromEntries(variants) }
    result.layersUpdated += changed
  }
  return result
}

/** The content whose missing fonts can be replaced now. */
export interface FontReplacementScope {
  key: string
  census(): string[]
  applyReplace(from: string, to: string): void
}
let scope: FontReplacementScope | null = null
export const getFontReplacementScope = (): FontReplacementScope | null => scope
/** Answers what ends it, unless another scope has come since. */
export function registerFontReplacementScope(next: FontReplacementScope): () => void {
  scope = next
  return () => {
    if (scope === next) scope = null
  }
}
