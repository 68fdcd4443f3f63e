import type { EditorState } from './editorStore/state.ts'

/** An output is on, or just coming on: the room sees what the editor does. */
export const isShowRunning = ({ ovcWorkspace }: EditorState): boolean =>
  ovcWorkspace?.destinations.some(({ status }) => status === 'armed' || status === 'arming') ?? false
