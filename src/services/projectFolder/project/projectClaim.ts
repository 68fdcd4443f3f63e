import { foldName } from '../fileNames.ts'
import { folderKey } from '../storage/scopeBackend.ts'

/** Held while a window works on a project's files. */
export interface ProjectClaim {
  release(): void
}
/** A page that was just loaded again may still hold its own for a moment. */
export const claimTiming = { waitMs: 2000 }

/**
 * One window at a time works on a project: two would overwrite each other's files. Null while another window does. The
 * browser takes back what a window held that closed or crashed.
 */
export function claimProject(place: string): Promise<ProjectClaim | null> {
  const locks = globalThis.navigator?.locks as LockManager | undefined
  if (!locks) return Promise.resolve({ release() {} })
  return new Promise((resolve) => {
    let release = () => {}
    const held = new Promise<void>((end) => (release = end))
    const hold = () => {
      resolve({ release })
      return held
    }
    const signal = AbortSignal.timeout(claimTiming.waitMs)
    locks.request(`project ${foldName(place)}`, { signal }, hold).catch((error: unknown) => {
      // Where pages get no locks at all, projects open all the same.
      resolve(signal.aborted ? null : { release() {} })
      if (!signal.aborted) console.warn('[projectClaim] no lock:', error)
    })
  })
}

export const claimFolder = (folder: string): Promise<ProjectClaim | null> => claimProject(folderKey(folder))
export const inUseMessage = (name: string): string => `"${name}" is open in another window. Close it there first.`
