import { toastService } from '../../services/app/toastService.ts'
import { noteDocumentSteps } from './documentSteps.ts'
import type { EditorGet } from './state.ts'
import { getTypingHistory } from './typingHistory.ts'

/** Makes a change of whole slides one step that undo takes back. Without a file there is no history to join. */
export function withFileMutation<T>(
  get: EditorGet,
  fileId: string | null | undefined,
  label: string,
  change: () => T,
): T {
  if (!fileId) return change()
  get().beginFileMutation(fileId, label)
  try {
    return change()
  } finally {
    get().commitFileMutation()
  }
}

/** For a note that tells of the file's newest step: pressed late, its "Undo" takes back nothing else. */
export function undoOfNewestMutation(get: EditorGet, fileId: string): () => void {
  const newest = () => get().fileUndoStack.findLast((entry) => entry.fileId === fileId)?.id
  const told = newest()
  return () => {
    if (!get().fileUndoStack.some(({ id }) => id === told)) return
    noteDocumentSteps(get)
    get().finishOpenEdit()
    const isNext = get().activeFileId === fileId && newest() === told && get().fileMutationIsNext()
    if (isNext && !getTypingHistory()?.index) get().undoFileMutation()
    else toastService.info('Nothing was undone: there are newer changes, or another file is open.')
  }
}
