import type * as Y from 'yjs'
import { jsonValuesEqual } from '../../model/equality.ts'
import type { StoreFile } from '../../model/records.ts'
import type { LogEntry } from './requestLog.ts'

export interface WorkspaceFileEntry {
  id: string
  name: string
  fileType: StoreFile['fileType']
  defaultSize: { width: number; height: number }
  createdAt: number
  updatedAt?: number
}
export interface WorkspaceSnapshot {
  projectId: string | null
  projectName: string | null
  files: WorkspaceFileEntry[]
  /** Whether the relay has told what it knows. */
  synced: boolean
}
export const noWorkspace: WorkspaceSnapshot = Object.freeze({
  projectId: null,
  projectName: null,
  files: [],
  synced: false,
})
export interface HydrationRequestEntry extends LogEntry {
  requestId: string
  fileId: string
}
export interface WorkspaceManifest {
  projectId: string | null
  projectName: string | null
  files: readonly WorkspaceFileEntry[]
}

const textOf = (value: unknown): string => (typeof value === 'string' || typeof value === 'number' ? String(value) : '')

export function readWorkspaceFileEntry(file: Pick<Y.Map<unknown>, 'get'>): WorkspaceFileEntry {
  const updatedAt = file.get('updatedAt') ?? undefined
  return {
    id: textOf(file.get('id')),
    name: textOf(file.get('name')),
    fileType: (file.get('fileType') ?? 'design') as WorkspaceFileEntry['fileType'],
    defaultSize: {
      width: Number(file.get('defaultSizeWidth') ?? 1920),
      height: Number(file.get('defaultSizeHeight') ?? 1080),
    },
    createdAt: Number(file.get('createdAt') ?? 0),
    ...(updatedAt !== undefined && { updatedAt: Number(updatedAt) }),
  }
}
export const fileMapEntries = (file: WorkspaceFileEntry): [string, unknown][] => [
  ['id', file.id],
  ['name', file.name],
  ['fileType', file.fileType],
  ['defaultSizeWidth', file.defaultSize.width],
  ['defaultSizeHeight', file.defaultSize.height],
  ['createdAt', file.createdAt],
  ['updatedAt', file.updatedAt ?? null],
]
/** Of the editor's record of a file, what guests are told. */
export const workspaceFileOf = (file: StoreFile): WorkspaceFileEntry =>
  readWorkspaceFileEntry(
    new Map<string, unknown>([
      ['id', file.id],
      ['name', file.name],
      ['fileType', file.fileType],
      ['defaultSizeWidth', file.defaultSize?.width],
      ['defaultSizeHeight', file.defaultSize?.height],
      ['createdAt', file.createdAt],
      ['updatedAt', file.updatedAt],
    ]),
  )
export const isSameManifest = (held: WorkspaceManifest, given: WorkspaceManifest): boolean =>
  held.projectId === given.projectId &&
  held.projectName === given.projectName &&
  jsonValuesEqual(held.files, given.files)
