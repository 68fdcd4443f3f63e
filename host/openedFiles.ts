import { open, stat } from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import type { OpenedFileRequest } from '../bridge/areas/app.ts'
import { desktopApi, internalApi } from '../bridge/contract.ts'
import type { AllowedPaths } from './allowedPaths.ts'
import type { Host } from './host.ts'
import { openedFileKind, openedFileKindFromBytes } from './openedFileKind.ts'
import { createParkedDelivery } from './parkedDelivery.ts'

const isFile = (path: string) =>
  stat(path).then(
    (found) => found.isFile(),
    () => false,
  )

/** The nearest folder above that is a project. A folder of old versions can look like one. */
export async function findProjectRoot(startFolder: string): Promise<string | null> {
  for (let folder = resolve(startFolder); ; folder = dirname(folder)) {
    if (basename(folder) !== '.hesk-versions' && (await isFile(join(folder, 'project.hesk')))) return folder
    if (dirname(folder) === folder) return null
  }
}

/** Null for a file that can't be read. */
export async function readFirstBytes(path: string, count: number): Promise<Uint8Array | null> {
  try {
    const file = await open(path)
    try {
      const { buffer, bytesRead } = await file.read(new Uint8Array(count), 0, count, 0)
      return buffer.subarray(0, bytesRead)
    } finally {
      await file.close()
    }
  } catch {
    return null
  }
}

function allowFolder(allowedPaths: AllowedPaths, folder: string): void {
  if (allowedPaths.registerAllowedPath(folder)) allowedPaths.persistAllowedPaths()
}

export async function resolveHeskOpen(filePath: string, allowedPaths: AllowedPaths): Promise<OpenedFileRequest> {
  const projectPath = await findProjectRoot(dirname(filePath))
  if (projectPath) allowFolder(allowedPaths, projectPath)
  const firstBytes = await readFirstBytes(filePath, 2)
  return { filePath, projectPath, isZip: openedFileKindFromBytes(filePath, firstBytes) === 'heskproject' }
}

/** Answers the one entry for files from outside, whatever brought them. Files of other kinds are ignored. */
export function registerOpenedFiles({ router, files, mainWindow }: Host): (path: string) => Promise<void> {
  const { allowedPaths } = files
  const pendingHeskFile = createParkedDelivery(internalApi.openHeskFile, 1)
  const pendingHeskProject = createParkedDelivery(internalApi.openHeskProject, 1)

  const deliverHeskFile = async (path: string) => pendingHeskFile.push(await resolveHeskOpen(path, allowedPaths))
  const deliverHeskProject = (path: string) => {
    allowFolder(allowedPaths, dirname(path))
    pendingHeskProject.push(path)
  }
  const deliverOpenedFile = async (path: string) => {
    const kind = openedFileKind(path)
    if (kind === 'hesk') await deliverHeskFile(path)
    if (kind === 'heskproject') deliverHeskProject(path)
  }
  // A second editor shows the same page, but what is opened belongs into the first.
  router.listen(internalApi.openHeskFileSubscribe, ({ win }) => win === mainWindow() && pendingHeskFile.subscribe(win))
  router.listen(
    internalApi.openHeskProjectSubscribe,
    ({ win }) => win === mainWindow() && pendingHeskProject.subscribe(win),
  )
  router.handle(desktopApi.openHeskFilePath, (_from, path) => {
    if (typeof path !== 'string') throw new Error('The path of a file must be a text')
    return deliverOpenedFile(path)
  })
  return deliverOpenedFile
}
