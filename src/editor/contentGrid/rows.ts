import { withWords, fitTextAfterFill, isLiveBound } from '../../content/pour/pourItem.ts'
import { roleOfLayer } from '../../content/pour/roles.ts'
import { describeRoleFields } from '../../content/quickCreate/fields.ts'
import { songLayerOf, songLinesOfLayer } from '../../content/songs/songSlides.ts'
import { mergeInOneStep } from '../../hooks/themes/applyTheme.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { textEngine } from '../../services/content/textEngine.ts'
import type { StoreSlide } from '../../model/records.ts'
import { getPrimaryKey } from '../../model/variantKeys.ts'
import { findVariantKey } from '../../model/variantPlaces.ts'
import { resolveTextContent } from '../../text/resolveText.ts'
import { retypeStructuredText } from '../../text/retypedText.ts'
import { setTextValueLanguage } from '../../text/textLanguages.ts'
import { isEditable } from '../canvas/typing/writeText.ts'

/** One text of a slide. */
export interface GridCell {
  layerId: string
  role: string
  label: string
  text: string
}

const { getState: get, setState: set } = useEditorStore
const primaryKeyOf = (slide: StoreSlide) =>
  findVariantKey(slide, getPrimaryKey(slide)) ?? Object.keys(slide.variants)[0]!
const isWritable = (layer: Layer) => !!layer.text && isEditable(layer.text.content) && !isLiveBound(layer)
const wordsOf = ({ text }: Layer, { primaryLanguage }: StoreSlide) =>
  resolveTextContent(text!.content, { primaryLanguage })

/** From the top of the slide downwards. */
export function cellsOfSlide(slide: StoreSlide): GridCell[] {
  const layers = slide.variants[primaryKeyOf(slide)]?.layers ?? []
  const fields = describeRoleFields(slide.designRole ?? '')
  return layers
    .filter(isWritable)
    .toSorted((a, b) => a.y - b.y)
    .map((layer) => {
      const role = roleOfLayer(layer)
      const label = fields.find(({ slot }) => slot === role)?.label ?? 'Text'
      return { layerId: layer.id, role, label, text: wordsOf(layer, slide) }
    })
}

/** A song's lines keep their ids and chords, and styled words their styles. */
function withText(layer: Layer, words: string, primaryLanguage: string): Layer {
  const { content: old, structuredText, sectionId, sectionName } = layer.text!
  const content =
    typeof old === 'string' ? words : setTextValueLanguage(old, primaryLanguage, words, { primaryLanguage })!
  const retyped = { ...layer, text: { ...layer.text!, content } }
  const song = songLayerOf([layer]) && { songLines: songLinesOfLayer(retyped), sectionId, sectionName }
  const styles = structuredText && { structuredText: retypeStructuredText(structuredText, words) }
  const fit = (one: Layer) => textEngine.fit(one, primaryLanguage)
  return fitTextAfterFill(withWords(layer, { content, ...song, ...styles }), { ...textEngine, fit })
}

/** In every format of the slide's own language. */
function writeCell(slide: StoreSlide, cell: GridCell, text: string): StoreSlide {
  const entries = Object.entries(slide.variants).map(([key, variant]) => {
    const { layers, languageCode, snapshotId } = variant
    const isTwin = (layer: Layer) =>
      isWritable(layer) && roleOfLayer(layer) === cell.role && wordsOf(layer, slide) === cell.text
    const box = layers.find(({ id }) => id === cell.layerId) ?? layers.find(isTwin)
    // A snapshot that says something else is meant to.
    if (!box || languageCode !== slide.primaryLanguage || (snapshotId !== 'main' && !isTwin(box)))
      return [key, variant] as const
    return [
      key,
      {
        ...variant,
        layers: layers.with(layers.indexOf(box), withText(box, text, slide.primaryLanguage)),
        thumbnailDirty: true,
      },
    ] as const
  })
  const variants = Object.fromEntries(entries)
  return { ...slide, variants, layers: variants[primaryKeyOf(slide)]!.layers, updatedAt: Date.now() }
}

/** All formats or none, as one step for undo. Answers why it could not be done. */
export function commitCell(fileId: string, slideId: string, cell: GridCell, text: string): string | null {
  if (get().activeFileId !== fileId) return 'The open presentation changed — reopen the Content Grid to commit.'
  const slide = get().slides.find(({ id }) => id === slideId)
  if (!slide) return 'This row’s slide no longer exists.'
  const key = primaryKeyOf(slide)
  try {
    // The next layout would bring the old words back.
    if (slide.variants[key]!.projection?.origin === 'projected')
      return get().commitContentSourceText(slideId, key, cell.role || 'body', text) === 'blocked'
        ? 'Commit failed'
        : null
    const merge = (slides: readonly StoreSlide[]) =>
      slides.flatMap((one) => (one.id === slideId ? writeCell(one, cell, text) : []))
    mergeInOneStep(set, get, 'Edit words', merge, fileId)
    return null
  } catch (error) {
    return (error instanceof Error && error.message) || 'Commit failed'
  }
}
