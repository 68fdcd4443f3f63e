import { createDocumentSlice } from './documentSlice.ts'
import { createFileHistorySlice } from './fileHistorySlice.ts'
import { createHistorySlice } from './historySlice.ts'
import { createModeSlice } from './modeSlice.ts'
import { createSlideSlice } from './slideSlice.ts'
import type { EditorState, SliceCreator } from './state.ts'

/** One line per slice. */
export const sliceCreators: readonly SliceCreator<Partial<EditorState>>[] = [
  createDocumentSlice,
  createFileHistorySlice,
  createHistorySlice,
  createModeSlice,
  createSlideSlice,
]
