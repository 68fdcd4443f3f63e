import type { EditorState } from '../../hooks/editorStore/state.ts'

export type TextEdit = 'cut' | 'copy' | 'paste' | 'delete' | 'selectAll' | 'undo' | 'redo'
export const isOnCanvas = (state: EditorState): boolean => state.editorMode === 'design'

export interface CommandContext {
  getState: () => EditorState
  /** What a caller beside menu and keys adds, such as the file of a remote request. */
  argument?: unknown
}

/**
 * One thing that a person can ask for. Menu, keys, palette and remote control run the same object. With the id of an
 * entry of the menu table it takes that entry's label, keys and place.
 */
export interface Command {
  id: string
  title?: string
  keys?: string | readonly string[]
  /** For a command without an entry of its own in the menu table: the id of the entry that it follows. */
  menuAfter?: string
  /** A line in the menu sets it off from the entries above. */
  startsGroup?: boolean
  /** Its keys also work while the cursor stands in a text. */
  whileTyping?: boolean
  /** What its menu entry does instead while the cursor stands in a text; its keys the text takes itself. */
  inText?: TextEdit
  /** Marks an entry that is switched on. */
  isOn?: (state: EditorState) => boolean
  /** False while the area behind it hasn't joined: then nothing offers it. */
  isThere?: () => boolean
  /** Nothing to run it on: false greys the entry out and leaves its keys to others. */
  when?: (state: EditorState) => boolean
  /** Why it can't run now, in words for the user. */
  disabledReason?: (state: EditorState) => string | null
  run(context: CommandContext): unknown
}
/** A file `name.command.ts` has one as its default export, or a list of those that share their code. */
export const command = (given: Command): Command => given
