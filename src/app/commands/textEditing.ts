import { editorPorts } from '../../hooks/editorStore/ports.ts'
import type { TextEdit } from '../../ui/commands/command.ts'

/** Carries an edit command of the menu out in the text that has the cursor. */
export async function editText(edit: TextEdit): Promise<void> {
  const isDocument = document.activeElement?.matches('.document-editor-content')
  // A document keeps its own steps: the browser's would change the page behind its back.
  if (isDocument && (edit === 'undo' || edit === 'redo')) return void editorPorts.documentEditor[edit]()
  // The only calls that keep the field's own undo steps.
  if (edit === 'paste') document.execCommand('insertText', false, await navigator.clipboard.readText())
  else document.execCommand(edit)
}
