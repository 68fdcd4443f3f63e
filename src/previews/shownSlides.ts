import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import { formatIdOfSize } from '../model/canvasFormats.ts'
import type { HeskFile } from '../model/records.ts'
import { loadBackupPicture } from '../renderer/engine/slideRenders.ts'
import type { SlideRef } from '../renderer/ports.ts'
import { renderStill } from './renderStill.ts'
import { findShownSlide } from './findShownSlide.ts'
import type { SlideSource } from './previewPorts.ts'
import { bakeSourceSlideImages, slideRefKey } from './sourceSlides.ts'
import { stampOfSlide } from './stillStamps.ts'
import { findStillVariant } from './stillVariant.ts'

/** Where layers that show other slides come from. */
export interface ShowingSlide extends Pick<SlideSource, 'projectPath' | 'file'> {
  canvasSize: Size
  /** The slides that are being drawn around these layers. */
  within?: ReadonlySet<string>
}

async function readShownSlide(ref: SlideRef): Promise<SlideSource | null> {
  const { locateLibraryFile, readLibraryPresentation } = await import('../services/playlists/libraryFiles.ts')
  const found = locateLibraryFile({ fileId: ref.fileId })
  const file: HeskFile | undefined = found ? await readLibraryPresentation(found.entry) : undefined
  return findShownSlide(ref, { projectPath: found?.projectFolderPath ?? '', file })
}

const pictures = new Map<string, { stamp: string; url: string }>()
/** An output that has just been sent the old address must still find it. */
const RELEASE_AFTER_MS = 60_000

async function pictureOf(ref: SlideRef, showing: ShowingSlide): Promise<string | null> {
  const formatId = ref.formatId ?? formatIdOfSize(showing.canvasSize)
  const source = findShownSlide(ref, showing) ?? (await readShownSlide(ref))
  const found = source && findStillVariant(source.slide, formatId)
  if (!source || !found) return null
  const variant = { ...found.variant, canvasSize: found.variant.canvasSize ?? showing.canvasSize }
  const [key, stamp] = [`${slideRefKey(ref)}::${formatId}`, stampOfSlide(source, variant)]
  if (pictures.get(key)?.stamp !== stamp) {
    const within = new Set([...(showing.within ?? []), slideRefKey(ref)])
    const layers = [...(await withShownSlides(variant.layers, { ...source, canvasSize: variant.canvasSize, within }))]
    // Not in the queue of pictures: the one that shows this slide may hold the turn.
    const url = URL.createObjectURL(await renderStill({ ...variant, layers }, 'display', source))
    const former = pictures.get(key)?.url
    if (former) setTimeout(() => URL.revokeObjectURL(former), RELEASE_AFTER_MS)
    pictures.set(key, { stamp, url })
  }
  return pictures.get(key)!.url
}

/** With pictures, which every window can load, in the place of other slides. The same list when the layers show none. */
export const withShownSlides = (layers: readonly Layer[], showing: ShowingSlide): Promise<readonly Layer[]> =>
  bakeSourceSlideImages(layers, {
    visited: showing.within ?? new Set(),
    async liveLoader(ref) {
      const url = await pictureOf(ref, showing).catch((error: unknown) => {
        console.warn(`[previews] The slide ${ref.slideId} can't be shown on another:`, error)
      })
      return url ? { url, revision: 0 } : null
    },
    async backupLoader(reference) {
      const url = await loadBackupPicture(reference, showing.projectPath)
      return url ? { url } : null
    },
  })
