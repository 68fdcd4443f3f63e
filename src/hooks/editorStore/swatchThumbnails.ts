import { followedValues, type ResolverContext } from '../../fills/resolveValue.ts'
import { slideStills } from '../../previews/slideStills.ts'
import type { StoreSlide } from '../../model/records.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import { buildResolverContext } from './resolverContext.ts'
import type { EditorState } from './state.ts'

/**
 * After a swatch changed: marks the pictures of the variants that show one. With the values of before, only of those that
 * look different now. Null when there is none.
 */
export function markSwatchThumbnailsDirty(
  state: EditorState,
  before?: ResolverContext,
): Pick<EditorState, 'slides'> | null {
  const context = buildResolverContext(state)
  const looksOld = (slide: StoreSlide, key: string) => {
    const layers = getVariantLayers(slide, key)
    const values = followedValues(layers, context)
    return values !== (before ? followedValues(layers, before) : '')
  }
  let isMarked = false
  const slides = state.slides.map((slide) => {
    const old = Object.keys(slide.variants).filter((key) => key.split('.')[1] && looksOld(slide, key))
    if (!old.length) return slide
    isMarked = true
    const fileId = slide.fileId ?? state.activeFileId ?? ''
    for (const key of old) slideStills.announce({ fileId, slideId: slide.id, formatId: key.split('.')[1]! })
    const variants = old.map((key) => [key, { ...slide.variants[key]!, thumbnailDirty: true }])
    return { ...slide, variants: { ...slide.variants, ...(Object.fromEntries(variants) as StoreSlide['variants']) } }
  })
  return isMarked ? { slides } : null
}
