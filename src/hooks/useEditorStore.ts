import { createStore, useStore, type StoreApi, type UseBoundStore } from 'zustand'
import { joinProjectPorts } from '../services/projectFolder/project/projectPorts.ts'
import { registerEditorStore } from './collabDocument/editorStoreBridge.ts'
import { initialCoreFields } from './editorStore/coreFields.ts'
import { sliceCreators } from './editorStore/slices.ts'
import type { EditorState } from './editorStore/state.ts'
import { watchEdits } from './saving/editWatch.ts'
import { afterUrgentWork } from './editorStore/urgentWork.ts'
import { isFileContentConfirmed } from './saving/loadedFiles.ts'

const store = createStore<EditorState>()((set, get) =>
  sliceCreators.reduce<EditorState>(
    (state, createSlice) => Object.assign(state, createSlice(set, get)),
    initialCoreFields() as EditorState,
  ),
)
/** The window's own screens follow through here, and can be made to wait. */
export const screenStore: StoreApi<EditorState> = { ...store, subscribe: afterUrgentWork(store.subscribe) }
const useBoundStore = (selector: (state: EditorState) => unknown = (state) => state) => useStore(screenStore, selector)

/** The editor window's one application store. Output windows never load it. */
export const useEditorStore = Object.assign(useBoundStore, store) as UseBoundStore<StoreApi<EditorState>>
// Before anything else can use the store: opening a file binds its document to it.
registerEditorStore(useEditorStore)
watchEdits(useEditorStore)
joinProjectPorts({ isFileContentConfirmed })

declare global {
  /** Read by the error log to describe the editor at a crash. */
  var __editorStore: typeof useEditorStore | undefined
}
globalThis.__editorStore = useEditorStore
