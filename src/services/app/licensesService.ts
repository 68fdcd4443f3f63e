import { isRecord } from '../projectFolder/model/equality.ts'
import {
  getSettingsFilePath,
  getWorkspaceRoot,
  onWorkspaceRootChanged,
  readWorkspaceSettingsFile,
} from './workspaceRoot.ts'

export interface ChurchLicenses {
  /** The number under which songs may be printed. */
  ccli?: string
}
const fileName = 'licenses.json'

let held: Promise<ChurchLicenses> | null = null
onWorkspaceRootChanged(() => (held = null))

function parseLicenses(bytes: Uint8Array, root: string): ChurchLicenses {
  try {
    const value: unknown = JSON.parse(new TextDecoder().decode(bytes))
    if (isRecord(value)) return typeof value.ccli === 'string' ? { ccli: value.ccli.trim() } : {}
  } catch {
    // Told below.
  }
  const path = getSettingsFilePath(root, fileName)
  console.warn(`[licensesService] ${path} is malformed — treating it as empty without overwriting it.`)
  return {}
}

async function read(): Promise<ChurchLicenses> {
  const fs = globalThis.desktopAPI?.fs
  if (!fs) return {}
  const root = await getWorkspaceRoot()
  const bytes = await readWorkspaceSettingsFile((path) => fs.readFile(path), root, fileName)
  return bytes ? parseLicenses(bytes, root) : {}
}

/** Never fails: without a number, no licence line is printed. */
export const loadLicenses = (): Promise<ChurchLicenses> => (held ??= read().catch(() => ({})))

export async function saveLicenses(licenses: ChurchLicenses): Promise<void> {
  const bytes = new TextEncoder().encode(JSON.stringify(licenses, null, 2))
  await globalThis.desktopAPI?.fs.writeFile(getSettingsFilePath(await getWorkspaceRoot(), fileName), bytes)
  held = Promise.resolve(licenses)
}
