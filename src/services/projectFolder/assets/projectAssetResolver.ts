import type { MediaSource } from '../../../fills/fill.ts'
import type { Layer } from '../../../layers/layer.ts'
import { mapMediaSpots, visitMediaSpots, type MediaSpot } from '../../../model/mediaSpots.ts'
import { readSwatches } from '../project/swatchesFile.ts'
import { scopeStorageBackend } from '../storage/scopeBackend.ts'
import { hasParentSegment } from '../storage/storageBackend.ts'
import type { AssetService } from './AssetService.ts'
import { assetPorts } from './assetPorts.ts'
import type { AssetResolver } from './assetResolver.ts'
import {
  assetPathFromSrc,
  isHostMediaUrl,
  isInMemorySource,
  isLoadableSource,
  needsRebuild,
  pathOfHostMediaUrl,
} from './assetSources.ts'
import { swatchIdOf, warnExternalMedia } from './externalMedia.ts'
import { assetHashOf } from './mediaSwatches.ts'
import { getMimeTypeFromFilename } from './mediaTypes.ts'

const plainPath = (storedPath: string) => storedPath.replace(/^(\.\.?\/)+/, '')

/** Which media can be found again from their keys: one look at the project's lists for a whole save. */
async function readRecoveryKeys(assets: AssetService) {
  const manifest = await assets.loadManifest()
  const project = scopeStorageBackend(assets.getStorageBackend(), assets.getProjectPath())
  const swatches = (await readSwatches(project).catch(() => null))?.swatches ?? {}
  return (media: MediaSource): boolean => {
    if (media.assetHash) return Object.hasOwn(manifest.assets, media.assetHash)
    const swatch = swatches[swatchIdOf(media) ?? '']
    return swatch?.kind === 'media' && Object.hasOwn(manifest.assets, assetHashOf(swatch) ?? '')
  }
}

export class ProjectAssetResolver implements AssetResolver {
  private readonly addresses = new Map<string, string>()
  private readonly storedPaths = new Map<string, string>()
  private readonly made = new Set<string>()
  private readonly assets: AssetService

  constructor(assets: AssetService) {
    this.assets = assets
  }

  async resolve(storedPath: string): Promise<string | null> {
    if (isLoadableSource(storedPath)) return storedPath
    const path = plainPath(storedPath)
    const known = this.addresses.get(path)
    if (known || !path || hasParentSegment(path)) return known ?? null
    const address = await this.assets.urlForStoredFile(this.assets.getPath(path), getMimeTypeFromFilename(path))
    if (!address) return null
    this.made.add(address)
    this.registerMapping(storedPath, address)
    return address
  }

  async resolveLayerAssets(layers: readonly Layer[]): Promise<Layer[]> {
    const wanted = new Set<string>()
    for (const layer of layers) {
      visitMediaSpots(layer, ({ src }) => src && needsRebuild(src) && wanted.add(src))
    }
    const found = new Map(
      await Promise.all(
        [...wanted].map(async (source) => [source, await this.resolve(source).catch(() => null)] as const),
      ),
    )
    const withAddress = (media: MediaSource) => {
      const address = media.src && found.get(media.src)
      return address ? { ...media, src: address } : media
    }
    return layers.map((layer) => ({ ...mapMediaSpots(layer, withAddress) }))
  }

  async unresolveLayerAssets(layers: readonly Layer[]): Promise<Layer[]> {
    const isOutside = ({ src }: MediaSource) => isHostMediaUrl(src) && !this.storedPathOf(src!)
    let hasOutside = false
    for (const layer of layers) visitMediaSpots(layer, (media) => (hasOutside ||= isOutside(media)))
    const canRecover = hasOutside ? await readRecoveryKeys(this.assets) : () => false

    const unresolved = (media: MediaSource, { kind }: MediaSpot): MediaSource => {
      if (!media.src || !isLoadableSource(media.src)) return media
      const stored = this.storedPathOf(media.src)
      if (stored) return { ...media, src: stored }
      if (!isOutside(media)) return media
      if (canRecover(media)) return { ...media, src: '' }
      warnExternalMedia(media.src, media)
      if (kind !== 'mask' || !media.assetHash) return media
      // Files hold a mask's key without its address, and nothing here answers to this key.
      const { assetHash: _unknown, ...byAddress } = media
      return byAddress
    }
    return layers.map((layer) => mapMediaSpots(layer, unresolved))
  }

  private storedPathOf(address: string): string | undefined {
    const mapped = this.storedPaths.get(address)
    if (mapped || isInMemorySource(address)) return mapped
    const name = isHostMediaUrl(address) ? assetPathFromSrc(address, this.assets.getFolderPath()) : null
    return name ? `../assets/${name}` : undefined
  }
  reverseLookup = (address: string): string | undefined => this.storedPathOf(address)
  hasReverseMapping = (address: string): boolean => this.storedPathOf(address) !== undefined
  registerMapping(storedPath: string, address: string): void {
    const path = plainPath(storedPath)
    this.addresses.set(path, address)
    this.storedPaths.set(address, path.startsWith('assets/') ? `../${path}` : storedPath)
  }
  async canRecover(media: MediaSource): Promise<boolean> {
    return (await readRecoveryKeys(this.assets))(media)
  }

  async resolvePath(source: string | undefined, assetHash?: string): Promise<string | null> {
    const byHash = assetHash ? await this.assets.getAssetFilePath(assetHash) : null
    if (byHash || !source) return byHash
    if (isHostMediaUrl(source)) return pathOfHostMediaUrl(source)
    const name = assetPathFromSrc(source)
    if (!name || hasParentSegment(name)) return null
    return this.assets.getStorageBackend().getAbsolutePath?.(this.assets.getPath(`assets/${name}`)) ?? null
  }
  async probe(path: string): Promise<{ durationSec: number; hasAudio: boolean } | null> {
    const facts = await assetPorts.probeVideo(path).catch(() => null)
    return facts?.duration === undefined ? null : { durationSec: facts.duration, hasAudio: facts.hasAudio === true }
  }

  releaseAll(): void {
    for (const address of this.made) if (address.startsWith('blob:')) URL.revokeObjectURL(address)
    this.made.clear()
    this.addresses.clear()
    this.storedPaths.clear()
  }
}
