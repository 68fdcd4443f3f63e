import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import { sendIfAlive } from './router.ts'

/** Project folders outside the workspace. Their folders are allowed from here on, without being saved as such. */
export function registerSharedProjectHandlers(
  host: Pick<Host, 'router' | 'files' | 'mainWindow' | 'atShutdown'>,
): void {
  const { router, mainWindow, atShutdown } = host
  const { allowedPaths, libraryWatchers, sharedProjects: registry, sharedProjectProbes: probes } = host.files
  const { sharedProjects } = desktopApi

  const changeAllowed = ({ add = [], remove = [] }: { add?: string[]; remove?: string[] }) => {
    const removed = remove.filter((path) => allowedPaths.unregisterAllowedPath(path))
    const added = add.filter((path) => allowedPaths.registerAllowedPath(path))
    if (removed.length || added.length) allowedPaths.persistAllowedPaths()
  }
  const probeAndPush = () => {
    void probes.refreshAvailability().then(() => {
      sendIfAlive(mainWindow(), sharedProjects.onAvailability, registry.state())
    })
  }
  probes.startAvailabilityWatchdog((state) => sendIfAlive(mainWindow(), sharedProjects.onAvailability, state))
  atShutdown('shared-project probe', () => probes.shutdownSharedProjects())
  for (const { path } of registry.enabled()) allowedPaths.registerAllowedPath(path)

  router.handle(sharedProjects.list, () => registry.state())
  router.handle(sharedProjects.register, async (_from, absolutePath, parentFolder) => {
    const answer = await registry.registerSharedProject(absolutePath, parentFolder)
    if (!answer.ok) return answer
    changeAllowed({ add: [answer.project.path] })
    probeAndPush()
    return { ...answer, state: registry.state() }
  })
  router.handle(sharedProjects.registerFolder, async (_from, absolutePath) => {
    const answer = await registry.registerFolderOfProjects(absolutePath)
    if (!answer.ok) return answer
    changeAllowed({ add: [answer.parentFolder, ...answer.registered.map(({ path }) => path)] })
    probeAndPush()
    return { ...answer, state: registry.state() }
  })
  router.handle(sharedProjects.reconnect, async (_from, id, newPath) => {
    const answer = await registry.reconnectSharedProject(id, newPath)
    if (!answer.ok) return answer
    const { project, formerPath } = answer
    changeAllowed({ remove: [formerPath], add: [project.path] })
    probeAndPush()
    return { ok: true as const, project, state: registry.state() }
  })
  router.handle(sharedProjects.forget, (_from, id) => {
    const forgotten = registry.forget(id)
    if (forgotten) {
      changeAllowed({ remove: [forgotten.path] })
      libraryWatchers.stop(id)
    }
    return { ok: forgotten !== null, state: registry.state() }
  })
  router.handle(sharedProjects.forgetGroup, (_from, parentFolder) => {
    const removed = registry.forgetGroup(parentFolder)
    changeAllowed({ remove: removed.map(({ path }) => path) })
    for (const { id } of removed) libraryWatchers.stop(id)
    return { removed, state: registry.state() }
  })
  router.handle(sharedProjects.setLabel, (_from, id, label) => ({
    ok: registry.setLabel(id, label),
    state: registry.state(),
  }))
  router.handle(sharedProjects.refresh, async () => {
    await probes.refreshAvailability()
    return registry.state()
  })
  router.handle(sharedProjects.revalidate, async (_from, workspaceRoot) => ({
    changed: await registry.revalidate(workspaceRoot),
    state: registry.state(),
  }))
}
