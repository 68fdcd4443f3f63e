import type { StoreFile } from '../../model/records.ts'

type FileId = string | null | undefined
/** Whether closing a document, with the file that it drives, would drop a draft that was never saved. */
export const documentCloseDropsDraft = (
  documentId: FileId,
  presentationId: FileId,
  files: readonly Pick<StoreFile, 'id' | 'isDraft'>[],
): boolean => files.some((file) => file.isDraft === true && (file.id === documentId || file.id === presentationId))
