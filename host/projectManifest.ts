import { readdir } from 'node:fs/promises'
import { isJunkName } from '../src/services/projectFolder/junkNames.ts'

/** The manifest among a folder's entry names; null when the folder is no project. */
export function findManifestFilename(names: string[]): string | null {
  if (names.includes('project.hesk')) return 'project.hesk'
  const others = names.filter((name) => name.endsWith('.hesk') && !isJunkName(name))
  return others.sort()[0] ?? null
}

/** Also false for a folder that can't be read. */
export const isProjectFolder = async (path: string): Promise<boolean> =>
  findManifestFilename(await readdir(path).catch(() => [])) !== null
