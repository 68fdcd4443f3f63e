import type { StoreSlide } from '../../model/records.ts'
import { findVariantKey } from '../../model/variantPlaces.ts'
import { getVariantKey, type VariantKey } from '../../model/variantKeys.ts'
import { isThumbnailCurrent } from '../editorStore/documentSlice.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { readFreshTile, renderThumbnail } from '../slidePictures.ts'

/** The small picture of a variant, from disk where it is still right. */
export async function pictureOf(slide: StoreSlide, key: VariantKey): Promise<string | null> {
  const variant = slide.variants[key]!
  const stored = await readFreshTile(slide, variant).catch((error: unknown) => {
    console.warn(`[useProjectFolderV2] Disk preview read failed for slide ${slide.id}:`, error)
    return null
  })
  if (stored) return stored
  try {
    return await renderThumbnail(slide, variant)
  } catch (error) {
    console.warn(`[useProjectFolderV2] Thumbnail failed for slide ${slide.id}:`, error)
    return null
  }
}

/** Gives every slide of the store a picture in the active language and format, from disk where one is still right. */
export async function generateAllThumbnails(): Promise<void> {
  const { getState } = useEditorStore
  const { activeLanguageCode, activeFormatId, slides } = getState()
  const wanted = getVariantKey(activeLanguageCode || 'en', activeFormatId || 'widescreen', 'main')
  for (const { id } of slides) {
    const slide = getState().slides.find((one) => one.id === id)
    const key = slide && findVariantKey(slide, wanted)
    const variant = key && slide.variants[key]
    if (!variant || !variant.layers.length || !variant.canvasSize || isThumbnailCurrent(variant)) continue
    const picture = await pictureOf(slide, key)
    const now = getState().slides.find((one) => one.id === id)?.variants[key]
    // Edited meanwhile: the picture would pass for a current one.
    if (picture && now?.layers === variant.layers) getState().setVariantThumbnail(id, key, picture)
    await new Promise((resolve) => setTimeout(resolve))
  }
}
