import { readRecord } from '../../storage/readRecord.ts'
import type { StorageBackend } from '../../storage/storageBackend.ts'
import { ProjectPaths } from '../projectLayout.ts'

async function relocate(backend: StorageBackend, from: string, to: string): Promise<void> {
  const old = await readRecord(backend, from)
  if (old.state !== 'ok' || (await backend.fileExists(to))) return
  await backend.writeJSON(to, old.value)
  await backend.deleteFile(from)
}

/**
 * Moves settings files of the older layout to their place. Run it before anything else reads the folder: the media
 * list that a reader would make finds the old one's place taken.
 */
export async function migrateProjectStorage(backend: StorageBackend): Promise<void> {
  const step = async (what: string, work: () => Promise<void>) => {
    try {
      await work()
    } catch (error) {
      console.warn(`[migrateProjectStorage] ${what} skipped (non-fatal):`, error)
    }
  }
  const { LEGACY_SWATCHES_JSON, SWATCHES_JSON, LEGACY_ASSET_MANIFEST, ASSET_MANIFEST, BRANDS_JSON } = ProjectPaths
  await step('swatches.json relocation', () => relocate(backend, LEGACY_SWATCHES_JSON, SWATCHES_JSON))
  await step('asset manifest relocation', () => relocate(backend, LEGACY_ASSET_MANIFEST, ASSET_MANIFEST))
  await step('brands.json initialization', async () => {
    if (!(await backend.fileExists(BRANDS_JSON))) await backend.writeJSON(BRANDS_JSON, { brands: [] })
  })
}
