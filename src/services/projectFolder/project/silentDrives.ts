import { folderKey } from '../storage/scopeBackend.ts'
import { hostFs } from './workspaceFolders.ts'

/** Long enough for a disk that has to spin up first. */
export const driveTiming = { answersWithinMs: 8000 }

/** False when the work doesn't end in time, as on a drive that went silent. What it fails with is the caller's to know. */
export async function endsInTime(work: Promise<unknown>): Promise<boolean> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const silence = new Promise<boolean>((resolve) => {
    timer = setTimeout(() => resolve(false), driveTiming.answersWithinMs)
  })
  const end = work.then(
    () => true,
    () => true,
  )
  return Promise.race([end, silence]).finally(() => clearTimeout(timer))
}

/**
 * Lets this page reach a folder that the user opens. False when its drive says nothing, as one whose network is down; a
 * missing folder is an answer.
 */
export async function reachFolder(folder: string): Promise<boolean> {
  const fs = hostFs()
  if (!fs) return true
  await fs.addAllowedPath(folder).catch(() => {})
  return endsInTime(fs.exists(folder))
}

export const silentDriveMessage = (folder: string): string =>
  `"${folderKey(folder).split('/').at(-1)}" can't be opened: its drive doesn't answer. Check the connection and open it again.`
