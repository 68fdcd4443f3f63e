import { collectSwatchRefs } from '../../fills/resolveValue.ts'
import { slideStills } from '../../previews/slideStills.ts'
import type { StoreSlide } from '../../services/projectFolder/model/records.ts'
import { getVariantLayers } from '../../services/projectFolder/model/variantLayers.ts'
import type { EditorState } from './state.ts'

const usesSwatches = (slide: StoreSlide, key: string) =>
  getVariantLayers(slide, key).some((layer) => collectSwatchRefs(layer).length > 0)

/** After a swatch changed: marks the pictures of every variant that shows one. Null when there is none. */
export function markSwatchThumbnailsDirty(state: EditorState): Pick<EditorState, 'slides'> | null {
  let isMarked = false
  const slides = state.slides.map((slide) => {
    const old = Object.keys(slide.variants).filter((key) => key.split('.')[1] && usesSwatches(slide, key))
    if (!old.length) return slide
    isMarked = true
    const fileId = slide.fileId ?? state.activeFileId ?? ''
    for (const key of old) slideStills.announce({ fileId, slideId: slide.id, formatId: key.split('.')[1]! })
    const variants = old.map((key) => [key, { ...slide.variants[key]!, thumbnailDirty: true }])
    return { ...slide, variants: { ...slide.variants, ...(Object.fromEntries(variants) as StoreSlide['variants']) } }
  })
  return isMarked ? { slides } : null
}
