import { generateUuid } from '../../../model/ids.ts'
import { readRecord } from '../storage/readRecord.ts'
import { storageKey } from '../storage/scopeBackend.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import { ProjectPaths } from './projectLayout.ts'
import { withChangeLock } from './projectPathLock.ts'
import { UnreadableFileError } from './swatchesFile.ts'

export interface NewContentItem {
  type: string
  name: string
  preview?: string
  source?: unknown
  meta?: Record<string, unknown>
}
export interface ContentItem extends NewContentItem {
  id: string
  createdAt: string
}
interface ContentsFile {
  contents: ContentItem[]
  [member: string]: unknown
}

/** What was brought into a project and is no file of it: links, playlists of other programs, hints to their source. */
export class ContentsService {
  /** The back end is the project's own. */
  constructor(private readonly backend: StorageBackend) {}

  async loadContents(): Promise<ContentItem[]> {
    return (await this.read()).contents
  }
  async addContentItems(items: readonly NewContentItem[]): Promise<ContentItem[]> {
    const createdAt = new Date().toISOString()
    const added = items.map((item) => ({ ...item, id: generateUuid(), createdAt }))
    await this.change((contents) => [...contents, ...added])
    return added
  }
  removeContentItem = (id: string): Promise<void> =>
    this.change((contents) => contents.filter((item) => item.id !== id))

  private async read(): Promise<ContentsFile> {
    const found = await readRecord<ContentsFile>(this.backend, ProjectPaths.CONTENTS_JSON)
    // Taken for an empty list, it would be written over.
    if (found.state === 'unreadable') throw new UnreadableFileError(ProjectPaths.CONTENTS_JSON)
    const file = found.state === 'ok' ? found.value : null
    return { ...file, contents: Array.isArray(file?.contents) ? file.contents : [] }
  }
  private change(edit: (contents: ContentItem[]) => ContentItem[]): Promise<void> {
    return withChangeLock(`contents ${storageKey(this.backend, '')}`, async () => {
      const file = await this.read()
      await this.backend.writeJSON(ProjectPaths.CONTENTS_JSON, { ...file, contents: edit(file.contents) })
    })
  }
}
