import { isRecord } from '../../model/equality.ts'
import { SettingsRegistry } from '../../services/app/settingsRegistry.ts'
import type { FilePointer } from '../../services/playlists/libraryFiles.ts'

interface PublishedEntry extends FilePointer {
  presentationId: string
  name?: string
  publishedAt: number
}
const isEntry = (value: unknown): value is PublishedEntry =>
  isRecord(value) && typeof value['fileId'] === 'string' && typeof value['presentationId'] === 'string'

/** Which object of the service each file was published as, so that sending it again updates it. */
const registry = new SettingsRegistry<{ published: PublishedEntry[] }>({
  fileName: 'published-content.json',
  owner: 'publishedContentStore',
  createSeed: () => ({ published: [] }),
  parse: (value) =>
    isRecord(value) && Array.isArray(value['published'])
      ? { ...value, published: value['published'].filter(isEntry) }
      : null,
})
/** What could not be written holds for this run all the same. */
const unsaved: PublishedEntry[] = []

/** A copied project has the same file ids: it must not take over what the original published. */
const findEntry = (entries: PublishedEntry[], { fileId, projectId }: FilePointer) =>
  entries.find((one) => one.fileId === fileId && one.projectId === projectId) ??
  entries.find((one) => one.fileId === fileId && !one.projectId)

export const findPublishedId = async (file: FilePointer): Promise<string | null> =>
  findEntry([...unsaved, ...(await registry.load()).published], file)?.presentationId ?? null

export async function rememberPublishedId(
  { fileId, projectId }: FilePointer,
  presentationId: string,
  name: string,
): Promise<void> {
  const entry = { fileId, projectId, presentationId, name, publishedAt: Date.now() }
  try {
    await registry.change((known) => {
      const before = findEntry(known.published, entry)
      return { ...known, published: [...known.published.filter((one) => one !== before), entry] }
    })
  } catch (error) {
    console.warn('[publishedContentStore] could not save the published-id mapping:', error)
    unsaved.unshift(entry)
  }
}
