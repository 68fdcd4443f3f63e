import { create } from 'zustand'

export interface FileNameConflictRequest {
  /** Taken by another file. */
  filename: string
  /** Free, for a copy beside it. */
  suggestedRename: string
}
export type FileNameConflictResolution =
  | { action: 'cancel' }
  | { action: 'add-new-copy'; filename: string }
  | { action: 'replace' }
interface Pending extends FileNameConflictRequest {
  resolve: (resolution: FileNameConflictResolution) => void
}

export const useFileNameConflict = create<{ pending: Pending | null }>()(() => ({ pending: null }))

export function resolveFileNameConflict(resolution: FileNameConflictResolution): void {
  const { pending } = useFileNameConflict.getState()
  useFileNameConflict.setState({ pending: null })
  pending?.resolve(resolution)
}
/** Asks what to do about a name that is taken. Whoever asked before gets no as the answer. */
export function promptFileNameConflict(request: FileNameConflictRequest): Promise<FileNameConflictResolution> {
  resolveFileNameConflict({ action: 'cancel' })
  return new Promise((resolve) => useFileNameConflict.setState({ pending: { ...request, resolve } }))
}
