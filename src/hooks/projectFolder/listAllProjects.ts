import { readRecord } from '../../services/projectFolder/storage/readRecord.ts'
import type { ProjectManifest } from '../../model/records.ts'
import { WEB_PROJECTS_ROOT } from '../../services/projectFolder/project/webProjects.ts'
import { currentStorageBackend } from '../../services/projectFolder/storage/currentStorageBackend.ts'
import {
  getStoredDirectoryHandle,
  listStoredDirectoryHandles,
} from '../../services/projectFolder/storage/directoryHandleStore.ts'
import { FilesystemBackend } from '../../services/projectFolder/storage/filesystemBackend.ts'
import type { StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'

export interface ListedProject {
  id: string
  name: string
  createdAt: string
  updatedAt: string
  slideCount: number
  thumbnailUrl?: string
  storageMode: 'opfs' | 'filesystem'
  folderName?: string
  /** In the page's own storage. */
  path?: string
}
interface SlideIndex {
  slides?: { id: string; variants?: { key: string }[] }[]
}

let thumbnailUrls: string[] = []
function releaseThumbnailUrls(): void {
  thumbnailUrls.forEach((url) => URL.revokeObjectURL(url))
  thumbnailUrls = []
}

async function findThumbnail(
  backend: StorageBackend,
  folder: string,
  index: SlideIndex | null,
): Promise<string | null> {
  const first = index?.slides?.[0]
  const previews = `${folder}/previews`
  const names = [
    'project_thumb.webp',
    ...(first ? [`${first.id}.${first.variants?.[0]?.key ?? ''}_thumb.webp`] : []),
    (await backend.listDirectory?.(previews).catch(() => []))?.find((entry) => entry.name.includes('_thumb.'))?.name,
  ]
  for (const name of names) {
    const bytes = name ? await backend.readFile(`${previews}/${name}`).catch(() => null) : null
    if (bytes) return URL.createObjectURL(new Blob([bytes], { type: 'image/webp' }))
  }
  return null
}

async function readProject(backend: StorageBackend, folder: string) {
  const at = (name: string) => (folder ? `${folder}/${name}` : name)
  const found = await readRecord<ProjectManifest>(backend, at('project.hesk'))
  if (found.state !== 'ok') return null
  const { id, name, createdAt, updatedAt } = found.value
  const slides = await readRecord<SlideIndex>(backend, at('slides/index.json'))
  const index = slides.state === 'ok' ? slides.value : null
  return { index, project: { id, name, createdAt, updatedAt, slideCount: index?.slides?.length ?? 0 } }
}

async function listOwnProjects(backend: StorageBackend): Promise<ListedProject[]> {
  const projects: ListedProject[] = []
  for (const { name, type } of (await backend.listDirectory?.(WEB_PROJECTS_ROOT)) ?? []) {
    const path = `${WEB_PROJECTS_ROOT}/${name}`
    try {
      const found = type === 'directory' ? await readProject(backend, path) : null
      if (!found) continue
      const thumbnailUrl = await findThumbnail(backend, path, found.index)
      if (thumbnailUrl) thumbnailUrls.push(thumbnailUrl)
      projects.push({ ...found.project, ...(thumbnailUrl && { thumbnailUrl }), storageMode: 'opfs', path })
    } catch (error) {
      console.warn(`[useProjectFolderV2] Failed to read project ${name}:`, error)
    }
  }
  return projects
}

async function listPickedFolders(known: ReadonlySet<string>): Promise<ListedProject[]> {
  const projects: ListedProject[] = []
  for (const { projectId } of await listStoredDirectoryHandles()) {
    if (known.has(projectId)) continue
    try {
      const handle = await getStoredDirectoryHandle(projectId)
      const found = handle && (await readProject(new FilesystemBackend(handle), ''))
      if (found) projects.push({ ...found.project, storageMode: 'filesystem', folderName: handle.name })
    } catch (error) {
      console.warn(`[useProjectFolderV2] Failed to read filesystem project ${projectId}:`, error)
    }
  }
  return projects
}

/** The projects that a page without the host can open, newest first. Pictures of the listing before are freed. */
export async function listAllProjects(): Promise<ListedProject[]> {
  releaseThumbnailUrls()
  const backend = currentStorageBackend()
  if (!backend.listDirectory) {
    console.warn('[useProjectFolderV2] Storage backend does not support listDirectory')
    return []
  }
  try {
    const own = await listOwnProjects(backend)
    const picked = await listPickedFolders(new Set(own.map((project) => project.id))).catch((error: unknown) => {
      console.warn('[useProjectFolderV2] Failed to list filesystem projects:', error)
      return []
    })
    return [...own, ...picked].toSorted((a, b) => (b.updatedAt ?? '').localeCompare(a.updatedAt ?? ''))
  } catch (error) {
    console.error('[useProjectFolderV2] Failed to list projects:', error)
    return []
  }
}
