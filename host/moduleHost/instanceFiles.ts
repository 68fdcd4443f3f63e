import { mkdir, readdir, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord } from '../../src/model/equality.ts'
import { writeFileWhole } from '../files/moveAndCopy.ts'
import { inPathOrder } from '../files/pathOrder.ts'
import type { SecretsFile } from '../secretsFile.ts'

export interface StoredInstance {
  instanceId: string
  moduleId: string
  label: string
  enabled: boolean
  config: Record<string, unknown>
  /** The last of its module's upgrades that the settings went through; absent before its first start. */
  lastUpgradeIndex?: number
}

export const isInstanceId = (id: unknown): id is string => typeof id === 'string' && /^[a-z\d][\w-]{0,63}$/i.test(id)
export const getConfigDir = (workspaceRoot: string): string => join(workspaceRoot, 'config', 'modules')
const secretsKey = (instanceId: string) => `module:${instanceId}`

/** One file in the workspace for each instance; its passwords stay on this computer. */
export function createInstanceFiles(folder: string, secrets: Pick<SecretsFile, 'read' | 'change'>) {
  const pathOf = (instanceId: string) => join(folder, `${instanceId}.json`)
  async function read(instanceId: string): Promise<StoredInstance[]> {
    try {
      const stored = JSON.parse(await readFile(pathOf(instanceId), 'utf8')) as Partial<StoredInstance>
      const { moduleId, label, enabled, config } = stored
      if (typeof moduleId !== 'string') throw new Error('It names no module.')
      const name = typeof label === 'string' && label ? label : moduleId
      return [
        {
          ...stored,
          instanceId,
          moduleId,
          label: name,
          enabled: enabled === true,
          config: isRecord(config) ? config : {},
        },
      ]
    } catch (error) {
      console.warn(`[ModuleHost] ${pathOf(instanceId)} can't be read, and is left as it is:`, error)
      return []
    }
  }
  return {
    async list(): Promise<StoredInstance[]> {
      const names = (await readdir(folder).catch(() => [])).filter((name) => name.endsWith('.json'))
      return (
        await Promise.all(
          names
            .map((name) => name.slice(0, -5))
            .filter(isInstanceId)
            .map(read),
        )
      ).flat()
    },
    write: (instance: StoredInstance): Promise<void> =>
      inPathOrder([pathOf(instance.instanceId)], async () => {
        await mkdir(folder, { recursive: true })
        await writeFileWhole(pathOf(instance.instanceId), Buffer.from(JSON.stringify(instance, null, 2)))
      }),
    async remove(instanceId: string): Promise<void> {
      await inPathOrder([pathOf(instanceId)], () => rm(pathOf(instanceId), { force: true }))
      if (secrets.read()[secretsKey(instanceId)]) secrets.change(secretsKey(instanceId), undefined)
    },
    readSecrets(instanceId: string): Record<string, unknown> {
      const stored = secrets.read()[secretsKey(instanceId)]
      return isRecord(stored) ? stored : {}
    },
    writeSecrets: (instanceId: string, values: Record<string, unknown>): void =>
      secrets.change(secretsKey(instanceId), values),
  }
}
export type InstanceFiles = ReturnType<typeof createInstanceFiles>
