import { create } from 'zustand'
import type { NewFileKind } from './newFile.ts'

export type FileDialog =
  | { kind: 'new-file'; fileKind: NewFileKind }
  | { kind: 'new-project' }
  | { kind: 'open-project' }
  | { kind: 'import-project'; path: string }
  | { kind: 'dropbox'; mode: 'open' | 'save' }
  | { kind: 'manifest'; manifest: object }
  | { kind: 'versions'; fileId: string }

/** The one dialog of the file commands that is open. */
export const useFileDialog = create<{ dialog: FileDialog | null }>()(() => ({ dialog: null }))
export const fileDialogs = {
  open: (dialog: FileDialog): void => useFileDialog.setState({ dialog }),
  close: (): void => useFileDialog.setState({ dialog: null }),
}
