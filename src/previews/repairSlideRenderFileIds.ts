import type { Layer } from '../layers/layer.ts'
import { slideRefOf } from '../renderer/engine/slideRenders.ts'
import { mapMediaSpots } from '../model/mediaSpots.ts'
import type { StoreSlide } from '../model/records.ts'
import { mapSlideLayers } from '../model/variantLayers.ts'

/** Pictures of slides whose file is gone are pointed at the file that holds the slide now. */
export function repairSlideRenderFileIds(
  slides: readonly StoreSlide[],
  fileIds: ReadonlySet<string>,
): { repaired: StoreSlide[]; count: number } {
  const fileOfSlide = new Map(slides.map(({ id, fileId }) => [id, fileId]))
  let count = 0
  const repair = (layer: Layer) =>
    mapMediaSpots(layer, (media) => {
      const shown = slideRefOf(media.source)
      const fileId = shown && !fileIds.has(shown.fileId) ? fileOfSlide.get(shown.slideId) : undefined
      if (!shown || !fileId || fileId === shown.fileId) return media
      count++
      const { ref } = media.source as { ref: { literal?: unknown } }
      const moved = { ...shown, fileId }
      return { ...media, source: { kind: 'slide-render', ref: ref.literal ? { ...ref, literal: moved } : moved } }
    })
  const repaired = slides.flatMap((slide) => {
    const before = count
    const next = mapSlideLayers(slide, repair)
    return count > before ? [next] : []
  })
  return { repaired, count }
}
