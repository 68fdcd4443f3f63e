import { flushAutoSaveNow, triggerAutoSave } from '../saving/autoSave.ts'
import { legacyAutoSave } from '../saving/legacyAutoSave.ts'
import { initialSaveFields, projectTarget, saveState, type SaveFields } from '../saving/saveState.ts'
import type { SliceCreator } from './state.ts'

export interface ProjectSlice extends SaveFields {
  projectNameDirty: boolean
  /** After every change of what files hold: the write follows when the changes pause. */
  triggerAutoSave(): void
  /** Completes when everything unsaved was written; `saveStatus` and `lastAutoSaveError` say whether it was. */
  flushAutoSaveNow(): Promise<void>
  setAutoSaveEnabled(enabled: boolean): void
  renameProject(name: string): void
}

export const createProjectSlice: SliceCreator<ProjectSlice> = (set, get) => ({
  ...initialSaveFields(),
  projectNameDirty: false,
  triggerAutoSave: () => triggerAutoSave(get),
  flushAutoSaveNow: () => flushAutoSaveNow(get),
  setAutoSaveEnabled: (autoSaveEnabled) => {
    set({ autoSaveEnabled })
    if (!autoSaveEnabled) legacyAutoSave.cancel()
  },
  renameProject: (name) => {
    set({ currentProjectName: name, projectNameDirty: true })
    saveState.markDirty(projectTarget)
    get().triggerAutoSave()
  },
})
