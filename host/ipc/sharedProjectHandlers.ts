import { desktopApi } from '../../bridge/contract.ts'
import type { AllowedPaths } from '../allowedPaths.ts'
import type { LibraryWatchers } from '../libraryWatchers.ts'
import type { SharedProjectProbes } from '../sharedProjectProbes.ts'
import type { SharedProjectRegistry } from '../sharedProjects.ts'
import type { Win } from '../shell/shell.ts'
import { sendIfAlive, type Router } from './router.ts'

export interface SharedProjectHandlerOptions {
  router: Router
  registry: SharedProjectRegistry
  probes: SharedProjectProbes
  allowedPaths: AllowedPaths
  libraryWatchers: LibraryWatchers
  getMainWindow: () => Win | null
}

/** Project folders outside the workspace. Their folders join the allowed ones, for this run, at once. */
export function registerSharedProjectHandlers(options: SharedProjectHandlerOptions): void {
  const { router, registry, probes, allowedPaths, libraryWatchers, getMainWindow } = options
  const { sharedProjects } = desktopApi

  const changeAllowed = ({ add = [], remove = [] }: { add?: string[]; remove?: string[] }) => {
    const removed = remove.filter((path) => allowedPaths.unregisterAllowedPath(path))
    const added = add.filter((path) => allowedPaths.registerAllowedPath(path))
    if (removed.length || added.length) allowedPaths.persistAllowedPaths()
  }
  const probeAndPush = () => {
    void probes.refreshAvailability().then(() => {
      sendIfAlive(getMainWindow(), sharedProjects.onAvailability, registry.state())
    })
  }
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
  router.handle(sharedProjects.forget, async (_from, id) => {
    const forgotten = registry.forget(id)
    if (forgotten) {
      changeAllowed({ remove: [forgotten.path] })
      await libraryWatchers.stop(id)
    }
    return { ok: forgotten !== null, state: registry.state() }
  })
  router.handle(sharedProjects.forgetGroup, async (_from, parentFolder) => {
    const removed = registry.forgetGroup(parentFolder)
    changeAllowed({ remove: removed.map(({ path }) => path) })
    for (const { id } of removed) await libraryWatchers.stop(id)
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
