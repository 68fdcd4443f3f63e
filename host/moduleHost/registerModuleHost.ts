import { moduleHostApi as api } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import { sendIfAlive } from '../ipc/router.ts'
import { listInstalledModules, type InstalledModule } from './installedModules.ts'
import { getConfigDir } from './instanceFiles.ts'
import { ModuleHostService } from './ModuleHostService.ts'

export function registerModuleHost({ router, files, launch, mainWindow, atShutdown }: Host): void {
  // Packages don't come or go while the program runs.
  let installed: Promise<InstalledModule[]> | undefined
  const service = new ModuleHostService({
    configDir: () => getConfigDir(files.workspaceRoot.getWorkspaceRootMain()),
    secrets: files.secrets,
    listModules: () => (installed ??= listInstalledModules(launch)),
    onAdded: (entry) => sendIfAlive(mainWindow(), api.onInstanceAdded, entry),
    onUpdated: (entry) => sendIfAlive(mainWindow(), api.onInstanceUpdated, entry),
    onRemoved: (instanceId) => sendIfAlive(mainWindow(), api.onInstanceRemoved, instanceId),
  })
  router.handle(api.listInstances, () => service.listInstances())
  router.handle(api.getAvailableModules, () => service.getAvailableModules())
  router.handle(api.addInstance, (_from, config) => service.addInstance(config))
  router.handle(api.removeInstance, (_from, instanceId) => service.removeInstance(instanceId))
  router.handle(api.updateConfig, (_from, instanceId, settings) => service.updateConfig(instanceId, settings))
  router.handle(api.executeAction, (_from, ...asked) => service.executeAction(...asked))
  atShutdown('module host', () => service.shutdown())
  void service.load()
}
