import { readLocal, removeLocal, writeLocal } from '../../services/app/localValues.ts'

const key = 'vty_pending_workspace_root'

/** A workspace that the next start moves to, when the running editor can't. */
export const setPendingWorkspaceRoot = (root: string): void => void writeLocal(key, { root })
export const clearPendingWorkspaceRoot = (): void => removeLocal(key)
export function readPendingWorkspaceRoot(): string | null {
  const root = readLocal<{ root?: unknown } | null>(key)?.root
  return typeof root === 'string' && root ? root : null
}

/** Before anything of a workspace is read. Never fails: the workspace then stays as it was. */
export async function adoptPendingWorkspaceRoot(): Promise<{ switchedTo: string } | null> {
  const root = readPendingWorkspaceRoot()
  if (!root) return null
  // At once: a folder that fails must not be tried at every start.
  clearPendingWorkspaceRoot()
  try {
    const fs = globalThis.desktopAPI?.fs
    await fs?.addAllowedPath(root)
    if (!(await fs?.exists(root))) return null
    const { setWorkspaceRoot } = await import('./setWorkspaceRoot.ts')
    await setWorkspaceRoot(root)
    return { switchedTo: root.split('/').findLast(Boolean) ?? root }
  } catch (error) {
    console.error('[pendingWorkspaceRoot] could not adopt the pending workspace root:', error)
    return null
  }
}
