import type { MediaSource } from '../../fills/fill.ts'
import type { Swatch } from '../../fills/swatchRef.ts'
import type { Layer } from '../../layers/layer.ts'
import type { AssetUrls } from '../../services/projectFolder/assets/assetUrls.ts'
import { assetHashOf } from '../../services/projectFolder/assets/mediaSwatches.ts'
import { collectAssetPaints, mapMediaSpots, type MediaSpot } from '../../services/projectFolder/model/mediaSpots.ts'

type Swatches = Readonly<Record<string, Swatch>>
/** What the references of layers are looked up in. */
export interface SwatchTables {
  swatches: Swatches
  /** The swatch that a brand gives a role. */
  swatchOfBrandRole?(role: string, brandId?: string): Swatch | undefined
  brandSwatches?(brandId: string): Swatches | undefined
}

export const collectLayerAssetHashes = (layer: Layer): string[] =>
  collectAssetPaints(layer).flatMap((media) => media.assetHash || [])

function findSwatch(media: MediaSource, tables: SwatchTables): Swatch | undefined {
  const reference = media.assetRef
  if (!reference) return undefined
  if ('brandRole' in reference) return tables.swatchOfBrandRole?.(reference.brandRole, reference.brandId)
  if (!('swatchId' in reference)) return undefined
  const own = reference.source === 'brand' && reference.brandId ? tables.brandSwatches?.(reference.brandId) : undefined
  return (own ?? tables.swatches)[reference.swatchId]
}
function hashOf(media: MediaSource, spot: MediaSpot, tables: SwatchTables): string | null {
  if (media.assetHash || spot.kind === 'mask') return media.assetHash || null
  const swatch = findSwatch(media, tables)
  return swatch?.kind === 'media' ? (assetHashOf(swatch) ?? null) : null
}

/** Copies whose media have sources wherever the project's asset store can give them. */
export async function restoreLayerAssets(
  layers: readonly Layer[],
  assets: Pick<AssetUrls, 'getAssetUrl'>,
  tables: SwatchTables = { swatches: {} },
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
    const hash = hashOf(media, spot, tables)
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
    const hash = hashOf(media, spot, tables)
    const url = hash && urls.get(hash)
    if (!media.assetHash && media.assetRef && 'swatchId' in media.assetRef) tried.push(media.assetRef.swatchId)
    if (!hash) counts.missingHash++
    else if (!url) counts.missingUrl++
    else counts[media.assetHash ? 'resolvedFromHash' : 'resolvedFromSwatchId']++
    return url ? { ...media, src: url } : media
  })
  if (counts.attempted) {
    const figures = Object.entries({ ...counts, swatchTableSize: Object.keys(tables.swatches).length })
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
