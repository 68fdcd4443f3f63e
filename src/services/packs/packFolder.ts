import { getWorkspaceRoot } from '../app/workspaceRoot.ts'
import { isSafePath, isSafeSlug } from '../projectFolder/assets/libraryAssets.ts'
import { sha256Hex } from '../../model/digest.ts'
import { getDownloadsPath, hostFs, isOnDisk } from '../projectFolder/project/workspaceFolders.ts'
import { DesktopStorageBackend } from '../projectFolder/storage/desktopStorageBackend.ts'
import type { StorageBackend } from '../projectFolder/storage/storageBackend.ts'

/** Where the copy of a pack lies. */
export interface PackFolder {
  /** The pack's slug, but for a second copy. */
  localSlug: string
  path: string
  storage: StorageBackend
  /** Null for a file that isn't there. Places that can't tell sizes lack it. */
  sizeOf?: (relPath: string) => Promise<number | null>
}

/** The same folder name is the same project on every machine. */
export const packProjectId = (folderName: string): string =>
  sha256Hex(new TextEncoder().encode(`pack:${folderName}`)).replace(
    /^(.{8})(.{4}).(.{3}).(.{3})(.{12}).*/,
    '$1-$2-8$3-8$4-$5',
  )

/** Slugs come from links and from the network. */
export function checkedSlug(slug: string): string {
  if (!isSafeSlug(slug)) throw new Error(`"${slug}" is not the name of a pack.`)
  return slug
}
export const packFolderPath = async (localSlug: string): Promise<string> =>
  `${getDownloadsPath(await getWorkspaceRoot())}/${checkedSlug(localSlug)}`

/** In the workspace's downloads. The folder comes to be with its first file. */
export async function findPackFolder(localSlug: string): Promise<PackFolder> {
  const fs = hostFs()
  if (!fs) throw new Error('Pack hydration requires the desktop app')
  const path = await packFolderPath(localSlug)
  await fs.addAllowedPath(await getWorkspaceRoot())
  const sizeOf = async (relPath: string) =>
    (await fs.exists(`${path}/${relPath}`)) ? (await fs.stat(`${path}/${relPath}`)).size : null
  return { localSlug, path, storage: new DesktopStorageBackend(path), sizeOf }
}

/** An address at which a page can show a pack's file; null while that is not on this disk. */
export async function packFileUrl(slug: string, relPath: string): Promise<string | null> {
  if (!isSafeSlug(slug) || !isSafePath(relPath)) return null
  const path = `${await packFolderPath(slug)}/${relPath}`
  return (await isOnDisk(path)) ? globalThis.desktopAPI!.asset.toProtocolUrl(path) : null
}

const listeners = new Set<(slug: string) => void>()
/** After a pack's previews have come, and after it was installed, updated or removed. */
export function onPackFilesChanged(listener: (slug: string) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
export const notifyPackInstalled = (slug: string): void => Array.from(listeners).forEach((listener) => listener(slug))
