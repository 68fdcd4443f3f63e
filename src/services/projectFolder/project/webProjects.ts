import type { ProjectManifest } from '../../../model/records.ts'
import { currentStorageBackend } from '../storage/currentStorageBackend.ts'
import { readRecord } from '../storage/readRecord.ts'
import { createNewProjectFolder } from './createNewProjectFolder.ts'
import { countFiles, type ProjectSummary } from './projectSummary.ts'

/** Where a page without the host keeps its projects, inside its own storage. */
export const WEB_PROJECTS_ROOT = 'projects'

export const createWebProject = async (name: string): Promise<string> =>
  (await createNewProjectFolder(currentStorageBackend(), WEB_PROJECTS_ROOT, { name })).getProjectPath()

export async function listWebProjects(): Promise<ProjectSummary[]> {
  const backend = currentStorageBackend()
  const folders = (await backend.listDirectory?.(WEB_PROJECTS_ROOT).catch(() => [])) ?? []
  const summaries: ProjectSummary[] = []
  for (const folder of folders.filter((entry) => entry.type === 'directory')) {
    const path = `${WEB_PROJECTS_ROOT}/${folder.name}`
    const found = await readRecord<ProjectManifest>(backend, `${path}/project.hesk`)
    if (found.state !== 'ok') continue
    const manifest = found.value
    summaries.push({
      ...countFiles(manifest),
      name: manifest.name ?? folder.name,
      path,
      id: manifest.id,
      lastModified: Date.parse(manifest.updatedAt) || 0,
      hasThumbnail: await backend.fileExists(`${path}/thumbnail.webp`),
      size: 0,
      assetCount: 0,
      createdAt: manifest.createdAt,
      designThumbnailPaths: [],
    })
  }
  return summaries.sort((a, b) => b.lastModified - a.lastModified)
}
