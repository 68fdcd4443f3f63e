import { errorText } from '../app/errorText.ts'
import { readSettingsFile, settingsPathOf, writeSettingsFile } from '../app/settingsFiles.ts'
import { toastService } from '../app/toastService.ts'
import { onWorkspaceRootChanged } from '../app/workspaceRoot.ts'
import { createSnapshot } from '../collab/snapshot.ts'
import { withKeyLock } from '../projectFolder/project/projectPathLock.ts'
import { UnreadableFileError } from '../projectFolder/project/swatchesFile.ts'
import { parseRecord } from '../projectFolder/storage/readRecord.ts'

const fileName = 'packFavourites.json'
/** Slugs of packs. They belong to the workspace: kept in a project, they would be gone with the next one. */
export const catalogFavourites = createSnapshot<readonly string[]>([])

async function readStored(): Promise<string[] | null> {
  const bytes = await readSettingsFile(fileName)
  if (!bytes) return null
  const slugs = parseRecord<{ slugs?: unknown }>(bytes)?.slugs
  if (!Array.isArray(slugs)) throw new UnreadableFileError(await settingsPathOf(fileName))
  return [...new Set(slugs.filter((slug) => typeof slug === 'string'))]
}

export const loadCatalogFavourites = (): Promise<void> =>
  withKeyLock(fileName, async () => catalogFavourites.set((await readStored()) ?? catalogFavourites.get())).catch(
    () => {},
  )
onWorkspaceRootChanged(() => {
  catalogFavourites.set([])
  void loadCatalogFavourites()
})

export const toggleFavourite = (slug: string): Promise<void> =>
  withKeyLock(fileName, async () => {
    const former = (await readStored()) ?? catalogFavourites.get()
    const slugs = former.includes(slug) ? former.filter((one) => one !== slug) : [...former, slug]
    await writeSettingsFile(fileName, { slugs })
    catalogFavourites.set(slugs)
  }).catch((error: unknown) => toastService.error(`Your favourites were not saved: ${errorText(error)}`))
