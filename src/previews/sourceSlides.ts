import type { MediaSource } from '../fills/fill.ts'
import type { Layer } from '../layers/layer.ts'
import { slideRefOf } from '../renderer/engine/slideRenders.ts'
import type { SlideRef } from '../renderer/ports.ts'
import { mapMediaSpots, visitMediaSpots } from '../model/mediaSpots.ts'

export const slideRefKey = ({ fileId, slideId }: SlideRef): string => `${fileId}::${slideId}`
export type SourceSlideImage = { kind: 'live'; url: string; revision: number } | { kind: 'backup'; url: string }
type Loaders = {
  /** Slides that are being drawn: showing one of them again would never end. */
  visited: ReadonlySet<string>
  liveLoader: (ref: SlideRef) => Promise<{ url: string; revision: number } | null>
  backupLoader: (reference: unknown) => Promise<{ url: string } | null>
}

/** The picture of another slide, else what stands in for it. */
export async function resolveSourceSlideImage(ref: SlideRef, loaders: Loaders): Promise<SourceSlideImage | null> {
  const key = slideRefKey(ref)
  if (loaders.visited.has(key)) {
    console.warn('[slideRenderService] cycle detected, breaking at', key)
    return null
  }
  const live = await loaders.liveLoader(ref)
  if (live) return { kind: 'live', ...live }
  const { backupMediaRef } = ref as { backupMediaRef?: unknown }
  const backup = backupMediaRef ? await loaders.backupLoader(backupMediaRef) : null
  return backup && { kind: 'backup', url: backup.url }
}

const places = { video: false, masks: false }
const refOfMedia = (media: MediaSource) => slideRefOf((media as { source?: unknown }).source)

/** Puts finished pictures in the place of other slides. The same list when the layers show none. */
export async function bakeSourceSlideImages(layers: readonly Layer[], loaders: Loaders): Promise<readonly Layer[]> {
  const refs = new Map<string, SlideRef>()
  const keyOf = (ref: SlideRef) => `${slideRefKey(ref)}::${ref.formatId ?? ''}`
  for (const layer of layers) {
    visitMediaSpots(
      layer,
      (media) => {
        const ref = refOfMedia(media)
        if (ref) refs.set(keyOf(ref), ref)
      },
      places,
    )
  }
  if (!refs.size) return layers
  const found = new Map<string, string>()
  for (const [key, ref] of refs) {
    const image = await resolveSourceSlideImage(ref, loaders)
    if (!image) console.warn('[slideRenderBaking] source slide unavailable at export — baking transparent', ref)
    found.set(key, image?.url ?? '')
  }
  const bake = (media: MediaSource): MediaSource => {
    const ref = refOfMedia(media)
    if (!ref) return media
    const { source: _source, assetHash: _hash, assetRef: _ref, ...own } = media as MediaSource & { source?: unknown }
    const { fit } = ref as { fit?: string }
    return { ...own, src: found.get(keyOf(ref))!, ...(fit && { fit }) }
  }
  return layers.map((layer) => mapMediaSpots(layer, bake, places))
}
