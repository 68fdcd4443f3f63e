import { generateUuid } from './ids.ts'
import type { DocumentFile, EditorDocument } from './records.ts'

/** Files hold ISO text; older ones may hold milliseconds, as a number or as text. */
function readStoredTime(time: unknown): number | undefined {
  if (typeof time === 'number') return Number.isFinite(time) ? time : undefined
  if (typeof time !== 'string' || !time.trim()) return undefined
  const milliseconds = /^\d+$/.test(time) ? Number(time) : Date.parse(time)
  return Number.isFinite(milliseconds) ? milliseconds : undefined
}
const toStoredTime = (milliseconds: number) => new Date(milliseconds).toISOString()

type SharedFields = Pick<
  DocumentFile,
  | 'songMetadata'
  | 'chordProContent'
  | 'driveFileId'
  | 'driveMimeType'
  | 'driveModifiedTime'
  | 'pageMetadata'
  | 'creationThemeId'
  | 'primaryLanguage'
  | 'languageVariants'
>
/** Null is a value: it says that a document was linked once. */
const given = (source: SharedFields, ...names: (keyof SharedFields)[]): SharedFields =>
  Object.fromEntries(names.filter((name) => source[name] !== undefined).map((name) => [name, source[name]]))

export interface DocumentFileOptions {
  languages: string[]
  /** They are kept in the file only, never in the editor's record. */
  linkedPresentations?: unknown[]
}

export function buildDocumentFile(document: EditorDocument, options: DocumentFileOptions): DocumentFile {
  const { languages, linkedPresentations } = options
  const { driveLastSynced: synced } = document
  return {
    heskVersion: 1,
    id: document.id,
    name: document.name,
    type: 'document',
    createdAt: toStoredTime(document.createdAt),
    updatedAt: toStoredTime(document.updatedAt),
    documentFormat: document.type,
    languages,
    content: document.content,
    ...given(document, 'songMetadata', 'chordProContent'),
    ...(linkedPresentations && { linkedPresentations }),
    ...given(document, 'driveFileId', 'driveMimeType'),
    ...(synced !== undefined && { driveLastSynced: synced === null ? null : toStoredTime(synced) }),
    ...given(document, 'driveModifiedTime', 'pageMetadata', 'creationThemeId', 'primaryLanguage', 'languageVariants'),
  }
}

export function toEditorDocument(file: DocumentFile): EditorDocument {
  const { driveLastSynced: synced } = file
  const createdAt = readStoredTime(file.createdAt) ?? Date.now()
  return {
    id: file.id,
    name: file.name,
    type: file.documentFormat,
    content: file.content,
    createdAt,
    updatedAt: readStoredTime(file.updatedAt) ?? createdAt,
    ...given(file, 'songMetadata', 'chordProContent', 'driveFileId', 'driveMimeType', 'driveModifiedTime'),
    ...given(file, 'pageMetadata', 'creationThemeId', 'primaryLanguage', 'languageVariants'),
    ...(synced !== undefined && { driveLastSynced: readStoredTime(synced) ?? null }),
  }
}

export function createEmptyDocumentFile(name: string, documentFormat: string): DocumentFile {
  const now = new Date().toISOString()
  return {
    heskVersion: 1,
    id: generateUuid(),
    name,
    type: 'document',
    createdAt: now,
    updatedAt: now,
    documentFormat,
    languages: ['en'],
    content: { type: 'doc', content: [{ type: 'paragraph' }] },
  }
}
