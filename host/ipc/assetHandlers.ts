import { link, mkdir, readdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { basename, join, relative, resolve, sep } from 'node:path'
import { desktopApi } from '../../bridge/contract.ts'
import { freeName } from '../../src/services/projectFolder/fileNames.ts'
import { pathExists } from '../files/hostVfs.ts'
import { sweepLeftovers } from '../files/leftovers.ts'
import { copyToDisk, temporarySibling } from '../files/moveAndCopy.ts'
import { sha256File } from '../files/sha256File.ts'
import { resolveInsideRoot } from '../pathContainment.ts'
import { readOwnFile } from '../projectLinks.ts'
import type { Router } from './router.ts'

const hasCode = (error: unknown, code: string) => (error as NodeJS.ErrnoException).code === code

/** Puts a finished file at a free name; false when the name is taken, even if it was taken just now. */
async function claimName(temporary: string, target: string): Promise<boolean> {
  try {
    await link(temporary, target)
    await rm(temporary)
    return true
  } catch (error) {
    if (hasCode(error, 'EEXIST')) return false
    if (hasCode(error, 'ENOENT')) throw error
    return claimWithoutLink(temporary, target)
  }
}

/** Memory sticks and many shares know no hard links: an empty file holds the name until the content stands there. */
async function claimWithoutLink(temporary: string, target: string): Promise<boolean> {
  try {
    await writeFile(target, '', { flag: 'wx' })
  } catch (error) {
    if (hasCode(error, 'EEXIST')) return false
    throw error
  }
  await rename(temporary, target).catch(async (error: unknown) => {
    await rm(target, { force: true })
    throw error
  })
  return true
}

type Taken = 'free' | 'same' | 'other'

/** What is at the wanted name, compared with the content to import. */
async function compare(target: string, source: string): Promise<Taken> {
  const existing = await stat(target).catch((error: unknown) => {
    if (hasCode(error, 'ENOENT')) return null
    throw error
  })
  if (!existing) return 'free'
  const wanted = await stat(source)
  if (existing.dev === wanted.dev && existing.ino === wanted.ino) return 'same'
  if (existing.size !== wanted.size) return 'other'
  const [one, other] = await Promise.all([sha256File(target), sha256File(source)])
  return one.hex === other.hex ? 'same' : 'other'
}

interface Import {
  folder: string
  /** Absolute, inside the folder. */
  target: string
  /** Copies or writes the content to a name in the folder that nobody sees. */
  fill: (temporary: string) => Promise<void>
  /** Where the content can be read for a comparison, once `fill` has run or before. */
  source?: string
}

/** Answers the path of the stored file; other content is never replaced. */
async function importAsset({ folder, target, fill, source }: Import): Promise<string> {
  await sweepLeftovers(folder)
  const known = source ? await compare(target, source) : null
  if (known === 'same') return target
  const temporary = temporarySibling(join(folder, basename(target)))
  try {
    await fill(temporary)
    if (known !== 'other') {
      if (await claimName(temporary, target)) return target
      if ((await compare(target, source ?? temporary)) === 'same') return target
    }
    for (const taken = await readdir(folder); ;) {
      const name = freeName(basename(target), taken)
      if (await claimName(temporary, join(folder, name))) return join(folder, name)
      taken.push(name)
    }
  } finally {
    await rm(temporary, { force: true }).catch(() => {})
  }
}

const referenceTo = (folder: string, path: string) => `../assets/${relative(folder, path).split(sep).join('/')}`

/** Media that pages copy into a project's `assets` folder. */
export function registerAssetHandlers({ router }: { router: Router }): void {
  const { asset } = desktopApi
  const assetsOf = (projectPath: string) => resolve(projectPath, 'assets')

  router.handle(asset.import, async (_from, sourcePath, projectPath) => {
    const folder = assetsOf(projectPath)
    await mkdir(folder, { recursive: true })
    const fill = (temporary: string) => copyToDisk(sourcePath, temporary)
    const target = join(folder, basename(sourcePath))
    return referenceTo(folder, await importAsset({ folder, target, fill, source: sourcePath }))
  })
  router.handle(asset.importBuffer, async (_from, projectPath, filename, data) => {
    const folder = assetsOf(projectPath)
    const target = typeof filename === 'string' ? resolveInsideRoot(folder, filename) : null
    if (!target || target === folder) return ''
    await mkdir(folder, { recursive: true })
    const fill = (temporary: string) => writeFile(temporary, data, { flush: true })
    return referenceTo(folder, await importAsset({ folder, target, fill }))
  })
  router.handle(asset.readAsBlob, (_from, assetPath) => readOwnFile(assetPath))
  router.handle(asset.list, (_from, projectPath) => readdir(assetsOf(projectPath)).catch(() => []))
  router.handle(asset.exists, async (_from, projectPath, filename) => {
    const path = typeof filename === 'string' ? resolveInsideRoot(assetsOf(projectPath), filename) : null
    return path !== null && pathExists(path)
  })
}
