import type { EditorGet } from './state.ts'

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
