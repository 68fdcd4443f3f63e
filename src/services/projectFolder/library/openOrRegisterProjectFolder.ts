import type { SharedProject } from '../../../../bridge/areas/files.ts'
import { getLibraryService } from './LibraryService.ts'

export type OpenedFolder =
  | { ok: true; path: string; registered: true; project: SharedProject }
  | { ok: true; path: string; registered: false }
  | { ok: false; reason: string }

/** Makes a project folder from anywhere on this computer one that can be opened. */
export async function openOrRegisterProjectFolder(path: string): Promise<OpenedFolder> {
  const registry = globalThis.desktopAPI?.sharedProjects
  if (!registry) return { ok: false, reason: 'Opening a folder needs the desktop app.' }
  const answer = await registry.register(path)
  if (!answer.ok) {
    const { code, reason } = answer
    return code === 'inside-workspace' ? { ok: true, path, registered: false } : { ok: false, reason }
  }
  try {
    await getLibraryService().refreshSharedProjects()
  } catch (error) {
    console.warn('[openOrRegisterProjectFolder] index merge failed', error)
  }
  return { ok: true, path: answer.project.path, registered: true, project: answer.project }
}
