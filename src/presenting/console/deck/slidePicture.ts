import type { LiveSlide } from '../../../hooks/editorStore/consoleRecords.ts'
import { resolveLayersToLiteralRefs } from '../../../layers/resolvedState.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import type { HeskSlide } from '../../../model/records.ts'
import { renderControlStatePreviewBlob } from '../../../previews/ensureSlidePreviews.ts'
import { variantBackgroundEnabled } from '../../../previews/stillStamps.ts'
import { toDataUrl } from '../../../services/projectFolder/storage/dataUrl.ts'
import { valuesOfProject } from '../../../hooks/deck/deckMedia.ts'

/** A small picture of a slide, at an address that output windows can load too. */
export async function slidePictureUrl(
  slide: HeskSlide,
  { formatId, projectPath }: Pick<LiveSlide, 'formatId' | 'projectPath'>,
): Promise<string> {
  const variant = pickVariantEntry(slide, formatId)![1]
  const { backgroundColor, canvasSize } = variant
  const blob = await renderControlStatePreviewBlob({
    ...canvasSize,
    layers: resolveLayersToLiteralRefs(variant.layers, valuesOfProject(projectPath)),
    backgroundEnabled: variantBackgroundEnabled(variant, undefined),
    ...(backgroundColor && { backgroundColor }),
  })
  return toDataUrl(new Uint8Array(await blob.arrayBuffer()), blob.type)
}
