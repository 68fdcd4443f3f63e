import { mkdir, open, stat, unlink } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import { desktopApi } from '../../bridge/contract.ts'
import { ACCESS_DENIED } from '../allowedPaths.ts'
import { packProject } from '../archive/packProject.ts'
import { listEntries, readEntry, unpackEntries } from '../archive/unzip.ts'
import { zipFolder } from '../archive/zipFolder.ts'
import type { Host } from '../host.ts'
import { pause } from '../pause.ts'
import { putFile, type SendRequest } from '../net/putFile.ts'
import type { Sender } from '../shell/shell.ts'
import { sendIfAlive } from './router.ts'

type ArchiveHost = Pick<Host, 'router' | 'files' | 'shell' | 'mainWindow' | 'warnBeforeClosing' | 'atShutdown'>

const lastNumber = 9999
const saveFilters = [
  { name: 'PDF Document', extensions: ['pdf'] },
  { name: 'ZIP Archive', extensions: ['zip'] },
]

/** "slides.pdf", then "slides-1.pdf" and so on. A dot at the beginning starts no extension. */
function* freeNames(filename: string): Generator<string> {
  const dot = filename.lastIndexOf('.')
  const [base, extension] = dot > 0 ? [filename.slice(0, dot), filename.slice(dot)] : [filename, '']
  yield filename
  for (let number = 1; number <= lastNumber; number += 1) yield `${base}-${number}${extension}`
}

async function writeUnderFreeName(directory: string, filename: string, bytes: Uint8Array) {
  await mkdir(directory, { recursive: true })
  for (const finalFilename of freeNames(filename)) {
    const finalPath = join(directory, finalFilename)
    const file = await open(finalPath, 'wx').catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'EEXIST') return null
      throw error
    })
    if (!file) continue
    try {
      await file.writeFile(bytes)
      await file.sync()
      return { finalPath, finalFilename }
    } catch (error) {
      // A full disk must not leave half a document under a good name.
      await unlink(finalPath).catch(() => {})
      throw error
    } finally {
      await file.close()
    }
  }
  throw new Error('Could not find a free filename')
}

async function upload(filePath: string, presignedUrl: string, contentType: string | undefined, send?: SendRequest) {
  const { size } = await stat(filePath)
  if (!URL.canParse(presignedUrl)) throw new Error('Invalid presigned URL')
  const address = new URL(presignedUrl)
  if (address.protocol !== 'https:') throw new Error(`Refusing to upload over non-https URL (${address.protocol})`)
  const type = contentType || 'application/octet-stream'
  const { status, body } = await putFile({ filePath, address, size, contentType: type, send })
  if (status < 200 || status > 299)
    throw new Error(`S3 PUT failed (${status}) for ${basename(filePath)}: ${body.slice(0, 500)}`)
  return { ok: true as const, status, bytes: size }
}

/** Whole projects as one file, which with a few videos is larger than a page can hold. */
function registerProjectPackages(host: ArchiveHost, requireAllowed: (...paths: string[]) => void): void {
  const { router } = host
  const { zip } = desktopApi
  const running = new Map<string, AbortController>()
  host.warnBeforeClosing(() => (running.size ? 'A project is still being packed or unpacked.' : null))
  // What they have written so far goes with them.
  host.atShutdown('watcher', async () => {
    for (const controller of running.values()) controller.abort()
    while (running.size) await pause(20)
  })
  type Report = (name: string, share: number) => void
  const run = async <T>({ win }: Sender, target: string, work: (report: Report, signal: AbortSignal) => Promise<T>) => {
    if (running.has(target)) throw new Error('This is being written already.')
    const controller = new AbortController()
    running.set(target, controller)
    try {
      const report: Report = (name, share) => sendIfAlive(win, zip.onProgress, { target, name, share })
      return await work(report, controller.signal)
    } finally {
      running.delete(target)
    }
  }
  router.handle(zip.packProject, (from, request) => {
    requireAllowed(request.outputPath, request.sourceDir)
    return run(from, request.outputPath, (report, signal) => packProject(request, report, signal))
  })
  router.handle(zip.unpack, (from, request) => {
    requireAllowed(request.folder)
    return run(from, request.folder, (report, signal) => unpackEntries(request, report, signal))
  })
  router.listen(zip.cancel, (_from, target) => running.get(target)?.abort())
  // Like a dropped file, a package may lie anywhere; what is written may not.
  router.handle(zip.list, (_from, archivePath) =>
    listEntries(archivePath).catch((error: unknown) => {
      console.warn('[zip:list] not a readable archive:', archivePath, error)
      return null
    }),
  )
  router.handle(zip.readEntry, (_from, archivePath, name) => readEntry(archivePath, name))
}

/** Large results of exports: saved under a free name, packed, or sent to a storage service. */
export function registerArchiveHandlers(host: ArchiveHost, options: { send?: SendRequest } = {}): void {
  const { router, shell, files, mainWindow } = host
  const { allowedPaths, systemFolders } = files
  const requireAllowed = (...paths: string[]) => {
    if (!paths.every((path) => allowedPaths.isPathAllowed(path))) throw new Error(ACCESS_DENIED)
  }
  router.handle(desktopApi.resolveProjectExportsPdfDir, async (_from, projectPath) => {
    requireAllowed(projectPath)
    const folder = join(projectPath, 'exports', 'pdf')
    await mkdir(folder, { recursive: true })
    return folder
  })
  router.handle(desktopApi.getDownloadsDir, () => systemFolders.downloads)
  router.handle(desktopApi.pickSaveLocation, async (_from, { defaultDirectory = '', defaultFilename = '' }) => {
    const parent = mainWindow()
    const defaultPath = join(defaultDirectory, defaultFilename)
    const picked = await shell.dialogs.save({ defaultPath, filters: saveFilters, ...(parent && { parent }) })
    if (!picked) return null
    const directory = dirname(resolve(picked))
    if (allowedPaths.registerAllowedPath(directory)) allowedPaths.persistAllowedPaths()
    return { directory, filename: basename(picked) }
  })
  router.handle(desktopApi.writeFileToDir, (_from, { directory, filename, bytes }) => {
    requireAllowed(join(directory, filename))
    return writeUnderFreeName(directory, filename, bytes)
  })
  router.handle(desktopApi.zip.createFromDir, (_from, request) => {
    requireAllowed(request.outputPath, request.sourceDir)
    return zipFolder(request)
  })
  registerProjectPackages(host, requireAllowed)
  router.handle(desktopApi.submission.uploadFileToS3, (_from, { filePath, presignedUrl, contentType }) => {
    requireAllowed(filePath)
    return upload(filePath, presignedUrl, contentType, options.send)
  })
}
