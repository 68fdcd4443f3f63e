import type { MediaSource } from '../../fills/fill.ts'
import { findSwatch, type ResolverContext } from '../../fills/resolveValue.ts'
import type { Layer } from '../../layers/layer.ts'
import type { AssetUrls } from '../../services/projectFolder/assets/assetUrls.ts'
import { assetHashOf } from '../../services/projectFolder/assets/mediaSwatches.ts'
import { collectAssetPaints, mapMediaSpots, type MediaSpot } from '../../model/mediaSpots.ts'

export const collectLayerAssetHashes = (layer: Layer): string[] =>
  collectAssetPaints(layer).flatMap((media) => media.assetHash || [])

function hashOf(media: MediaSource, spot: MediaSpot, context: ResolverContext): string | null {
  const { assetHash, assetRef } = media
  if (assetHash || spot.kind === 'mask') return assetHash || null
  const swatch = assetRef && !('library' in assetRef || 'binding' in assetRef) ? findSwatch(assetRef, context) : null
  return swatch?.kind === 'media' ? (assetHashOf(swatch) ?? null) : null
}

/**
 * Media that follow a swatch, with that swatch's medium as their own: where no swatches are, the one beside the link would
 * be shown.
 */
export const followMediaSwatches = (layer: Layer, context: ResolverContext): Layer =>
  mapMediaSpots(layer, (media, spot) => {
    const { assetHash: _known, ...linked } = media
    const assetHash = media.assetRef ? hashOf(linked, spot, context) : null
    return assetHash && assetHash !== media.assetHash ? { ...media, assetHash, src: '' } : media
  })

/** Copies whose media have sources wherever the project's asset store can give them. */
export async function restoreLayerAssets(
  layers: readonly Layer[],
  assets: Pick<AssetUrls, 'getAssetUrl'>,
  context: ResolverContext = {},
): Promise<Layer[]> {
  const copies = structuredClone(layers) as Layer[]
  const hashes = new Set<string>()
  const counts = { attempted: 0, resolvedFromHash: 0, resolvedFromSwatchId: 0, missingHash: 0, missingUrl: 0 }
  const tried: string[] = []
  const visit = (change: (media: MediaSource, spot: MediaSpot) => MediaSource) =>
    copies.map((layer) =>
      mapMediaSpots(layer, (media, spot) => (media.src || !hasKey(media) ? media : change(media, spot))),
    )
  visit((media, spot) => {
    const hash = hashOf(media, spot, context)
    if (hash) hashes.add(hash)
    return media
  })
  const find = async (hash: string) => {
    const url = await assets.getAssetUrl(hash).catch((error: unknown) => {
      console.warn(`[EditorProjectSync] Failed to warm cache for hash=${hash}:`, error)
      return null
    })
    return [hash, url] as const
  }
  const urls = new Map(await Promise.all(Array.from(hashes, find)))

  const restored = visit((media, spot) => {
    counts.attempted++
    const hash = hashOf(media, spot, context)
    const url = hash && urls.get(hash)
    if (!media.assetHash && media.assetRef && 'swatchId' in media.assetRef) tried.push(media.assetRef.swatchId)
    if (!hash) counts.missingHash++
    else if (!url) counts.missingUrl++
    else counts[media.assetHash ? 'resolvedFromHash' : 'resolvedFromSwatchId']++
    return url ? { ...media, src: url } : media
  })
  if (counts.attempted) {
    const figures = Object.entries({ ...counts, swatchTableSize: Object.keys(context.projectSwatches ?? {}).length })
    console.log(`[restoreLayerAssets] ${figures.map(([name, count]) => `${name}=${count}`).join(' ')}`, tried)
  }
  return restored
}
const hasKey = (media: MediaSource) => Boolean(media.assetHash || media.assetRef)

/** Clears, in place, the sources that belonged to an asset store that is gone and can be made again. */
export function stripStaleAssetSources(layers: readonly Layer[]): void {
  for (const media of layers.flatMap((layer) => collectAssetPaints(layer))) {
    const isRecoverable = media.assetHash || (media.assetRef && 'swatchId' in media.assetRef)
    if (media.src && !media.src.startsWith('../assets/') && isRecoverable) media.src = ''
  }
}

/** Media that got no new source keep the one in `before`: without it the next save would lose them for good. */
export const withKnownSources = (layers: readonly Layer[], before: readonly Layer[]): Layer[] =>
  layers.map((layer, index) => {
    const known = collectAssetPaints(before[index]!).map((media) => media.src)
    let spot = 0
    return mapMediaSpots(layer, (media) => {
      const src = known[spot++]
      return media.src || !src ? media : { ...media, src }
    })
  })
