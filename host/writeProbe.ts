import { unlink, writeFile } from 'node:fs/promises'

/** Whether a file can be made in a folder. Tells more than its rights: shares can be mounted read-only. */
export async function canWriteInto(folder: string): Promise<boolean> {
  const random = Math.random().toString(36).slice(2)
  const path = `${folder}/.heskwritetest-${process.pid}-${Date.now()}-${random}`
  try {
    await writeFile(path, '', { flag: 'wx' })
    await unlink(path)
    return true
  } catch {
    return false
  }
}
