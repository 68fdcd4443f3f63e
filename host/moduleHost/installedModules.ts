import { readdir, readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { delimiter, join, resolve } from 'node:path'
import type { AvailableModule } from '../../bridge/moduleRecords.ts'
import type { Launch } from '../launch.ts'

export interface InstalledModule extends AvailableModule {
  manifestPath: string
  entryPath: string
  folder: string
}
interface Manifest {
  id?: string
  name?: string
  version?: string
  runtime?: { api?: string; apiVersion?: string; entrypoint?: string }
}

async function readModule(folder: string): Promise<InstalledModule[]> {
  const manifestPath = join(folder, 'companion', 'manifest.json')
  try {
    const { id, name = id, version = '', runtime = {} } = JSON.parse(await readFile(manifestPath, 'utf8')) as Manifest
    // From its second version on, the kit speaks another language with its host.
    if (!id || !name || runtime.api !== 'nodejs-ipc' || !/^[01]\./.test(runtime.apiVersion ?? '')) return []
    return [
      {
        moduleId: id,
        name,
        version,
        folder,
        manifestPath,
        entryPath: resolve(folder, 'companion', runtime.entrypoint!),
      },
    ]
  } catch {
    return []
  }
}

async function packagesIn(folder: string): Promise<string[]> {
  const names = await readdir(folder).catch(() => [])
  const found = names.map(async (name) =>
    name.startsWith('@') ? packagesIn(join(folder, name)) : [join(folder, name)],
  )
  return (await Promise.all(found)).flat()
}

/**
 * The program's packages that are modules; while it is developed or tested, also the folders that HESK_MODULE_FOLDERS
 * names. An instance's file can only choose among these: a workspace is shared, and must not be able to start code.
 */
export async function listInstalledModules(launch: Pick<Launch, 'programFolder' | 'isDev' | 'isTest'>) {
  const given = launch.isDev || launch.isTest ? (process.env['HESK_MODULE_FOLDERS'] ?? '').split(delimiter) : []
  const kit = createRequire(join(launch.programFolder, 'package.json')).resolve('@companion-module/base/package.json')
  const folders = [...given.filter(Boolean), ...(await packagesIn(resolve(kit, '../../..')))]
  const modules: InstalledModule[] = []
  // One after the other: the host's few threads also carry every save.
  for (const folder of folders) modules.push(...(await readModule(folder)))
  return modules
}
