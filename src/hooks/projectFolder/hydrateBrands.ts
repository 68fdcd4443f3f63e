import type { BrandSubscription } from '../../services/brands/brandRecords.ts'
import { deriveBrandSubscriptions, saveBrandSubscriptions } from '../../services/brands/brandSubscriptions.ts'
import { buildBrandSnapshots } from '../../services/brands/buildBrandSnapshots.ts'
import { collectSlideAssetRefs } from '../../services/projectFolder/project/folderReaders.ts'
import { findProjectFolder } from '../../services/projectFolder/library/libraryReady.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { endsInTime } from '../../services/projectFolder/project/silentDrives.ts'
import { hostFs } from '../../services/projectFolder/project/workspaceFolders.ts'
import { DesktopStorageBackend } from '../../services/projectFolder/storage/desktopStorageBackend.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { folderState } from './folderState.ts'

/** A brand of the workspace that was renamed, or came to another place with the whole workspace, is known by its id. */
async function withPlace(subscription: BrandSubscription): Promise<BrandSubscription> {
  const isThere = hostFs()?.exists(subscription.brandPath) ?? Promise.resolve(true)
  // A drive that is silent may still hold it.
  if (!(await endsInTime(isThere)) || (await isThere.catch(() => true))) return subscription
  const brandPath = await findProjectFolder(subscription.brandId)
  return brandPath ? { ...subscription, brandPath } : subscription
}

/** The folder is not made reachable here: a project that came from elsewhere could name any. */
const openBrand = async ({ brandPath }: BrandSubscription) => {
  const fs = hostFs()
  return fs && (await endsInTime(fs.exists(brandPath))) ? new DesktopStorageBackend(brandPath) : null
}

let newestRead = 0
/** Brings the brands and their pictures into the open project. */
export async function hydrateBrands(project: ProjectService, subscriptions: BrandSubscription[]): Promise<void> {
  const read = ++newestRead
  const { assetHashes, swatchIds } = collectSlideAssetRefs(useEditorStore.getState().slides)
  const snapshots = await buildBrandSnapshots({
    consumer: project.getScopedBackend(),
    subscriptions: await Promise.all(subscriptions.map(withPlace)),
    openBackend: openBrand,
    usedBrandAssetHashes: new Set([...assetHashes, ...swatchIds]),
    assetService: project.assetService,
  })
  // A slow one could bring back a brand that was removed meanwhile.
  if (read !== newestRead || folderState.getState().projectService !== project) return
  useEditorStore.getState().hydrate(snapshots)
  if (!deriveBrandSubscriptions(subscriptions, snapshots).changed) return
  // Brands can have been added while the pictures were copied.
  await saveBrandSubscriptions((brands) => deriveBrandSubscriptions(brands, snapshots).subscriptions)
}
