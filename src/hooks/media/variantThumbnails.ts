import { getVariantKey, type VariantKey } from '../../services/projectFolder/model/variantKeys.ts'
import { findVariantKey } from '../../services/projectFolder/model/variantPlaces.ts'
import type { PreviewManager } from '../../services/projectFolder/previews/PreviewManager.ts'
import { folderState } from '../projectFolder/folderState.ts'
import { renderThumbnail } from '../slidePictures.ts'
import { useEditorStore } from '../useEditorStore.ts'

export interface RegenerationResult {
  slideId: string
  variantKey: string
  success: boolean
  reason?: string
}
interface Options {
  previewManager?: Pick<PreviewManager, 'savePreviewFromDataUrl'> | null
}

const { getState } = useEditorStore
const slideNow = (slideId: string) => getState().slides.find(({ id }) => id === slideId)

/** Answers why not, or null. */
async function regenerate(slideId: string, wanted: VariantKey, { previewManager }: Options): Promise<string | null> {
  const slide = slideNow(slideId)
  if (!slide) return 'slide not in state'
  const key = findVariantKey(slide, wanted)
  const variant = key && slide.variants[key]
  if (!variant || !variant.layers.length) return 'no layers in variant'
  const picture = await renderThumbnail(slide, variant)
  if (!picture) return 'generator returned empty data url'
  // The picture would pass for a current one.
  if (slideNow(slideId)?.variants[key]?.layers !== variant.layers) return 'slide changed meanwhile'
  getState().setVariantThumbnail(slideId, key, picture)
  await (previewManager ?? folderState.getState().previewManager)
    ?.savePreviewFromDataUrl(slideId, key, 'thumb', picture)
    .catch((error: unknown) => console.warn('[slideVariantRegen] savePreviewFromDataUrl failed (non-fatal)', error))
  return null
}

/** Draws a variant's small picture now; without a key, that of the open language and format. Never fails. */
export async function regenerateVariantThumbnail(
  slideId: string,
  key?: VariantKey,
  options: Options = {},
): Promise<RegenerationResult> {
  const { activeLanguageCode, activeFormatId } = getState()
  const variantKey = key ?? getVariantKey(activeLanguageCode || 'en', activeFormatId || 'widescreen', 'main')
  const reason = await regenerate(slideId, variantKey, options).catch((err: unknown) => {
    console.warn('[slideVariantRegen] generate failed', { slideId, key: variantKey, err })
    return String(err)
  })
  return { slideId, variantKey, success: reason === null, ...(reason && { reason }) }
}

export async function regenerateVariantThumbnailsForSlides(
  slideIds: readonly string[],
  key?: VariantKey,
  options: Options = {},
): Promise<RegenerationResult[]> {
  const results: RegenerationResult[] = []
  for (const slideId of slideIds) results.push(await regenerateVariantThumbnail(slideId, key, options))
  return results
}
