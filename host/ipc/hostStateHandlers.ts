import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'

/** Secrets and the workspace folder, which pages own and the host keeps. */
export function registerHostStateHandlers({ router, files }: Pick<Host, 'router' | 'files'>): void {
  const { secrets, workspace } = desktopApi
  router.handle(secrets.read, ({ win }) => files.secrets.readFor(win))
  router.handle(secrets.write, ({ win }, data) => files.secrets.writeFrom(win, data))
  router.handle(workspace.setRoot, async (_from, root) => {
    if (typeof root === 'string' && root) await files.workspaceRoot.setWorkspaceRootMain(root)
  })
}
