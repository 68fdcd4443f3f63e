import { foldName } from '../fileNames.ts'
import { folderKey } from '../storage/scopeBackend.ts'

const keyOf = (folder: string) => foldName(folderKey(folder))
/** Where folders lie once links are followed; both sides as keys. */
const places = new Map<string, string>()

/** For a folder whose files come into use: until the disk has answered, another spelling counts as another folder. */
export async function noteRealFolder(folder: string): Promise<void> {
  try {
    const path = await globalThis.desktopAPI?.fs.realPath(folder)
    if (path) places.set(keyOf(folder), keyOf(path))
  } catch {
    // It counts as the place that its name says.
  }
}

const placeOf = (folder: string) => places.get(keyOf(folder)) ?? keyOf(folder)
/** One folder can be reached through a link, and in other capitals. */
export const isOneFolder = (a: string, b: string): boolean => placeOf(a) === placeOf(b)
