import type { AvailableModule, ModuleInstance, ModuleSettings, NewModuleInstance } from '../../bridge/moduleRecords.ts'
import type { SecretsFile } from '../secretsFile.ts'
import type { InstalledModule } from './installedModules.ts'
import { createInstanceFiles, isInstanceId, type InstanceFiles, type StoredInstance } from './instanceFiles.ts'
import { RunningInstance } from './RunningInstance.ts'

export interface ModuleHostOptions {
  configDir(): string
  secrets: Pick<SecretsFile, 'read' | 'change' | 'unlocked'>
  listModules(): Promise<InstalledModule[]>
  onAdded(entry: ModuleInstance): void
  onUpdated(entry: ModuleInstance): void
  onRemoved(instanceId: string): void
}

/** Runs the workspace's instances of Companion modules, each in a process of its own. */
export class ModuleHostService {
  private readonly options: ModuleHostOptions
  private readonly instances = new Map<string, RunningInstance>()
  private loaded: { folder: string; files: Promise<InstanceFiles> } | null = null
  private isShutDown = false

  constructor(options: ModuleHostOptions) {
    this.options = options
  }

  /** Those of the workspace that is in use now: the ones of another are ended. */
  load(): Promise<InstanceFiles> {
    const folder = this.options.configDir()
    if (this.loaded?.folder !== folder) this.loaded = { folder, files: this.read(folder, this.loaded?.files) }
    return this.loaded.files
  }
  private async read(folder: string, before: Promise<unknown> | undefined): Promise<InstanceFiles> {
    await before
    await this.closeAll()
    const files = createInstanceFiles(folder, this.options.secrets)
    const found = await files.list()
    // A module that starts without its password would be refused.
    if (found.length) await this.options.secrets.unlocked()
    for (const stored of found) if (!this.isShutDown) this.run(stored, files)
    return files
  }
  private run(stored: StoredInstance, files: InstanceFiles): RunningInstance {
    const instance = new RunningInstance(stored, {
      files,
      findModule: async (id) => (await this.options.listModules()).find(({ moduleId }) => moduleId === id),
      fillVariables: (text) =>
        text.replace(
          /\$\(([^:$)]+):([^)$]+)\)/g,
          (token, label: string, id: string) => this.valueOf(label, id) ?? token,
        ),
      onUpdate: (entry) => this.options.onUpdated(entry),
    })
    this.instances.set(stored.instanceId, instance)
    this.options.onAdded(instance.entry())
    void instance.start()
    return instance
  }
  private valueOf(label: string, variableId: string): string | undefined {
    const { variableValues = {} } = [...this.instances.values()].find(({ stored }) => stored.label === label) ?? {}
    return Object.hasOwn(variableValues, variableId)
      ? (variableValues[variableId] as string | number | undefined)?.toString()
      : undefined
  }
  private async find(instanceId: string): Promise<RunningInstance> {
    await this.load()
    const instance = this.instances.get(instanceId)
    if (!instance) throw new Error('That connection is not there any more.')
    return instance
  }

  async listInstances(): Promise<ModuleInstance[]> {
    await this.load()
    return [...this.instances.values()].map((instance) => instance.entry())
  }
  async getAvailableModules(): Promise<AvailableModule[]> {
    return (await this.options.listModules()).map(({ moduleId, name, version }) => ({ moduleId, name, version }))
  }
  async addInstance({ instanceId, moduleId, label, enabled = true }: NewModuleInstance): Promise<ModuleInstance> {
    const files = await this.load()
    const module = (await this.options.listModules()).find((one) => one.moduleId === moduleId)
    if (!isInstanceId(instanceId) || this.instances.has(instanceId))
      throw new Error('That is no free name for a connection.')
    if (!module) throw new Error('That module is not installed on this computer.')
    const stored = { instanceId, moduleId, label: label || module.name, enabled, config: {} }
    await files.write(stored)
    return this.run(stored, files).entry()
  }
  async removeInstance(instanceId: string): Promise<void> {
    await this.close(await this.find(instanceId))
    await (await this.load()).remove(instanceId)
  }
  async updateConfig(instanceId: string, settings: Partial<ModuleSettings>): Promise<void> {
    await (await this.find(instanceId)).update(settings)
  }
  async executeAction(instanceId: string, actionId: string, options: Record<string, unknown>): Promise<void> {
    await (await this.find(instanceId)).executeAction(actionId, options)
  }

  private async close(instance: RunningInstance): Promise<void> {
    this.instances.delete(instance.stored.instanceId)
    await instance.close()
    this.options.onRemoved(instance.stored.instanceId)
  }
  private closeAll = () => Promise.all([...this.instances.values()].map((instance) => this.close(instance)))
  async shutdown(): Promise<void> {
    this.isShutDown = true
    await this.closeAll()
  }
}
