import { normalizeFormatId } from '../../../model/canvasFormats.ts'
import type { ProjectManifest } from '../../../model/records.ts'
import { naming } from '../previews/exportNaming.ts'
import { joinStoragePath, type StorageBackend } from '../storage/storageBackend.ts'
import { ProjectPaths } from './projectLayout.ts'

const lettersOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')

/** They begin with the project's name. A folder with anything else in it is somebody's own. */
async function holdsOnlyExports(project: StorageBackend, folder: string, projectName: string): Promise<boolean> {
  const entries = await project.listDirectory!(folder)
  for (const { name, type } of entries) {
    if (type === 'directory') {
      if (!(await holdsOnlyExports(project, joinStoragePath(folder, name), projectName))) return false
    } else if (!naming?.isExportName(name) || !lettersOf(name).startsWith(lettersOf(projectName))) return false
  }
  return true
}

function keptNames({ settings }: ProjectManifest): { ids: string[]; codes: string[] } {
  const formats = settings?.availableFormats ?? []
  const languages = settings?.availableLanguages ?? []
  const slugs = formats.map((format) => format.folderSlug).filter((slug) => typeof slug === 'string')
  return {
    ids: [...formats.flatMap(({ id }) => [id, normalizeFormatId(id)]), ...slugs],
    codes: languages.length > 1 ? languages.map(({ code }) => code) : [],
  }
}

/** Deletes generated previews and exports of formats and languages that the project no longer has. */
export async function removeStaleFolders(project: StorageBackend, manifest: ProjectManifest): Promise<string[]> {
  if (!project.listDirectory || !project.deleteDirectory) {
    console.warn('[ProjectService] Storage backend does not support directory operations')
    return []
  }
  const { ids, codes } = keptNames(manifest)
  // Folders of a format can carry its size: "hd-1920x1080".
  const isKept = (name: string) =>
    /^[._]/.test(name) || codes.includes(name) || ids.some((id) => name === id || name.startsWith(`${id}-`))
  const deleted: string[] = []
  for (const root of [ProjectPaths.PREVIEWS_DIR, ProjectPaths.EXPORTS_DIR]) {
    const reserved = root === ProjectPaths.PREVIEWS_DIR ? ['files', 'assets'] : []
    const entries = await project.listDirectory(root).catch(() => [])
    for (const { name, type } of entries) {
      const folder = `${root}/${name}`
      if (type !== 'directory' || isKept(name) || reserved.includes(name)) continue
      try {
        if (!(await holdsOnlyExports(project, folder, manifest.name))) continue
        await project.deleteDirectory(folder)
        deleted.push(folder)
      } catch (error) {
        console.warn(`[ProjectService] Failed to delete stale folder ${folder}:`, error)
      }
    }
  }
  return deleted
}
