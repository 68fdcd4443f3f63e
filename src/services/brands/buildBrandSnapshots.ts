import type { Swatch } from '../../fills/swatchRef.ts'
import type { AssetService } from '../projectFolder/assets/AssetService.ts'
import { collectSlideAssetRefs, loadProjectSlidesFromBackend } from '../projectFolder/project/folderReaders.ts'
import { ProjectPaths } from '../projectFolder/project/projectLayout.ts'
import { readSwatches, type SwatchMap } from '../projectFolder/project/swatchesFile.ts'
import { readRecord } from '../projectFolder/storage/readRecord.ts'
import type { StorageBackend } from '../projectFolder/storage/storageBackend.ts'
import { publishBrandTemplateSlides } from './brandKit.ts'
import type { BrandManifest, BrandSnapshot, BrandSubscription, BrandTemplate } from './brandRecords.ts'
import { capBrandTemplates } from './brandTemplates.ts'
import { mirrorBrandAssets } from './mirrorBrandAssets.ts'

export interface SnapshotSources {
  /** The project that subscribes. */
  consumer: StorageBackend
  subscriptions: readonly BrandSubscription[]
  openBackend(subscription: BrandSubscription): Promise<StorageBackend | null> | StorageBackend | null
  /** Of media that the project's slides use; ids of their swatches may be among them. */
  usedBrandAssetHashes: ReadonlySet<string>
  assetService: Pick<AssetService, 'invalidateManifest'>
}

function offlineSnapshot({ brandId, brandPath, lastSeenVersion }: BrandSubscription): BrandSnapshot {
  return {
    brandId,
    brandPath,
    swatches: {},
    isOffline: true,
    lastSeenVersion,
    subscribedVersion: lastSeenVersion,
    templates: [],
    templatesPending: false,
  }
}

async function loadTemplates(brand: StorageBackend, brandId: string): Promise<BrandTemplate[]> {
  try {
    return capBrandTemplates(await loadProjectSlidesFromBackend(brand), brandId)
  } catch (error) {
    console.warn(`[brand] failed to load templates for "${brandId}"`, error)
    return []
  }
}

const mediaHashOf = (swatch: Swatch | undefined): string | undefined =>
  swatch?.kind === 'media' ? (swatch.value as { assetHash?: string } | null)?.assetHash : undefined

function hashesToMirror(used: ReadonlySet<string>, all: SwatchMap, templates: readonly BrandTemplate[]): Set<string> {
  const inTemplates = collectSlideAssetRefs(templates)
  const pinned = Object.values(all).filter((swatch) => swatch.pinned)
  const mentioned = [...used, ...inTemplates.assetHashes, ...inTemplates.swatchIds]
  const hashes = [...mentioned.map((key) => mediaHashOf(all[key]) ?? key), ...pinned.map(mediaHashOf)]
  return new Set(hashes.filter((hash) => hash !== undefined))
}

async function buildSnapshot(sources: SnapshotSources, subscription: BrandSubscription): Promise<BrandSnapshot> {
  const { consumer, usedBrandAssetHashes, assetService } = sources
  const { brandId, acceptedTemplatesVersion } = subscription
  const offline = offlineSnapshot(subscription)
  const brand = await sources.openBackend(subscription)
  const manifest = brand && (await readRecord<BrandManifest>(brand, ProjectPaths.PROJECT_HESK))
  if (manifest?.state !== 'ok') return offline
  const all = (await readSwatches(brand!))?.swatches ?? {}
  const templates = await loadTemplates(brand!, brandId)
  const hashes = hashesToMirror(usedBrandAssetHashes, all, templates)
  await mirrorBrandAssets({ consumer, brand, brandId, usedBrandAssetHashes: hashes }).catch((error: unknown) => {
    // As in a project that can only be read: the brand's colours and fonts serve it all the same.
    console.warn(`[brand] the pictures of "${brandId}" could not be copied:`, error)
  })
  assetService.invalidateManifest()
  const { brandMeta } = manifest.value
  const currentVersion = brandMeta?.version
  return {
    ...offline,
    ...(brandMeta && { brandMeta }),
    isOffline: false,
    swatches: Object.fromEntries(Object.entries(all).filter(([, swatch]) => swatch.pinned === true)),
    currentVersion,
    templates: templates.map((template) => ({
      ...template,
      slide: publishBrandTemplateSlides([template.slide], brandMeta?.kit)[0]!,
    })),
    templatesPending: !!currentVersion && templates.length > 0 && acceptedTemplatesVersion !== currentVersion,
  }
}

/** One for each subscription, in their order. A brand that can't be read is offline and keeps no other one away. */
export async function buildBrandSnapshots(sources: SnapshotSources): Promise<BrandSnapshot[]> {
  const snapshots: BrandSnapshot[] = []
  for (const subscription of sources.subscriptions) {
    const snapshot = await buildSnapshot(sources, subscription).catch((error: unknown) => {
      console.warn(`[brand] "${subscription.brandId}" can't be read now:`, error)
      return offlineSnapshot(subscription)
    })
    snapshots.push(snapshot)
  }
  return snapshots
}
