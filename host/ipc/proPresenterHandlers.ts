import { mkdir, readdir, readFile, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { desktopApi } from '../../bridge/contract.ts'
import { ACCESS_DENIED } from '../allowedPaths.ts'
import { pathExists } from '../files/hostVfs.ts'
import { writeFileWhole } from '../files/moveAndCopy.ts'
import { afterChangesAt, inPathOrder } from '../files/pathOrder.ts'
import type { Host } from '../host.ts'
import { findProPresenterPort, runForOutput } from '../proPresenter/findPort.ts'

async function probe(url: string, timeoutMs = 2000): Promise<{ ok: boolean; status: number }> {
  try {
    const response = await fetch(url, { signal: AbortSignal.timeout(timeoutMs) })
    await response.body?.cancel()
    return { ok: response.ok, status: response.status }
  } catch {
    return { ok: false, status: 0 }
  }
}

async function detectLibraries(documentsFolder: string) {
  const root = join(documentsFolder, 'ProPresenter', 'Libraries')
  const namesIn = (folder: string) => readdir(folder).catch((): string[] => [])
  const libraries = await Promise.all(
    (await namesIn(root)).toSorted().map(async (name) => {
      const path = join(root, name)
      return { path, name, proCount: (await namesIn(path)).filter((file) => /\.pro$/i.test(file)).length }
    }),
  )
  return libraries.filter(({ proCount }) => proCount > 0)
}

export function registerProPresenterHandlers({ router, files }: Pick<Host, 'router' | 'files'>): void {
  const { proPresenter } = desktopApi
  const requireAllowed = (path: string) => {
    if (!files.allowedPaths.isPathAllowed(path)) throw new Error(ACCESS_DENIED)
  }
  router.handle(desktopApi.probe, (_from, url, timeoutMs) => probe(url, timeoutMs))
  router.handle(proPresenter.checkInstalled, () => pathExists('/Applications/ProPresenter.app'))
  router.handle(proPresenter.detectLibraries, () => detectLibraries(files.systemFolders.documents))
  router.handle(proPresenter.discover, () =>
    findProPresenterPort({
      platform: process.platform,
      run: runForOutput,
      answers: async (port) => (await probe(`http://localhost:${port}/version`, 1000)).ok,
    }),
  )
  router.handle(proPresenter.pathExists, async (_from, path) => {
    await afterChangesAt(path)
    return pathExists(path)
  })
  router.handle(proPresenter.readFile, async (_from, path) => {
    requireAllowed(path)
    await afterChangesAt(path)
    return readFile(path)
  })
  router.handle(proPresenter.writeFile, async (_from, path, data) => {
    requireAllowed(path)
    await inPathOrder([path], async () => {
      await mkdir(dirname(path), { recursive: true })
      await writeFileWhole(path, data)
    })
    return true as const
  })
  router.handle(proPresenter.deleteFile, async (_from, path) => {
    requireAllowed(path)
    await inPathOrder([path], () => rm(path, { force: true }))
    return true as const
  })
}
