import { slideBearingKinds } from '../../model/fileBuilders.ts'
import { randomBase36 } from '../../model/ids.ts'
import type { FileKind, HeskFile, ProjectFileEntry, ProjectManifest, StoreFile } from '../../model/records.ts'
import type { ProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'

const kinds: ReadonlySet<string> = new Set<FileKind>([...slideBearingKinds, 'document', 'playlist'])
const nameOf = (filename: string) => filename.slice(filename.lastIndexOf('/') + 1).replace(/\.hesk$/i, '')
const createId = (filename: string) => `file_${nameOf(filename).replace(/\s+/g, '_')}_${Date.now()}_${randomBase36(4)}`

function storeFileOf(entry: ProjectFileEntry, content: Partial<HeskFile> | null): StoreFile {
  const { id, type, filename } = entry
  const kind = type ?? content?.type
  return {
    id: id || content?.id || createId(filename),
    name: content?.name || nameOf(filename),
    filename,
    fileType: kind && kinds.has(kind) ? kind : 'design',
    createdAt: Date.now(),
    updatedAt: Date.now(),
    defaultSize: content?.defaultSize ?? { width: 1920, height: 1080 },
  }
}

/** The record of a file before its content is read: without the fields that come from there. */
export const asListed = (file: StoreFile): StoreFile => {
  const { id, name, filename, fileType, createdAt, updatedAt, defaultSize } = file
  return { id, name, filename, fileType, createdAt, updatedAt, defaultSize }
}

/**
 * The project's files as the editor's list holds them. An entry without an id gets the one that its file has: under a
 * new one with every opening, nothing that points at the file would find it again.
 */
export async function listStoreFiles(service: ProjectFileService, manifest: ProjectManifest): Promise<StoreFile[]> {
  const files: StoreFile[] = []
  const ids = new Set<string>()
  let isChanged = false
  for (const entry of manifest.files) {
    const content = entry.id ? null : await service.readFile<HeskFile>(entry.filename).catch(() => null)
    const file = storeFileOf(entry, content)
    // A copy made outside the program has its original's id.
    if (ids.has(file.id)) file.id = createId(file.filename)
    ids.add(file.id)
    files.push(file)
    if (content || entry.id !== file.id) isChanged = service.setManifestFileId(entry.filename, file.id) || isChanged
  }
  if (isChanged) await service.saveManifest().catch(() => {})
  return files
}

/** Lists a file that came into the folder after the project was opened, as a song made for a plan does. Null: none is there. */
export async function adoptProjectFile(
  service: ProjectFileService,
  filename: string,
  known: readonly StoreFile[],
): Promise<StoreFile | null> {
  const { session } = service
  const content = await service.readFile<HeskFile>(filename).catch(() => null)
  if (!content || service.session !== session) return null
  const file = storeFileOf({ filename, type: content.type, order: known.length }, content)
  if (known.some(({ id }) => id === file.id)) file.id = createId(filename)
  service.addFileToManifest(filename, file.fileType, undefined, file.id)
  await service.saveManifest().catch(() => {})
  return service.session === session ? file : null
}
