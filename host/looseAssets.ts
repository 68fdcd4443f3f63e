import { readdir, readFile, stat } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { desktopApi } from '../bridge/contract.ts'
import type { Router } from './ipc/router.ts'
import { openedFileKind } from './openedFileKind.ts'
import { linksOutOfProject } from './projectLinks.ts'

const MAX_ANCESTORS = 8

export interface LooseAssetFiles {
  /** False for a link that leads out of its project. */
  isFile(path: string): Promise<boolean>
  /** Empty on failure. */
  list(folder: string): Promise<string[]>
  readText(path: string): Promise<string | null>
}
export interface LooseAssetAnswer {
  byName: Record<string, string>
  byHash: Record<string, string>
}

const isBareName = (name: unknown): name is string =>
  typeof name === 'string' && !!name && name !== '.' && name !== '..' && !/[/\\]/.test(name)
const bareNames = (list: unknown) => new Set(Array.isArray(list) ? list.filter(isBareName) : [])

function foldersAbove(filePath: string): string[] {
  const folders = [dirname(resolve(filePath))]
  while (folders.length < MAX_ANCESTORS) {
    const parent = dirname(folders.at(-1)!)
    if (parent === folders.at(-1)) break
    folders.push(parent)
  }
  return folders
}

async function storedNamesByHash(files: LooseAssetFiles, folder: string): Promise<Map<string, string>> {
  try {
    const text = await files.readText(join(folder, 'settings', 'assets.json'))
    const manifest = JSON.parse(text ?? '{}') as { assets?: Record<string, { storedName?: unknown } | null> }
    const stored = Object.entries(manifest.assets ?? {}).map(([hash, asset]) => [hash, asset?.storedName] as const)
    return new Map(stored.filter((entry): entry is [string, string] => isBareName(entry[1])))
  } catch {
    return new Map()
  }
}

/** Finds the media of a project file that travels alone in the `assets` folders around it; the nearest wins. */
export async function locateLooseAssets(
  filePath: string,
  query: { names?: unknown; hashes?: unknown } | null | undefined,
  files: LooseAssetFiles,
): Promise<LooseAssetAnswer> {
  const [names, hashes] = [bareNames(query?.names), bareNames(query?.hashes)]
  const [byName, byHash] = [new Map<string, string>(), new Map<string, string>()]
  for (const folder of foldersAbove(filePath)) {
    const assets = join(folder, 'assets')
    for (const name of names) {
      const path = join(assets, name)
      if (!byName.has(name) && (await files.isFile(path))) byName.set(name, path)
    }
    const pending = [...hashes].filter((hash) => !byHash.has(hash))
    if (!pending.length) continue
    const stored = await storedNamesByHash(files, folder)
    let listed: string[] | null = null
    for (const hash of pending) {
      const storedName = stored.get(hash)
      if (storedName && (await files.isFile(join(assets, storedName)))) byHash.set(hash, join(assets, storedName))
      else {
        listed ??= await files.list(assets)
        const match = listed.find((name) => name.startsWith(`${hash}.`))
        if (match && (await files.isFile(join(assets, match)))) byHash.set(hash, join(assets, match))
      }
    }
  }
  return { byName: Object.fromEntries(byName), byHash: Object.fromEntries(byHash) }
}

const hostFiles: LooseAssetFiles = {
  isFile: (path) =>
    stat(path).then(
      async (entry) => entry.isFile() && !(await linksOutOfProject(path)),
      () => false,
    ),
  list: (folder) => readdir(folder).catch(() => []),
  readText: (path) => readFile(path, 'utf8').catch(() => null),
}

export function registerLooseAssetHandlers({ router }: { router: Router }): void {
  router.handle(desktopApi.locateLooseHeskAssets, (_from, filePath, query) =>
    typeof filePath === 'string' && openedFileKind(filePath) === 'hesk'
      ? locateLooseAssets(filePath, query, hostFiles)
      : { byName: {}, byHash: {} },
  )
}
