import { lstat, mkdir, readdir, readFile, rm, unlink } from 'node:fs/promises'
import { dirname, join, relative, resolve, sep } from 'node:path'
import { desktopApi } from '../../bridge/contract.ts'
import { EMPTY_SCAN, scanOnlineOnly, type ScanFs } from '../../src/services/projectFolder/onlineOnlyScan.ts'
import { PROJECT_FOLDERS } from '../../src/services/projectFolder/project/projectLayout.ts'
import {
  findManifestFilename,
  listHeskFilesRecursive,
  type ListedEntry,
} from '../../src/services/projectFolder/projectListing.ts'
import { soundRecord } from '../../src/services/projectFolder/storage/soundRecords.ts'
import {
  atomicWriteFile,
  listFileVersions,
  restoreFileVersion,
  snapshotFileNow,
  versionedWrite,
  versionsFolder,
} from '../../src/services/projectFolder/versionedFileWriter.ts'
import { hostVfs, pathExists, quickVfs } from '../files/hostVfs.ts'
import { renameWithoutLoss } from '../files/moveAndCopy.ts'
import { afterChangesAt, inPathOrder } from '../files/pathOrder.ts'
import { stringifyInSteps } from '../files/stringifyInSteps.ts'
import { escapesProject, hasTraversalSegment, resolveInsideRoot } from '../pathContainment.ts'
import { isForeignLink } from '../projectLinks.ts'
import type { Router } from './router.ts'

const ESCAPES = 'Access denied: path escapes the project'

/** Null on any failure: pages treat a file that can't be read as absent. */
async function readJson<T>(path: string): Promise<T | null> {
  try {
    await afterChangesAt(path)
    // With the next save, what it leads to would stand in the project itself, and be sent on with it.
    if (await isForeignLink(path)) return null
    return soundRecord(path, JSON.parse(await readFile(path, 'utf8')) as T)
  } catch {
    return null
  }
}

async function listEntries(path: string): Promise<ListedEntry[]> {
  const entries = await readdir(path, { withFileTypes: true })
  return entries.map((entry) => ({ name: entry.name, isDirectory: entry.isDirectory() }))
}
const scanFs: ScanFs = {
  list: listEntries,
  stat: (path) =>
    lstat(path).then(
      ({ size, blocks }) => ({ size, blocks: process.platform === 'win32' ? undefined : blocks }),
      (error: NodeJS.ErrnoException) => (error.code ? { code: error.code } : null),
    ),
}

function registerProjectFolder(router: Router): void {
  const { project } = desktopApi
  router.handle(project.readManifest, async (_from, projectPath) => {
    const names = await readdir(projectPath).catch(() => [])
    const name = findManifestFilename(names)
    return name ? readJson(join(projectPath, name)) : null
  })
  router.handle(project.writeManifest, (_from, projectPath, data) =>
    inPathOrder([projectPath], async () => {
      const name = findManifestFilename(await readdir(projectPath)) ?? 'project.hesk'
      await versionedWrite(hostVfs, join(projectPath, name), JSON.stringify(data, null, 2))
    }),
  )
  router.handle(project.create, async (_from, parentDir, name) => {
    const folder = join(parentDir, name)
    await mkdir(folder, { recursive: true })
    await Promise.all(PROJECT_FOLDERS.map((part) => mkdir(join(folder, part), { recursive: true })))
    return folder
  })
  router.handle(project.listFiles, (_from, projectPath) =>
    listHeskFilesRecursive(listEntries, join(projectPath, 'files')),
  )
  router.handle(project.scanOnlineOnly, (_from, projectPath) =>
    scanOnlineOnly(scanFs, projectPath).catch(() => ({ ...EMPTY_SCAN })),
  )
}

const refuseEscape = (...paths: unknown[]) => {
  if (paths.some(escapesProject)) throw new Error(ESCAPES)
}

/** As `moveFileVersions` does it, in one step. */
async function moveVersions(oldPath: string, newPath: string): Promise<void> {
  const [from, to] = [versionsFolder(oldPath), versionsFolder(newPath)]
  if (!(await pathExists(from))) return
  await mkdir(dirname(to), { recursive: true })
  await renameWithoutLoss(from, to)
}

function registerProjectFiles(router: Router): void {
  const { heskfile } = desktopApi
  router.handle(heskfile.read, (_from, filePath) => (escapesProject(filePath) ? null : readJson(filePath)))
  router.handle(heskfile.write, async (_from, filePath, data) => {
    refuseEscape(filePath)
    try {
      // Large files come as the bytes that they are to have.
      const content = async () => (data instanceof Uint8Array ? data : stringifyInSteps(data))
      await inPathOrder([filePath], async () => versionedWrite(hostVfs, filePath, await content()))
    } catch (error) {
      console.error('[heskfile:write] Save failed:', filePath, error)
      throw error
    }
  })
  router.handle(heskfile.rename, async (_from, oldPath, newPath) => {
    refuseEscape(oldPath, newPath)
    await inPathOrder([oldPath, newPath], async () => {
      await mkdir(dirname(newPath), { recursive: true })
      await renameWithoutLoss(oldPath, newPath)
      await moveVersions(oldPath, newPath).catch(() => {})
    })
  })
  router.handle(heskfile.delete, async (_from, filePath) => {
    if (!escapesProject(filePath)) await inPathOrder([filePath], () => unlink(filePath)).catch(() => {})
  })
}

function registerFileVersions(router: Router): void {
  const { heskfile } = desktopApi
  router.handle(heskfile.listVersions, (_from, filePath) =>
    escapesProject(filePath) ? [] : listFileVersions(hostVfs, filePath),
  )
  router.handle(heskfile.snapshot, async (_from, filePath) => {
    if (escapesProject(filePath)) return false
    try {
      return await inPathOrder([filePath], () => snapshotFileNow(hostVfs, filePath))
    } catch (error) {
      console.error('[heskfile:snapshot] failed:', filePath, error)
      return false
    }
  })
  router.handle(heskfile.restoreVersion, async (_from, filePath, versionId) => {
    refuseEscape(filePath)
    if (typeof versionId !== 'string' || hasTraversalSegment(versionId))
      throw new Error('Access denied: version id escapes the version trail')
    await inPathOrder([filePath], () => restoreFileVersion(hostVfs, filePath, versionId))
  })
  router.handle(heskfile.purgeVersions, async (_from, filePath) => {
    // Without a name the path would be that of every file's versions.
    if (escapesProject(filePath) || /(^|[/\\])\.?$/.test(filePath)) return
    await rm(versionsFolder(filePath), { recursive: true, force: true }).catch(() => {})
  })
}

/** A path inside one of the project's folders; null for a name that leaves it, or for the folder itself. */
function insideFolder(projectPath: string, folder: string, name: string): string | null {
  const root = resolve(projectPath, folder)
  const path = typeof name === 'string' ? resolveInsideRoot(root, name) : null
  return path === root ? null : path
}

async function listRegularFiles(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const lists = await Promise.all(
    entries.map(async (entry) => {
      const path = join(folder, entry.name)
      return entry.isDirectory() ? listRegularFiles(path) : entry.isFile() ? [path] : []
    }),
  )
  return lists.flat()
}

function registerPreviews(router: Router): void {
  const { preview } = desktopApi
  const save = async (projectPath: string, filename: string, data: string | Uint8Array) => {
    const path = insideFolder(projectPath, 'previews', filename)
    if (path) await inPathOrder([path], () => atomicWriteFile(quickVfs, path, data))
    return path !== null
  }
  router.handle(preview.write, async (_from, projectPath, filename, data) => {
    await save(projectPath, filename, data)
  })
  router.handle(preview.writeIndex, (_from, projectPath, filename, json) => save(projectPath, filename, json))
  router.handle(preview.read, async (_from, projectPath, filename) => {
    const path = insideFolder(projectPath, 'previews', filename)
    return path && !(await isForeignLink(path)) ? readFile(path).catch(() => null) : null
  })
  router.handle(preview.list, async (_from, projectPath, subPath = '') => {
    const root = resolve(projectPath, 'previews')
    const folder = resolveInsideRoot(root, subPath)
    if (!folder) return []
    return (await listRegularFiles(folder)).map((path) => relative(root, path).split(sep).join('/'))
  })
  router.handle(preview.delete, async (_from, projectPath, target) => {
    const path = insideFolder(projectPath, 'previews', target)
    if (!path) return false
    return inPathOrder([path], () => rm(path, { recursive: true, force: true })).then(
      () => true,
      () => false,
    )
  })
}

function registerSettings(router: Router): void {
  const { settings } = desktopApi
  router.handle(settings.read, (_from, projectPath, filename) => {
    const path = insideFolder(projectPath, 'settings', filename)
    return path ? readJson(path) : null
  })
  router.handle(settings.write, async (_from, projectPath, filename, data) => {
    const path = insideFolder(projectPath, 'settings', filename)
    if (path) await inPathOrder([path], () => atomicWriteFile(hostVfs, path, JSON.stringify(data, null, 2)))
  })
}

/** Project folders, their files with versions, previews and settings. */
export function registerProjectHandlers({ router }: { router: Router }): void {
  registerProjectFolder(router)
  registerProjectFiles(router)
  registerFileVersions(router)
  registerPreviews(router)
  registerSettings(router)
}
