import { resolvePdfSaveTarget, saveExport } from '../../exports/index.ts'
import type { SiteCuration } from '../curation/records.ts'

export async function saveCurationFile(curation: SiteCuration): Promise<void> {
  const text = `${JSON.stringify(curation, null, 2)}\n`
  await saveExport(await resolvePdfSaveTarget(null, 'curation.json'), new Blob([text], { type: 'application/json' }))
}
