import type { TextEdit } from './command.ts'

/** Carries an edit command of the menu out in the text that has the cursor. */
export async function editText(edit: TextEdit): Promise<void> {
  // The only calls that keep the field's own undo steps.
  if (edit === 'paste') document.execCommand('insertText', false, await navigator.clipboard.readText())
  else document.execCommand(edit)
}
