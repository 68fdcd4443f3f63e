import type { PlaylistThemes } from '../../../hooks/editorStore/consoleRecords.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'

export const themesOfDeck = (_state: EditorState): PlaylistThemes => ({})
