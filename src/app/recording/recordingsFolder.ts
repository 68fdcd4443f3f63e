import { readLocal, removeLocal, writeLocal } from '../../services/app/localValues.ts'

const key = 'hesk-editor-recordings-folder'
/** Where recorded sessions are saved; null for the downloads. */
export const getRecordingsFolder = (): string | null => readLocal<string>(key) || null
export const setRecordingsFolder = (folder: string | null): void => {
  if (folder) writeLocal(key, folder)
  else removeLocal(key)
}
