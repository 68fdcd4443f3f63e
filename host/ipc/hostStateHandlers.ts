import { setTimeout as wait } from 'node:timers/promises'
import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import { sendIfAlive } from './router.ts'

const keyringPatienceMs = 3000

type StateHost = Pick<Host, 'router' | 'files' | 'mainWindow'>

/** Shared projects that the new workspace holds would be listed twice. */
async function pauseSwallowedProjects({ files, mainWindow }: StateHost, root: string): Promise<void> {
  const changed = await files.sharedProjects.revalidate(root)
  if (changed.length) sendIfAlive(mainWindow(), desktopApi.sharedProjects.onAvailability, files.sharedProjects.state())
}

/** Secrets and the workspace folder, which pages own and the host keeps. */
export function registerHostStateHandlers(host: StateHost): void {
  const { router, files } = host
  const { secrets, workspace } = desktopApi
  router.handle(secrets.read, async ({ win }) => {
    await files.secrets.unlocked()
    return files.secrets.readFor(win)
  })
  router.handle(secrets.write, async ({ win }, data) => {
    // Nobody may answer a locked keyring. What is written without it is sealed as soon as it opens.
    await Promise.race([files.sealer.ready(), wait(keyringPatienceMs, undefined, { ref: false })])
    files.secrets.writeFrom(win, data)
  })
  router.handle(workspace.getRoot, () => files.workspaceRoot.getWorkspaceRootMain())
  router.handle(workspace.setRoot, async (_from, root) => {
    if (typeof root !== 'string' || !root) return
    await files.workspaceRoot.setWorkspaceRootMain(root)
    await pauseSwallowedProjects(host, root).catch((error: unknown) => console.warn('[sharedProjects]', error))
  })
}
