import { create } from 'zustand'
import { registerEditorStore } from './collabDocument/editorStoreBridge.ts'
import { initialCoreFields } from './editorStore/coreFields.ts'
import { sliceCreators } from './editorStore/slices.ts'
import type { EditorState } from './editorStore/state.ts'

/** The editor window's one application store. Output windows never load it. */
export const useEditorStore = create<EditorState>()((set, get) =>
  sliceCreators.reduce<EditorState>(
    (state, createSlice) => Object.assign(state, createSlice(set, get)),
    initialCoreFields() as EditorState,
  ),
)
// Before anything else can use the store: opening a file binds its document to it.
registerEditorStore(useEditorStore)

declare global {
  /** Read by the error log to describe the editor at a crash. */
  var __editorStore: typeof useEditorStore | undefined
}
globalThis.__editorStore = useEditorStore
