import { create } from 'zustand'

export type ThemeDialog =
  | { kind: 'new' }
  /** For the open file, or for one that is presented. */
  | { kind: 'switch'; fileId?: string }
  | { kind: 'save-as' }
  | { kind: 'manage' }
  | { kind: 'templates' }
  | { kind: 'role'; slideId: string }

/** The one dialog about themes that is open. */
export const useThemeDialog = create<{ dialog: ThemeDialog | null }>()(() => ({ dialog: null }))
export const themeDialogs = {
  open: (dialog: ThemeDialog): void => useThemeDialog.setState({ dialog }),
  close: (): void => useThemeDialog.setState({ dialog: null }),
}
