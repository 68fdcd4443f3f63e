import { join, resolve } from 'node:path'
import { isPathUnderRoot } from './pathContainment.ts'
import { readStateFile, writeStateFile } from './stateFile.ts'

export const ACCESS_DENIED = 'Access denied: path is outside allowed directories'

/** The folders that pages may reach through the generic file requests. */
export interface AllowedPaths {
  allowedBaseDirs(): readonly string[]
  /** Those beside the system's own: a person chose each of them. */
  chosenDirs(): readonly string[]
  /** True when the folder was new. Saves nothing: call `persistAllowedPaths` once after a batch that answered true. */
  registerAllowedPath(path: string): boolean
  unregisterAllowedPath(path: string): boolean
  persistAllowedPaths(): void
  isPathAllowed(path: string): boolean
}

export interface AllowedPathsOptions {
  userDataFolder: string
  /** Home, Documents, Downloads and the temporary folder; the user-data folder joins them. */
  systemFolders: { home: string; documents: string; downloads: string; temp: string }
}

export function createAllowedPaths({ userDataFolder, systemFolders }: AllowedPathsOptions): AllowedPaths {
  const file = join(userDataFolder, 'allowed-paths.json')
  const { home, documents, downloads, temp } = systemFolders
  const base = [home, documents, downloads, temp, userDataFolder].map((path) => resolve(path))
  let added: string[] | null = null

  const load = () => {
    const stored = readStateFile(file)
    const paths = Array.isArray(stored) ? stored.filter((path) => typeof path === 'string') : []
    return [...new Set(paths.map((path) => resolve(path)))]
  }
  const list = () => (added ??= load())

  return {
    allowedBaseDirs: () => base,
    chosenDirs: list,
    registerAllowedPath(path) {
      const folder = resolve(path)
      if (list().includes(folder)) return false
      list().push(folder)
      return true
    },
    unregisterAllowedPath(path) {
      const at = list().indexOf(resolve(path))
      if (at >= 0) list().splice(at, 1)
      return at >= 0
    },
    persistAllowedPaths() {
      try {
        writeStateFile(file, list())
      } catch (error) {
        console.error('[allowedPaths] Failed to persist:', error)
      }
    },
    isPathAllowed: (path) =>
      typeof path === 'string' &&
      !path.includes('\0') &&
      [...base, ...list()].some((folder) => isPathUnderRoot(path, folder)),
  }
}
