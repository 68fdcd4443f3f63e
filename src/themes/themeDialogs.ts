import { create } from 'zustand'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import type { Theme } from '../services/themes/themeRecords.ts'

export type ThemeDialog =
  | { kind: 'new' }
  /** For the open file, or for one that is presented. */
  | { kind: 'switch'; fileId?: string }
  /** Without a theme, one is made from another first. */
  | { kind: 'style'; themeId?: string }
  | { kind: 'use-template'; slideId: string }
  | { kind: 'templates' }
  | { kind: 'role'; slideId: string }

/** The one dialog about themes that is open. */
export const useThemeDialog = create<{ dialog: ThemeDialog | null }>()(() => ({ dialog: null }))
export const themeDialogs = {
  open: (dialog: ThemeDialog): void => {
    themeDialogs.close()
    if (dialog.kind !== 'style') useThemeDialog.setState({ dialog })
    else useEditorStore.getState().openThemeStyle({ mode: dialog.themeId ? 'edit' : 'create', themeId: dialog.themeId })
  },
  close: (): void => {
    useThemeDialog.setState({ dialog: null })
    useEditorStore.getState().closeThemeStyle()
  },
}

/** Projects and packs that serve as themes are edited as what they are. */
export const hasEditableStyle = (theme: Theme | null): boolean =>
  !!theme && !theme.missing && !theme.designated && theme.source !== 'download'
