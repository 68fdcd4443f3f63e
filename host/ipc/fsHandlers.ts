import { mkdir, readdir, realpath, rm, stat, statfs, unlink } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { desktopApi } from '../../bridge/contract.ts'
import { ACCESS_DENIED, type AllowedPaths } from '../allowedPaths.ts'
import type { FileServices } from '../fileServices.ts'
import { pathExists } from '../files/hostVfs.ts'
import { copyDirectory, copyFileWhole, moveFile, renameWithoutLoss, writeFileWhole } from '../files/moveAndCopy.ts'
import { afterChangesAt, inPathOrder } from '../files/pathOrder.ts'
import { sha256File } from '../files/sha256File.ts'
import { watchTree } from '../files/watchTree.ts'
import type { Host } from '../host.ts'
import { isPathUnderRoot } from '../pathContainment.ts'
import { linksOutOfProject, readOwnFile } from '../projectLinks.ts'
import type { Win } from '../shell/shell.ts'
import { sendIfAlive, type Router } from './router.ts'

type Require = (...paths: string[]) => void

const requireAllowed =
  (allowedPaths: AllowedPaths): Require =>
  (...paths) => {
    if (!paths.every((path) => allowedPaths.isPathAllowed(path))) throw new Error(ACCESS_DENIED)
  }

/**
 * The home folder and its like are reachable, but must never go as a whole: one wrong path from a page would
 * take everything that a person has.
 */
async function refuseBaseFolder(path: string, allowedPaths: AllowedPaths): Promise<void> {
  // The folder above may be reached through a link; the last step is not followed, since only the link would go.
  const folder = await realpath(dirname(path)).catch(() => dirname(path))
  const spellings = [resolve(path), join(folder, basename(resolve(path)))]
  const bases = await Promise.all(
    allowedPaths.allowedBaseDirs().map(async (base) => [base, await realpath(base).catch(() => base)]),
  )
  if (bases.flat().some((base) => spellings.some((spelling) => isPathUnderRoot(base, spelling))))
    throw new Error("Access denied: the user's own folders can't be removed or moved")
}

function registerReading(router: Router, require: Require, allowedPaths: AllowedPaths): void {
  const { fs, freeDiskSpace } = desktopApi
  const readOrNull = async (path: string) => {
    await afterChangesAt(path)
    return readOwnFile(path)
  }
  router.handle(fs.readFile, (_from, filePath) => {
    require(filePath)
    return readOrNull(filePath)
  })
  router.handle(fs.readDroppedFile, (_from, filePath) => readOrNull(filePath))
  router.handle(fs.sha256File, (_from, filePath) => sha256File(filePath).catch(() => null))
  router.handle(fs.exists, async (_from, filePath) => {
    if (!allowedPaths.isPathAllowed(filePath)) return false
    await afterChangesAt(filePath)
    return pathExists(filePath)
  })
  router.handle(fs.readdir, async (_from, dirPath) => {
    require(dirPath)
    await afterChangesAt(dirPath)
    const entries = await readdir(dirPath, { withFileTypes: true }).catch(() => [])
    const isForeign = await Promise.all(
      entries.map(async (entry) => entry.isSymbolicLink() && linksOutOfProject(join(dirPath, entry.name))),
    )
    return Promise.all(
      entries
        .filter((_entry, index) => !isForeign[index])
        .map(async (entry) => {
          const metadata = await stat(join(dirPath, entry.name)).catch(() => null)
          const [mtime, size] = [metadata?.mtimeMs ?? 0, metadata?.size ?? 0]
          return { name: entry.name, isDirectory: entry.isDirectory(), mtime, size }
        }),
    )
  })
  router.handle(fs.stat, async (_from, filePath) => {
    require(filePath)
    await afterChangesAt(filePath)
    const metadata = await stat(filePath)
    return { size: metadata.size, mtime: metadata.mtimeMs, isDirectory: metadata.isDirectory() }
  })
  router.handle(fs.realPath, async (_from, path) => {
    require(path)
    await afterChangesAt(path)
    return realpath(path)
  })
  router.handle(freeDiskSpace, async (_from, targetPath) => {
    require(targetPath)
    const volume = await statfs((await pathExists(targetPath)) ? targetPath : dirname(targetPath))
    return volume.bavail * volume.bsize
  })
}

function registerChanging(router: Router, require: Require, { allowedPaths, movedPaths }: FileServices): void {
  const { fs } = desktopApi
  router.handle(fs.writeFile, async (_from, filePath, data) => {
    require(filePath)
    await inPathOrder([filePath], () => writeFileWhole(filePath, data))
  })
  router.handle(fs.deleteFile, async (_from, filePath) => {
    require(filePath)
    await inPathOrder([filePath], () => unlink(filePath)).catch((error: NodeJS.ErrnoException) => {
      if (error.code !== 'ENOENT') throw error
    })
  })
  router.handle(fs.mkdir, async (_from, dirPath) => {
    require(dirPath)
    await inPathOrder([dirPath], () => mkdir(dirPath, { recursive: true }))
  })
  router.handle(fs.rmdir, async (_from, dirPath) => {
    require(dirPath)
    await inPathOrder([dirPath], async () => {
      await refuseBaseFolder(dirPath, allowedPaths)
      await rm(dirPath, { recursive: true, force: true })
    })
  })
  router.handle(fs.rename, async (_from, oldPath, newPath) => {
    require(oldPath, newPath)
    await inPathOrder([oldPath, newPath], async () => {
      await refuseBaseFolder(oldPath, allowedPaths)
      await renameWithoutLoss(oldPath, newPath)
      movedPaths.note(oldPath, newPath)
    })
  })
  router.handle(fs.moveFile, async (_from, sourcePath, destPath) => {
    require(sourcePath, destPath)
    await moveFile(sourcePath, destPath, () => refuseBaseFolder(sourcePath, allowedPaths))
  })
  router.handle(fs.copyFile, async (_from, sourcePath, destPath) => {
    require(destPath)
    await copyFileWhole(sourcePath, destPath)
  })
  router.handle(fs.copyDirectory, async (_from, sourcePath, destPath) => {
    require(destPath)
    await copyDirectory(sourcePath, destPath)
  })
}

function registerLibraryWatchers({ router, files: { libraryWatchers }, mainWindow }: FsHost): void {
  const { libraryWatcher } = desktopApi
  /** A second editor follows the same folders, and must not take the watchers of the first. */
  const idFor = (win: Win, rootId: string) => (win === mainWindow() ? rootId : `second editor: ${rootId}`)
  router.handle(libraryWatcher.start, async (from, root) => {
    if (typeof root?.rootId !== 'string' || typeof root.path !== 'string') {
      console.warn('[libraryWatcher] ignoring startWatch with a malformed root', root)
      return
    }
    const { rootId, path } = root
    await libraryWatchers.start({ rootId: idFor(from.win, rootId), path }, (event) => {
      sendIfAlive(from.win, libraryWatcher.onEvent, { ...event, rootId })
      return !from.win.destroyed
    })
  })
  router.handle(libraryWatcher.stop, ({ win }, root) => {
    if (typeof root?.rootId === 'string') libraryWatchers.stop(idFor(win, root.rootId))
  })
  router.handle(libraryWatcher.watchedRoots, () => libraryWatchers.watchedRoots())
}

function registerPlainWatchers({ router, files, mainWindow, atShutdown }: FsHost): void {
  const { fs } = desktopApi
  const watchers = new Map<string, () => void>()
  router.handle(fs.watch, (_from, dirPath) => {
    if (!files.allowedPaths.isPathAllowed(dirPath) || watchers.has(dirPath)) return
    try {
      const report = (eventType: string, filename: string) =>
        sendIfAlive(mainWindow(), fs.onChanged, { path: dirPath, eventType, filename })
      const close = watchTree(dirPath, report, () => watchers.get(dirPath) === close && watchers.delete(dirPath))
      watchers.set(dirPath, close)
    } catch {
      // A folder that can't be watched reports nothing.
    }
  })
  const unwatch = (dirPath: string) => {
    watchers.get(dirPath)?.()
    watchers.delete(dirPath)
  }
  // Only the main window is told of changes: no other may end that.
  router.handle(fs.unwatch, ({ win }, dirPath) => {
    if (win === mainWindow()) unwatch(dirPath)
  })
  atShutdown('watcher', () => [...watchers.keys()].forEach(unwatch))
}

type FsHost = Pick<Host, 'router' | 'files' | 'mainWindow' | 'atShutdown'>

/** Plain file access inside the allowed folders, and watchers. */
export function registerFsHandlers(host: FsHost): void {
  const { router, atShutdown } = host
  const { allowedPaths, libraryWatchers } = host.files
  const require = requireAllowed(allowedPaths)
  registerReading(router, require, allowedPaths)
  registerChanging(router, require, host.files)
  registerPlainWatchers(host)
  registerLibraryWatchers(host)
  atShutdown('watcher', () => libraryWatchers.closeAll())
  router.handle(desktopApi.fs.addAllowedPath, (_from, dirPath) => {
    if (allowedPaths.registerAllowedPath(dirPath)) allowedPaths.persistAllowedPaths()
  })
}
