import { createClipboardSlice } from './clipboardSlice.ts'
import { createDocumentSlice } from './documentSlice.ts'
import { createEditFocusSlice } from './editFocusSlice.ts'
import { createFileHistorySlice } from './fileHistorySlice.ts'
import { createHistorySlice } from './historySlice.ts'
import { createLayerSlice } from './layerSlice.ts'
import { createModeSlice } from './modeSlice.ts'
import { createSelectionSlice } from './selectionSlice.ts'
import { createSlideSlice } from './slideSlice.ts'
import { createStackingSlice } from './stackingSlice.ts'
import type { EditorState, SliceCreator } from './state.ts'

/** One line per slice. */
export const sliceCreators: readonly SliceCreator<Partial<EditorState>>[] = [
  createClipboardSlice,
  createDocumentSlice,
  createEditFocusSlice,
  createFileHistorySlice,
  createHistorySlice,
  createLayerSlice,
  createModeSlice,
  createSelectionSlice,
  createSlideSlice,
  createStackingSlice,
]
