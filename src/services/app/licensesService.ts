import { isRecord } from '../../model/equality.ts'
import { readSettingsFile, settingsPathOf, writeSettingsFile } from './settingsFiles.ts'
import { onWorkspaceRootChanged } from './workspaceRoot.ts'

export interface ChurchLicenses {
  /** The number under which songs may be printed. */
  ccli?: string
}
const fileName = 'licenses.json'

let held: Promise<ChurchLicenses> | null = null
onWorkspaceRootChanged(() => (held = null))

function parseLicenses(bytes: Uint8Array, path: string): ChurchLicenses {
  try {
    const value: unknown = JSON.parse(new TextDecoder().decode(bytes))
    if (isRecord(value)) return typeof value.ccli === 'string' ? { ccli: value.ccli.trim() } : {}
  } catch {
    // Told below.
  }
  console.warn(`[licensesService] ${path} is malformed — treating it as empty without overwriting it.`)
  return {}
}

async function read(): Promise<ChurchLicenses> {
  const bytes = await readSettingsFile(fileName)
  return bytes ? parseLicenses(bytes, await settingsPathOf(fileName)) : {}
}

/** Never fails: without a number, no licence line is printed. */
export const loadLicenses = (): Promise<ChurchLicenses> => (held ??= read().catch(() => ({})))

export async function saveLicenses(licenses: ChurchLicenses): Promise<void> {
  await writeSettingsFile(fileName, licenses)
  held = Promise.resolve(licenses)
}
