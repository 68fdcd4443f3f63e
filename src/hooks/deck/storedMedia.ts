import type { MediaSource } from '../../fills/fill.ts'
import { mapMediaSpots } from '../../model/mediaSpots.ts'
import type { HeskSlide } from '../../model/records.ts'
import { assetPathFromSrc, isHostMediaUrl } from '../../services/projectFolder/assets/assetSources.ts'

/** A file names its media by paths that hold on every computer. */
export function withStoredMedia(slide: HeskSlide, projectPath: string | null): HeskSlide {
  const asStored = (media: MediaSource): MediaSource => {
    const name = isHostMediaUrl(media.src) ? assetPathFromSrc(media.src, projectPath) : null
    return name ? { ...media, src: `../assets/${name}` } : media
  }
  const variants = Object.entries(slide.variants).map(
    ([key, variant]) =>
      [key, { ...variant, layers: variant.layers.map((layer) => mapMediaSpots(layer, asStored)) }] as const,
  )
  return { ...slide, variants: Object.fromEntries(variants) }
}
