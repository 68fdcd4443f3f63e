import type { ProjectManifest } from '../../model/records.ts'
import { WEB_PROJECTS_ROOT } from '../projectFolder/project/webProjects.ts'
import { currentStorageBackend } from '../projectFolder/storage/currentStorageBackend.ts'
import { scopeStorageBackend } from '../projectFolder/storage/scopeBackend.ts'
import type { CatalogPack } from './catalogClient.ts'
import type { MirrorOptions } from './mirrorPackFiles.ts'
import { checkedSlug, notifyPackInstalled, packProjectId, type PackFolder } from './packFolder.ts'
import { stampPackOrigin } from './packManifest.ts'
import { syncPackToLibrary } from './packSync.ts'
import { fetchPackJson, type PackPreviews } from './remotePack.ts'

/** The project that holds the pack already, else the first name that no other project has. */
async function findWebPackProject(slug: string): Promise<PackFolder> {
  for (let count = 1; ; count++) {
    const localSlug = count === 1 ? checkedSlug(slug) : `${slug}-${count}`
    const path = `${WEB_PROJECTS_ROOT}/${localSlug}`
    const storage = scopeStorageBackend(currentStorageBackend(), path)
    const isFree = !(await storage.fileExists('project.hesk'))
    if (isFree || (await storage.readJSON<ProjectManifest>('project.hesk'))?.id === packProjectId(localSlug))
      return { localSlug, path, storage }
  }
}

/** For a page without the host: the pack becomes a project of its own storage, without its large exports. */
export async function installPackInBrowser(slug: string, pack: CatalogPack | undefined, options: MirrorOptions = {}) {
  const previews = await fetchPackJson<PackPreviews>(slug, 'previews/manifest.json', options.signal)
  if (previews?.type === 'motions') throw new Error('Motion packs need the desktop app.')
  const folder = await findWebPackProject(slug)
  await syncPackToLibrary(slug, { ...options, folder, skipPhases: ['exports', 'propresenter', 'final'] })
  await stampPackOrigin(folder, slug, pack)
  notifyPackInstalled(slug)
  return { projectPath: folder.path, projectId: packProjectId(folder.localSlug) }
}
