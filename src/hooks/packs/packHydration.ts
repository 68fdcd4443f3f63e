import { confirmService } from '../../services/app/confirmService.ts'
import { errorText } from '../../services/app/errorText.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { packVersionStamp } from '../../services/packs/catalogClient.ts'
import { hintsOf, uninstallPack } from '../../services/packs/installedPacks.ts'
import type { MirrorOptions, SyncProgress } from '../../services/packs/mirrorPackFiles.ts'
import { fetchPackBundles } from '../../services/packs/packBundles.ts'
import { findPackFolder, notifyPackInstalled, type PackFolder } from '../../services/packs/packFolder.ts'
import { manifestOf, stampPackOrigin } from '../../services/packs/packManifest.ts'
import {
  changePackEntry,
  createPackEntry,
  entryOf,
  type InstalledPackEntry,
} from '../../services/packs/packRegistry.ts'
import {
  hydratePackExports,
  hydratePackMetadata,
  syncPackToLibrary,
  type PackItem,
} from '../../services/packs/packSync.ts'
import { installPackInBrowser } from '../../services/packs/webPacks.ts'
import type { LibraryAssetRef } from '../../services/projectFolder/assets/assetPorts.ts'
import { withKeyLock } from '../../services/projectFolder/project/projectPathLock.ts'
import type { BackgroundTask } from '../editorStore/backgroundTasksSlice.ts'
import { runAsTask } from '../runAsTask.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { findCatalogPack, loadCatalog, refreshInstalledPacks } from './catalog.ts'

export type HydrationLevel = 'previews' | 'full' | { items: readonly PackItem[] }
type EntryChange = (former: InstalledPackEntry) => Partial<InstalledPackEntry>
const { getState } = useEditorStore

async function reloadThemes(): Promise<void> {
  await getState()
    .loadThemesFromStorage(await getWorkspaceRoot())
    .catch((error: unknown) => console.warn('[packHydration] theme refresh after install failed', error))
}

async function recordPack(folder: PackFolder, change: EntryChange, { isUpdate = false } = {}): Promise<void> {
  const slug = folder.localSlug
  const [manifest, pack] = [await manifestOf(folder).read(), findCatalogPack(slug)]
  const stamp = packVersionStamp(pack)
  const entry = await changePackEntry(slug, (registered) => {
    const known = registered ?? entryOf(getState().installedPacks, slug)
    const former = known ?? createPackEntry(slug)
    return {
      ...former,
      name: manifest?.name || former.name,
      contentHints: hintsOf(manifest) ?? former.contentHints,
      ...(stamp && (!known || isUpdate) && { versions: { local: stamp, remote: stamp } }),
      ...change(former),
    }
  })
  getState().updateInstalledPack(slug, entry)
  await stampPackOrigin(folder, slug, pack, { isUpdate })
  if (entry.hydration === 'full' && manifest?.files?.some(({ type }) => type === 'design')) await reloadThemes()
}

/** A pack only ever becomes more complete. */
function raisedTo(level: HydrationLevel): EntryChange {
  if (typeof level === 'string') return () => (level === 'full' ? { hydration: 'full' } : {})
  const downloadedAt = new Date().toISOString()
  const added = level.items.map(({ relPath, sizeBytes = 0 }) => [relPath, { size: sizeBytes, downloadedAt }] as const)
  return ({ hydration, items }) => ({
    hydration: hydration === 'full' ? 'full' : 'partial',
    items: { ...items, ...Object.fromEntries(added) },
  })
}

/** One at a time for each pack. What a broken copy leaves is noted as previews: else it would pass for the whole pack. */
function copyAndRecord(
  slug: string,
  copy: () => Promise<unknown>,
  change: EntryChange,
  isUpdate = false,
): Promise<void> {
  return withKeyLock(`pack ${slug}`, async () => {
    const folder = await findPackFolder(slug)
    const wasThere = await folder.storage.fileExists('project.hesk')
    // A folder that the registry lacks must keep what it is.
    if (wasThere && !entryOf(getState().installedPacks, slug)) await refreshInstalledPacks()
    if (!wasThere) {
      getState().removeInstalledPack(slug)
      await changePackEntry(slug, () => undefined)
    }
    try {
      await copy()
    } catch (error) {
      if (!wasThere && (await folder.storage.fileExists('project.hesk'))) await recordPack(folder, () => ({}))
      throw error
    }
    await recordPack(folder, change, { isUpdate })
  })
}

/** Brings a pack of the catalogue into the workspace, and notes how much of it is there. */
export async function hydratePack(slug: string, level: HydrationLevel, options: MirrorOptions = {}): Promise<void> {
  const copy = () => {
    if (level === 'previews') return hydratePackMetadata(slug, options)
    return level === 'full' ? syncPackToLibrary(slug, options) : hydratePackExports(slug, level.items, options)
  }
  await copyAndRecord(slug, copy, raisedTo(level), options.force)
  if (level !== 'previews') notifyPackInstalled(slug)
}

/** The pack's project with its media, and the exports of the chosen variants as the backend bundles them. */
async function downloadPackBundles(slug: string, variants: string[], options: MirrorOptions = {}): Promise<void> {
  let totalSize = 0
  const onProgress = (share: number) =>
    options.onProgress?.({ phase: 'exports', filesDownloaded: share, filesTotal: 1, bytesDownloaded: 0 })
  const copy = async () => {
    await syncPackToLibrary(slug, { ...options, skipPhases: ['exports', 'propresenter', 'final'] })
    totalSize = await fetchPackBundles(slug, variants, { ...options, onProgress })
  }
  await copyAndRecord(slug, copy, () => ({ hydration: 'full', downloadedVariants: variants, totalSize }))
  notifyPackInstalled(slug)
}

/** Media that a project uses and this computer lacks. */
export const ensurePackItems = (slug: string, references: readonly LibraryAssetRef[]): Promise<void> =>
  hydratePack(slug, { items: references.map(({ relPath, expectedSize }) => ({ relPath, sizeBytes: expectedSize })) })

export async function removePack(slug: string): Promise<void> {
  await withKeyLock(`pack ${slug}`, () => uninstallPack(slug))
  getState().removeInstalledPack(slug)
  await reloadThemes()
}

export async function confirmAndRemovePack(slug: string, name: string): Promise<void> {
  const body =
    'The pack is deleted from this computer, with any files that you added to it. Slides elsewhere that show its media will ask to download them again.'
  const question = { title: `Remove "${name}"?`, body, confirmLabel: 'Remove', confirmColor: 'error' } as const
  if (!(await confirmService.confirm(question))) return
  await removePack(slug).catch((error: unknown) => toastService.error(errorText(error)))
}

/** The download or update of this pack that runs now. */
export const findPackTask = (tasks: Record<string, BackgroundTask>, slug: string): BackgroundTask | undefined =>
  Object.values(tasks).find(
    ({ id, status }) =>
      status === 'running' && /^(?:download|deeplink-install|pack-update)-(.*)-\d+$/.exec(id)?.[1] === slug,
  )

interface PackTask extends Pick<BackgroundTask, 'kind' | 'label'> {
  slug: string
  /** The task's id begins with it. */
  prefix: 'download' | 'deeplink-install' | 'pack-update'
  failureText: string
}
/** In the list of tasks, where it can be ended. The work answers what the person is told; nothing is thrown. */
export async function runPackTask(
  { slug, prefix, failureText, ...task }: PackTask,
  work: (options: MirrorOptions) => Promise<string>,
): Promise<void> {
  const id = `${prefix}-${slug}-${Date.now()}`
  try {
    const told = await runAsTask({ id, ...task, detail: 'metadata', progress: 0 }, ({ signal, onProgress: report }) => {
      const onProgress = ({ phase, currentFile, filesDownloaded, filesTotal }: SyncProgress) =>
        report(currentFile ? `${phase} · ${currentFile}` : phase, filesTotal && (filesDownloaded / filesTotal) * 100)
      return work({ signal, onProgress })
    })
    if (told) toastService.success(told)
  } catch (error) {
    toastService.error(errorText(error, failureText))
  }
}

/** The whole pack, or with `variants` the bundles of those. */
export function installPack(
  slug: string,
  { variants, prefix = 'download' }: Partial<Pick<PackTask, 'prefix'>> & { variants?: string[] } = {},
) {
  const label = `Downloading "${findCatalogPack(slug)?.name ?? slug}"`
  return runPackTask(
    { slug, prefix, kind: 'download', label, failureText: 'Pack download failed' },
    async (options) => {
      // The catalogue says which version this is.
      if (!findCatalogPack(slug)) await loadCatalog()
      if (!hasHost()) await installPackInBrowser(slug, findCatalogPack(slug), options)
      else await (variants ? downloadPackBundles(slug, variants, options) : hydratePack(slug, 'full', options))
      return 'Pack saved to your Library.'
    },
  )
}
export const installPackFromDeepLink = (slug: string): Promise<void> =>
  installPack(slug, { prefix: 'deeplink-install' })
