import { create } from 'zustand'

export type ReuseAction = 'cancel' | 'add-new-copy' | 'refresh' | 'use-existing'
export type DocumentDialog =
  | { kind: 'import' | 'library' | 'dropbox' | 'planning-center' }
  | { kind: 'drive'; mode: 'open' | 'save' }
  | { kind: 'reuse'; docTitle: string; resolve: (action: ReuseAction) => void }

/** The one dialog about documents that is open. */
export const useDocumentDialog = create<{ dialog: DocumentDialog | null }>()(() => ({ dialog: null }))
export const documentDialogs = {
  open: (dialog: DocumentDialog): void => useDocumentDialog.setState({ dialog }),
  close: (): void => useDocumentDialog.setState({ dialog: null }),
}
