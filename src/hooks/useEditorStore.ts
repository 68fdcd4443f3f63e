import { create } from 'zustand'
import { joinProjectPorts } from '../services/projectFolder/project/projectPorts.ts'
import { registerEditorStore } from './collabDocument/editorStoreBridge.ts'
import { initialCoreFields } from './editorStore/coreFields.ts'
import { sliceCreators } from './editorStore/slices.ts'
import type { EditorState } from './editorStore/state.ts'
import { watchEdits } from './saving/editWatch.ts'
import { isFileContentConfirmed } from './saving/loadedFiles.ts'

/** The editor window's one application store. Output windows never load it. */
export const useEditorStore = create<EditorState>()((set, get) =>
  sliceCreators.reduce<EditorState>(
    (state, createSlice) => Object.assign(state, createSlice(set, get)),
    initialCoreFields() as EditorState,
  ),
)
// Before anything else can use the store: opening a file binds its document to it.
registerEditorStore(useEditorStore)
watchEdits(useEditorStore)
joinProjectPorts({ isFileContentConfirmed })

declare global {
  /** Read by the error log to describe the editor at a crash. */
  var __editorStore: typeof useEditorStore | undefined
}
globalThis.__editorStore = useEditorStore
