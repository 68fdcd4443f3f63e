import type { Layer } from '../../layers/layer.ts'
import { loadSlideGroups } from '../../services/projectFolder/library/slideGroups.ts'
import { groupOfSection } from '../../services/songs/sectionGroups.ts'
import type { SlideImportResult } from '../decks/slideImport.ts'
import { resolvePsdFont } from '../psd/psdFonts.ts'

type ReadSlide = SlideImportResult['slides'][number]
const isPostScriptName = (name: string) => !name.includes(' ') && /-|[a-z][A-Z]/.test(name)

async function withFontFamily(layer: Layer): Promise<Layer> {
  const { text } = layer
  if (!text || !isPostScriptName(text.fontFamily)) return layer
  const { family, weight, style } = await resolvePsdFont(text.fontFamily)
  const face = {
    fontFamily: family,
    fontWeight: weight === 400 ? text.fontWeight : weight,
    fontStyle: style === 'normal' ? text.fontStyle : style,
  }
  return { ...layer, text: { ...text, ...face, sourceFont: { ...face, name: text.fontFamily } } }
}

/** The name under which a text's font came, for as long as it has that font. */
export function sourceFontName({ text }: Layer): string | undefined {
  const { name, ...face } = (text?.['sourceFont'] ?? {}) as Record<string, string | undefined>
  return Object.entries(face).every(([field, value]) => text![field] === value) ? name : undefined
}

/** With the workspace's groups, and with font families where the file names single faces. */
export async function asEditorSlides<Slide extends ReadSlide>(slides: readonly Slide[]) {
  const { groups } = await loadSlideGroups()
  return Promise.all(
    slides.map(async (slide) => ({
      ...slide,
      layers: await Promise.all(slide.layers.map(withFontFamily)),
      groupId: slide.sectionGroup && groupOfSection(groups, slide.sectionGroup)?.id,
    })),
  )
}
