import { useEffect, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import { toEditorDocument } from '../../model/documentRecords.ts'
import type { DocumentFile, EditorDocument, StoreFile } from '../../model/records.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'

export interface StoredDocument {
  file: StoreFile
  /** Null until it is read, and when it can't be. */
  document: EditorDocument | null
}
async function readStored(file: StoreFile): Promise<EditorDocument | null> {
  const service = getProjectFileService()
  const stored =
    service.projectPath === null
      ? null
      : await service.readFile<DocumentFile>(storeFileFilename(file)).catch(() => null)
  return stored && toEditorDocument(stored)
}

/** The open project's documents as its folder holds them; `reload` reads them again. */
export function useStoredDocuments(): { stored: StoredDocument[]; reload: () => void } {
  const files = useEditorStore(
    useShallow((state) => state.files.filter(({ fileType, isDraft }) => fileType === 'document' && !isDraft)),
  )
  const [read, setRead] = useState(new Map<string, EditorDocument | null>())
  const [reloads, setReloads] = useState(0)
  useEffect(() => {
    let isWanted = true
    void Promise.all(files.map(async (file) => [file.id, await readStored(file)] as const)).then(
      (found) => isWanted && setRead(new Map(found)),
    )
    return () => void (isWanted = false)
  }, [files, reloads])
  return {
    stored: files.map((file) => ({ file, document: read.get(file.id) ?? null })),
    reload: () => setReloads((count) => count + 1),
  }
}
