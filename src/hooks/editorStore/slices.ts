import type { EditorState, SliceCreator } from './state.ts'

/** One line per slice. */
export const sliceCreators: readonly SliceCreator<Partial<EditorState>>[] = []
