import type { DesktopApi } from '../../../../bridge/contract.ts'
import { parseRecord } from '../storage/readRecord.ts'

const below = (name: string) => (workspaceRoot: string) => `${workspaceRoot.replace(/[\\/]+$/, '')}/${name}`

export const getProjectsPath = below('Projects')
export const getLibrarySubfolderPath = below('Library')
export const getThemesPath = below('Themes')
export const getPlaylistsPath = below('Playlists')
export const getDownloadsPath = below('Downloads')
export const getSettingsPath = below('Settings')
export const getPackRegistryPath = below('Settings/packs.json')

/** In the order in which they are made. */
export const workspaceFolders = [
  getProjectsPath,
  getLibrarySubfolderPath,
  getThemesPath,
  getPlaylistsPath,
  getDownloadsPath,
  getSettingsPath,
]

export const hostFs = (): DesktopApi['fs'] | undefined => globalThis.desktopAPI?.fs

/** The folder's entries, or none when it can't be listed. */
export const listFolder = async (path: string) =>
  (await hostFs()
    ?.readdir(path)
    .catch(() => [])) ?? []
export const readHostRecord = async <T extends object>(path: string): Promise<T | null> =>
  parseRecord<T>(
    (await hostFs()
      ?.readFile(path)
      .catch(() => null)) ?? null,
  )
export const isOnDisk = async (path: string): Promise<boolean> =>
  (await hostFs()
    ?.exists(path)
    .catch(() => false)) ?? false
