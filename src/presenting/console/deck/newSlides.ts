import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { createBackgroundLayer } from '../../../services/projectFolder/assets/mediaLayers.ts'
import type { PlaceableMedia } from '../../../services/projectFolder/assets/placeableMedia.ts'
import { DEFAULT_CANVAS_SIZE, getCanvasFormat } from '../../../model/canvasFormats.ts'
import { generateUuid } from '../../../model/ids.ts'
import type { HeskSlide } from '../../../model/records.ts'
import { getVariantKey } from '../../../model/variantKeys.ts'
import { ovcInsertSlides } from './deckEdits.ts'

const { getState } = useEditorStore

/** Filled by a picture or clip, in the language and format in which the loaded presentation is shown. */
export function mediaSlide(media: PlaceableMedia): HeskSlide {
  const { ovcActivePresentationFile: deck, ovcActiveFormatId: primaryFormatId } = getState()
  const primaryLanguage = deck?.slides[0]?.primaryLanguage ?? 'en'
  const { width, height } =
    getCanvasFormat(primaryFormatId, deck?.availableFormats) ?? deck?.defaultSize ?? DEFAULT_CANVAS_SIZE
  const canvasSize = { width, height }
  const variant = { canvasSize, layers: [createBackgroundLayer({ ...media, canvasSize })] }
  const variants = { [getVariantKey(primaryLanguage, primaryFormatId, 'main')]: variant }
  const name = media.name?.replace(/\.[a-z0-9]{2,5}$/i, '') || 'Media'
  return { id: generateUuid(), name, order: 0, primaryLanguage, primaryFormatId, variants }
}

/** At a position of the order of play. */
export const insertAt = (position: number, slides: HeskSlide[]): Promise<string[]> =>
  ovcInsertSlides(slides, getState().ovcCurrentPresentationSlides[position]?.id ?? null, position)
