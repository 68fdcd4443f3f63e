import {
  chmod,
  constants,
  copyFile,
  cp,
  lstat,
  mkdir,
  readdir,
  realpath,
  rename,
  rm,
  stat,
  writeFile,
} from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { randomBase36 } from '../../src/model/ids.ts'
import { isForeignLink } from '../projectLinks.ts'
import { flushToDisk } from './flushToDisk.ts'
import { sweepLeftovers } from './leftovers.ts'
import { inPathOrder } from './pathOrder.ts'

export const temporarySibling = (path: string): string =>
  join(dirname(path), `.${basename(path)}.tmp-${randomBase36(8)}`)

/** Fills a file or folder beside its place and then puts it there whole; what fails on the way leaves nothing. */
export async function placeWhole(
  target: string,
  fill: (temporary: string) => Promise<void>,
  place: (temporary: string) => Promise<void>,
): Promise<void> {
  const temporary = temporarySibling(target)
  try {
    await mkdir(dirname(target), { recursive: true })
    await sweepLeftovers(dirname(target))
    await fill(temporary)
    await place(temporary)
  } catch (error) {
    await rm(temporary, { recursive: true, force: true }).catch(() => {})
    throw error
  }
}

/** A copy-on-write clone where the disk can do it. */
export async function copyToDisk(source: string, target: string): Promise<void> {
  await copyFile(source, target, constants.COPYFILE_FICLONE)
  await flushToDisk(target)
}
/** Replaces the target only once all bytes are there. */
export const copyFileWhole = (source: string, target: string): Promise<void> =>
  placeWhole(
    target,
    (temporary) => copyToDisk(source, temporary),
    (temporary) => inPathOrder([target], () => rename(temporary, target)),
  )

/** Leads links to their file, and keeps an existing file's rights. One that leads out of its project gives way. */
export async function writeFileWhole(path: string, data: Uint8Array): Promise<void> {
  const isForeign = await isForeignLink(path)
  const target = isForeign ? path : await realpath(path).catch(() => path)
  const mode = isForeign ? undefined : (await stat(target).catch(() => null))?.mode
  await placeWhole(
    target,
    (temporary) => writeFile(temporary, data, { flush: true, mode }),
    (temporary) => rename(temporary, target),
  )
}

const foldName = (path: string) => path.normalize('NFC').toLowerCase()

/** True when both paths lead to one file and differ in their spelling alone. */
async function isRespelling(from: string, to: string): Promise<boolean> {
  if (foldName(from) !== foldName(to)) return false
  const [old, taken] = await Promise.all([lstat(from), lstat(to)])
  return old.dev === taken.dev && old.ino === taken.ino
}
const isThere = (path: string) =>
  lstat(path).then(
    () => true,
    () => false,
  )

const copyOptions = { recursive: true, verbatimSymlinks: true, mode: constants.COPYFILE_FICLONE }

/** Renames a file or folder, also to another volume, and never over something else. */
export async function renameWithoutLoss(from: string, to: string): Promise<void> {
  if (!(await isThere(from))) throw new Error(`Cannot rename: "${from}" does not exist`)
  if ((await isThere(to)) && !(await isRespelling(from, to))) throw new Error(`Cannot rename: "${to}" already exists`)
  try {
    await rename(from, to)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error
    await placeWhole(
      to,
      async (temporary) => {
        await cp(from, temporary, copyOptions)
        await flushToDisk(temporary)
      },
      (temporary) => rename(temporary, to),
    )
    await rm(from, { recursive: true })
  }
}

/** Moves a file over whatever file is at the target. `check` may refuse when its turn has come. */
export async function moveFile(source: string, target: string, check?: () => Promise<void>): Promise<void> {
  const moved = await inPathOrder([source, target], async () => {
    await check?.()
    await mkdir(dirname(target), { recursive: true })
    return rename(source, target).then(
      () => true,
      () => false,
    )
  })
  if (moved) return
  await copyFileWhole(source, target)
  await rm(source)
}

/** Packs and themes arrive read-only; their copies belong to the user. Links are left alone: they lead elsewhere. */
async function makeWritable(path: string): Promise<void> {
  const entry = await lstat(path)
  if (entry.isSymbolicLink()) return
  await chmod(path, entry.isDirectory() ? 0o755 : 0o644)
  if (!entry.isDirectory()) return
  await Promise.all((await readdir(path)).map((name) => makeWritable(join(path, name)).catch(() => {})))
}

export async function copyDirectory(source: string, target: string): Promise<void> {
  const copy = async (to: string) => {
    await cp(source, to, copyOptions)
    await makeWritable(to).catch(() => {})
  }
  // A folder that is there already takes the copy in; a new one appears only when it is complete.
  if (await isThere(target)) return copy(target)
  await placeWhole(target, copy, (temporary) => inPathOrder([target], () => rename(temporary, target)))
}

export async function isFolder(path: string): Promise<boolean> {
  return stat(path).then(
    (entry) => entry.isDirectory(),
    () => false,
  )
}
