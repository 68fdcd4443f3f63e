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
    path,
  )
export const isOnDisk = async (path: string): Promise<boolean> =>
  (await hostFs()
    ?.exists(path)
    .catch(() => false)) ?? false

export interface CloudFolders {
  googleDrive: string | null
  dropbox: string | null
}
const firstOnDisk = async (...paths: (string | undefined)[]) => {
  for (const path of paths) if (path && (await isOnDisk(path))) return path
  return null
}

async function onMac(home: string): Promise<CloudFolders> {
  const storage = `${home}/Library/CloudStorage`
  const drive = (await listFolder(storage)).find(
    ({ name, isDirectory }) => isDirectory && name.startsWith('GoogleDrive-'),
  )
  return {
    googleDrive: drive ? `${storage}/${drive.name}` : await firstOnDisk(`${home}/Google Drive`),
    dropbox: await firstOnDisk(`${storage}/Dropbox`, `${home}/Dropbox`),
  }
}

/** Where the desktop clients of the two services keep their files. */
export async function detectCloudStorageFolders(): Promise<CloudFolders> {
  const host = globalThis.desktopAPI
  const nothing = { googleDrive: null, dropbox: null }
  if (!host?.fs) return nothing
  const [platform, documents] = await Promise.all([host.getPlatform(), host.getDocumentsPath()])
  if (platform === 'darwin') return onMac(documents.replace(/\/Documents$/, ''))
  if (platform !== 'win32') return nothing
  // The documents can lie elsewhere, the user's folder can't be asked for from a page.
  const home = /^(.*)\\Documents$/i.exec(documents)?.[1] ?? 'C:\\Users\\User'
  return {
    googleDrive: await firstOnDisk(`${home}\\Google Drive`),
    dropbox: await firstOnDisk(`${home}\\Dropbox`),
  }
}
