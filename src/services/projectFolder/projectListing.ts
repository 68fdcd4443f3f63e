import { isJunkName } from './junkNames.ts'

const maxFolderDepth = 8

/** `project.hesk`, else the first other ".hesk" file of the folder, else none. */
export function findManifestFilename(names: readonly string[]): string | undefined {
  if (names.includes('project.hesk')) return 'project.hesk'
  return names.filter((name) => name.endsWith('.hesk') && !isJunkName(name)).sort()[0]
}

export interface ListedEntry {
  name: string
  isDirectory: boolean
}
/** Every ".hesk" file below a `files` folder, relative to it. `list` fails for a folder that can't be read. */
export async function listHeskFilesRecursive(
  list: (folder: string) => Promise<ListedEntry[]>,
  folder: string,
  depth = 0,
): Promise<string[]> {
  const entries = await list(folder).catch(() => [])
  const found: string[] = []
  for (const { name, isDirectory } of entries) {
    if (isJunkName(name)) continue
    if (!isDirectory) {
      if (name.endsWith('.hesk')) found.push(name)
    } else if (depth < maxFolderDepth) {
      const below = await listHeskFilesRecursive(list, `${folder}/${name}`, depth + 1)
      found.push(...below.map((path) => `${name}/${path}`))
    }
  }
  return found
}
