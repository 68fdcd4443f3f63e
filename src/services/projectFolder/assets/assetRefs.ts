import type { MediaSource } from '../../../fills/fill.ts'
import type { Layer } from '../../../layers/layer.ts'
import { collectAssetPaints, mapMediaSpots, visitMediaSpots, type MediaSpot } from '../../../model/mediaSpots.ts'
import type { StoreSlide } from '../../../model/records.ts'
import { getVariantLayers, variantLayersPatch } from '../../../model/variantLayers.ts'
import type { SwatchesFile } from '../project/swatchesFile.ts'
import { storedAssetSource, type AssetManifest } from './assetRecords.ts'
import type { AssetResolver } from './assetResolver.ts'
import { getAssetServiceForProjectPath } from './assetServices.ts'
import { assetPathFromSrc, decodeName, needsRebuild } from './assetSources.ts'
import { swatchIdOf } from './externalMedia.ts'
import { resolveLibraryRefsInLayers } from './libraryAssets.ts'
import { assetHashOf } from './mediaSwatches.ts'

export { collectAssetPaints }

/** What these functions need of the project file service. */
export interface AssetRefSource {
  readonly projectPath: string | null
  readonly assetResolver: AssetResolver | null
  readSettings(fileName: string): Promise<unknown>
}
type PathMap = ReadonlyMap<string, string>
export interface AssetMaps {
  /** From a media swatch's id, and from a medium's key, to "../assets/…". */
  swatchPaths: PathMap
  assetPaths: PathMap
  /** From a stored file's name to the medium's key. */
  storedNames: PathMap
  /** Every swatch there is, to tell one that is gone from one whose medium is. */
  swatchIds: ReadonlySet<string>
}
export interface AssetRefCounts {
  attempted: number
  resolvedFromHash: number
  resolvedFromSwatchId: number
  resolvedFromLibrary: number
  backfilledHash: number
  missingSwatch: number
  missingAsset: number
  swatchMapSize: number
}
const noCounts = (swatchMapSize = 0): AssetRefCounts => ({
  attempted: 0,
  resolvedFromHash: 0,
  resolvedFromSwatchId: 0,
  resolvedFromLibrary: 0,
  backfilledHash: 0,
  missingSwatch: 0,
  missingAsset: 0,
  swatchMapSize,
})

async function loadAssetMaps(service: Pick<AssetRefSource, 'readSettings'>): Promise<AssetMaps> {
  const [assetsFile, swatchesFile] = await Promise.all([
    service.readSettings('assets.json') as Promise<AssetManifest | null>,
    service.readSettings('swatches.json') as Promise<SwatchesFile | null>,
  ])
  const entries = Object.entries(assetsFile?.assets ?? {}).filter(([, entry]) => entry.storedName || entry.originalName)
  const assetPaths = new Map(entries.map(([hash, entry]) => [hash, storedAssetSource(entry)]))
  const swatches = Object.entries(swatchesFile?.swatches ?? {})
  const swatchPaths = swatches.flatMap(([id, swatch]) => {
    const path = swatch.kind === 'media' ? assetPaths.get(assetHashOf(swatch) ?? '') : undefined
    return path ? [[id, path] as const] : []
  })
  return {
    swatchPaths: new Map(swatchPaths),
    assetPaths,
    storedNames: new Map(entries.map(([hash, entry]) => [entry.storedName || entry.originalName, hash])),
    swatchIds: new Set(swatches.map(([id]) => id)),
  }
}
export const loadMediaSwatchAssetPaths = async (service: Pick<AssetRefSource, 'readSettings'>) =>
  (await loadAssetMaps(service)).swatchPaths

/** Copies whose media have working addresses again, made from their keys. */
export async function restoreLayerAssetUrls(
  layers: readonly Layer[],
  urlForHash: (hash: string) => Promise<string | null | undefined>,
  hashForSwatch?: (swatchId: string) => string | null | undefined,
): Promise<Layer[]> {
  const hashOf = (media: MediaSource) => media.assetHash || hashForSwatch?.(swatchIdOf(media) ?? '') || undefined
  const copies = structuredClone(layers) as Layer[]
  const wanted = new Set<string>()
  for (const media of copies.flatMap((layer) => collectAssetPaints(layer))) {
    const hash = hashOf(media)
    if (hash && needsRebuild(media.src)) wanted.add(hash)
  }
  const find = async (hash: string) => [hash, await urlForHash(hash).catch(() => null)] as const
  const urls = new Map(await Promise.all([...wanted].map(find)))
  const restore = (media: MediaSource): MediaSource => {
    const hash = hashOf(media)
    const url = hash && needsRebuild(media.src) ? urls.get(hash) : undefined
    if (!url && hash === media.assetHash) return media
    return { ...media, assetHash: hash, ...(url && { src: url }) }
  }
  return copies.map((layer) => mapMediaSpots(layer, restore))
}

/** Copies whose pictures and clips come from the project folder given. */
export const resolveLayerAssetSources = (layers: readonly Layer[], projectPath: string): Promise<Layer[]> =>
  restoreLayerAssetUrls(layers, async (hash) => getAssetServiceForProjectPath(projectPath)?.getAssetUrl(hash))

/** Takes the key from the file that the source names. True when it did. */
function backfillHash(media: MediaSource, spot: MediaSpot, maps: AssetMaps, projectPath: string | null): boolean {
  const name = assetPathFromSrc(media.src, projectPath)
  const hash = name && !media.assetHash ? (maps.storedNames.get(name) ?? maps.storedNames.get(decodeName(name))) : null
  if (hash) media.assetHash = hash
  // An old address of a mask's picture may be another computer's: it is built afresh below.
  const canRebuild = maps.assetPaths.has(media.assetHash ?? '')
  if (spot.kind === 'mask' && canRebuild && name && !media.src!.startsWith('../')) delete media.src
  return Boolean(hash)
}

async function fillSource(media: MediaSource, maps: AssetMaps, resolver: AssetResolver, counts: AssetRefCounts) {
  const swatchId = media.assetHash ? undefined : swatchIdOf(media)
  if (media.src || (!media.assetHash && !swatchId)) return
  counts.attempted++
  const path = media.assetHash ? maps.assetPaths.get(media.assetHash) : maps.swatchPaths.get(swatchId!)
  if (!path && swatchId && !maps.swatchIds.has(swatchId)) {
    counts.missingSwatch++
    return
  }
  const url = path ? await resolver.resolve(path).catch(() => null) : null
  if (!url) {
    counts.missingAsset++
    return
  }
  media.src = url
  counts[swatchId ? 'resolvedFromSwatchId' : 'resolvedFromHash']++
}

/** Gives the layers' media working sources and the keys they lack. Changes the layers in place. */
export async function resolveLayerAssetRefs(
  layers: readonly Layer[],
  service: AssetRefSource,
  maps?: AssetMaps,
): Promise<AssetRefCounts> {
  const known = maps ?? (await loadAssetMaps(service))
  const counts = noCounts(known.swatchPaths.size)
  counts.resolvedFromLibrary = await resolveLibraryRefsInLayers(layers)
  const media: MediaSource[] = []
  for (const layer of layers) {
    visitMediaSpots(
      layer,
      (found, spot) => {
        if (backfillHash(found, spot, known, service.projectPath)) counts.backfilledHash++
        media.push(found)
      },
      { children: false },
    )
  }
  const resolver = service.assetResolver
  if (resolver) await Promise.all(media.map((found) => fillSource(found, known, resolver, counts)))
  return counts
}

const hasChanges = (counts: AssetRefCounts) =>
  counts.resolvedFromSwatchId + counts.resolvedFromHash + counts.backfilledHash + counts.resolvedFromLibrary > 0

/** The same for every variant of every slide of a file that is being opened. */
export async function resolveAssetRefsOnSlides(
  slides: readonly StoreSlide[],
  service: AssetRefSource,
): Promise<AssetRefCounts> {
  const maps = await loadAssetMaps(service)
  const total = noCounts(maps.swatchPaths.size)
  const resolveVariant = async (slide: StoreSlide, key: string) => {
    const layers = getVariantLayers(slide, key)
    const counts = await resolveLayerAssetRefs(layers, service, maps)
    if (hasChanges(counts)) Object.assign(slide, variantLayersPatch(slide, key, layers))
    for (const name of Object.keys(total) as (keyof AssetRefCounts)[]) {
      if (name !== 'swatchMapSize') total[name] += counts[name]
    }
  }
  await Promise.all(slides.flatMap((slide) => Object.keys(slide.variants).map((key) => resolveVariant(slide, key))))
  if (total.attempted || total.backfilledHash || total.resolvedFromLibrary) {
    const names = Object.keys(total) as (keyof AssetRefCounts)[]
    console.log(`[resolveAssetRefs] ${names.map((name) => `${name}=${total[name]}`).join(' ')}`)
  }
  return total
}
