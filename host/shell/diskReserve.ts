import { randomBytes } from 'node:crypto'
import { rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { writeFileWhole } from '../files/moveAndCopy.ts'
import { readFreeBytes } from '../files/readFreeBytes.ts'

const reserveBytes = 16 * 1024 ** 2
/** Nobody misses the reserve on a disk with so much room. */
const plentyBytes = 64 * reserveBytes
const reserveFile = (folder: string) => join(folder, 'disk-reserve')

/**
 * Without a few megabytes the browser opens no window and forgets what its pages have stored. On a full disk it gets
 * those that an earlier run has put by. False when there are none.
 */
export async function openDiskReserve(folder: string, freeBytes = readFreeBytes): Promise<boolean> {
  const free = await freeBytes(folder).catch(() => Infinity)
  if (free >= reserveBytes) return true
  console.warn('[shell] The disk is full: nothing can be saved.')
  return rm(reserveFile(folder)).then(
    () => true,
    () => false,
  )
}

/** Puts it by for a later start. Random, since some disks store zeros as nothing. */
export async function fillDiskReserve(folder: string, freeBytes = readFreeBytes): Promise<void> {
  try {
    const kept = await stat(reserveFile(folder)).catch(() => null)
    if (kept?.size === reserveBytes || (await freeBytes(folder)) < plentyBytes) return
    await writeFileWhole(reserveFile(folder), await promisify(randomBytes)(reserveBytes))
  } catch (error) {
    console.warn('[shell] No room was put by for a full disk:', error)
  }
}
