import type { DesktopApi } from '../../../../bridge/contract.ts'
import { findWorkspace, onWorkspaceRootChanged } from '../../app/workspaceRoot.ts'
import { initLibraryFolder } from '../project/libraryFolderService.ts'
import { getLibraryService, type LibraryPlaces } from './LibraryService.ts'

/** Disks note the time in steps of up to two seconds: what was written just now can change again unseen. */
const settledAfterMs = 10_000

export function createLibraryFsAdapters(fs: DesktopApi['fs']): Omit<LibraryPlaces, 'workspaceRoot'> {
  const { exists, readFile, writeFile } = fs
  const readdir = async (path: string) => (await fs.readdir(path)).map(({ name }) => name)
  const listMarked = async (path: string) =>
    (await fs.readdir(path)).map(({ name, mtime, size }) => {
      const isSettled = mtime > 0 && Date.now() - mtime > settledAfterMs
      return { name, mark: isSettled ? `${mtime} ${size}` : null }
    })
  const stat = async (path: string) => {
    const { mtime, size, isDirectory } = await fs.stat(path)
    return { mtimeMs: mtime, size, isDirectory }
  }
  const read = { exists, readFile, readdir, listMarked, stat }
  return { scanFs: read, mediaFs: read, cacheFs: { readFile, writeFile } }
}

export const isLibraryReady = (): boolean =>
  getLibraryService().isInitialized() && getLibraryService().listProjects().length > 0

const revalidateAfterMs = 5000
async function prepare(): Promise<void> {
  const fs = globalThis.desktopAPI?.fs
  const workspaceRoot = await findWorkspace().catch(() => '')
  if (!fs || !workspaceRoot) return
  await initLibraryFolder(workspaceRoot).catch((error: unknown) => {
    console.warn('[ensureLibraryReady] initLibraryFolder failed (continuing):', error)
  })
  const library = getLibraryService()
  if (library.isInitialized()) await library.rebuildIndex()
  else await library.initialize({ workspaceRoot, ...createLibraryFsAdapters(fs) })
  // The cache can't know of files that were changed in place while the program was closed.
  if (library.needsRevalidation()) setTimeout(() => void library.revalidate().catch(() => {}), revalidateAfterMs)
}

let preparation: Promise<void> | null = null
/** Makes the library's index usable. Never fails: without it, lists are only emptier. */
export function ensureLibraryReady({ force = false } = {}): Promise<void> {
  if (!force && isLibraryReady()) return Promise.resolve()
  preparation ??= prepare()
    .catch((error: unknown) => console.warn('[ensureLibraryReady] failed (non-fatal):', error))
    .finally(() => (preparation = null))
  return preparation
}

/** Keeps the index of the workspace that is chosen now; the answer ends it. */
export function followWorkspace(): () => void {
  void ensureLibraryReady()
  return onWorkspaceRootChanged(() => {
    void (async () => {
      await getLibraryService().shutdown()
      await ensureLibraryReady({ force: true })
    })().catch((error: unknown) => console.warn('[library] the new workspace could not be read:', error))
  })
}

/** Where a project of the workspace or a shared one lies, by its id. */
export async function findProjectFolder(projectId: string): Promise<string | null> {
  await ensureLibraryReady()
  return getLibraryService().getProject(projectId)?.folderPath ?? null
}
