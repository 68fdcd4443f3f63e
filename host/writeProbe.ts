/** Whether a file can be made in a folder. Tells more than its rights: shares can be mounted read-only. */
export async function canWriteInto(files: typeof import('node:fs/promises'), folder: string): Promise<boolean> {
  const random = Math.random().toString(36).slice(2)
  const path = `${folder}/.heskwritetest-${process.pid}-${Date.now()}-${random}`
  try {
    await files.writeFile(path, '', { flag: 'wx' })
    await files.unlink(path)
    return true
  } catch {
    return false
  }
}
