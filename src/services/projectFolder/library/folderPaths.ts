import { folderKey } from '../storage/scopeBackend.ts'

export const isSameFolder = (a: string, b: string): boolean => folderKey(a) === folderKey(b)
/** The path below the folder with "/" between segments, empty for the folder itself; null when it lies elsewhere. */
export function pathBelow(folder: string, path: string): string | null {
  const [root, inside] = [folderKey(folder), folderKey(path)]
  if (inside === root) return ''
  return inside.startsWith(`${root}/`) ? inside.slice(root.length + 1) : null
}
export const isAtOrBelow = (path: string, folder: string): boolean => pathBelow(folder, path) !== null
export const lastSegment = (path: string): string => folderKey(path).split('/').at(-1) ?? ''
