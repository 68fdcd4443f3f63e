import { toSlug } from '../fileNames.ts'
import type { ProjectSettings } from '../../../model/records.ts'
import { scopeStorageBackend } from '../storage/scopeBackend.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import { buildProjectManifest, CURRENT_SCHEMA_VERSION, ProjectPaths, seedProjectFolder } from './projectLayout.ts'
import { ProjectService } from './ProjectService.ts'

const maxNames = 100

export interface NewProjectOptions extends Partial<ProjectSettings> {
  name: string
  description?: string
}

async function isFree(backend: StorageBackend, folder: string): Promise<boolean> {
  if (await backend.fileExists(`${folder}/${ProjectPaths.PROJECT_HESK}`)) return false
  const entries = await backend.listDirectory?.(folder).catch(() => [])
  return !entries?.length
}

/** Makes a project in a folder of its own, named by the project's slug. */
export async function createNewProjectFolder(
  backend: StorageBackend,
  parentPath: string,
  { name, description, ...settings }: NewProjectOptions,
): Promise<ProjectService> {
  const slug = toSlug(name) || 'project'
  for (let count = 1; count <= maxNames; count++) {
    const folderName = count === 1 ? slug : `${slug}-${count}`
    const folder = parentPath ? `${parentPath.replace(/\/+$/, '')}/${folderName}` : folderName
    if (!(await isFree(backend, folder))) continue
    const manifest = buildProjectManifest(name, {
      folderName,
      description,
      settings,
      schemaVersion: CURRENT_SCHEMA_VERSION,
    })
    await seedProjectFolder(scopeStorageBackend(backend, folder), { manifest, contents: { contents: [] } })
    return new ProjectService(folder, backend)
  }
  throw new Error(`All folder names for a project named "${name}" are taken`)
}
