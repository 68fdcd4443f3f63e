import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import { useEffect, type DragEvent } from 'react'
import { useShownTranslations } from '../../hooks/documents/documentLanguages.ts'
import { useProjectStart } from '../../projects/projectStart.ts'
import { findDocument } from '../../hooks/documents/documentSlides.ts'
import { followActiveFile } from '../../hooks/documents/openDocuments.ts'
import { useFileLoad } from '../../hooks/saving/fileLoad.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { mediaKindOfFile } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { useGoogleDocsUpdate } from '../drive/googleDocsUpdate.ts'
import { LinkedDocumentStub } from '../drive/LinkedDocumentStub.tsx'
import { importDocumentFileToProject } from '../import/importToProject.ts'
import { DocumentPage } from '../page/DocumentPage.tsx'
import { TranslatedPage } from '../page/TranslatedPage.tsx'
import { DocumentEditorProvider } from '../session/DocumentEditorProvider.tsx'
import type { EditorSession } from '../session/editorSession.ts'
import { SongSession } from '../session/SongSession.ts'
import { SongToolbar } from '../song/SongToolbar.tsx'
import { ProseToolbar } from '../toolbar/ProseToolbar.tsx'
import { DocumentDialogs } from './DocumentDialogs.tsx'
import { DocumentSidePanel } from './DocumentSidePanel.tsx'
import { DocumentTabs } from './DocumentTabs.tsx'
import { DocumentWelcome } from './DocumentWelcome.tsx'

/** Again when the file has been read, and when it got its first words: only then is it known whether it is a song. */
function useActiveFilesDocument(): void {
  const fileId = useEditorStore((state) => state.activeFileId)
  const hasDocument = useEditorStore((state) => Boolean(findDocument(state, fileId)))
  const firstSlideId = useEditorStore((state) => state.slides.find((slide) => slide.fileId === fileId)?.id)
  useEffect(() => {
    followActiveFile().catch((error: unknown) =>
      console.error('[DocumentEditorProvider] The document could not be shown:', error),
    )
  }, [fileId, hasDocument, firstSlideId])
}

function OpenDocument({ session }: { session: EditorSession }) {
  useGoogleDocsUpdate(session.documentId)
  return (
    <>
      {session instanceof SongSession ? <SongToolbar session={session} /> : <ProseToolbar editor={session.editor} />}
      <Box sx={{ flex: 1, minHeight: 0, display: 'flex', overflow: 'clip' }}>
        <DocumentPage session={session} />
        <DocumentSidePanel session={session} />
      </Box>
    </>
  )
}

function ActiveDocument() {
  const id = useEditorStore((state) => findDocument(state, state.activeDocumentId)?.id)
  const unavailable = useEditorStore((state) => state.documents.find((one) => one.id === id && one.linkUnavailable))
  const isStarting = useProjectStart().phase !== 'finished'
  const fileId = useEditorStore((state) => state.activeFileId)
  const isReading = useFileLoad((load) => load.fileId === fileId && load.state === 'reading') || isStarting
  const translation = useShownTranslations((shown) => id && shown[id])
  if (id && translation) return <TranslatedPage key={`${id} ${translation}`} documentId={id} code={translation} />
  if (unavailable) return <LinkedDocumentStub document={unavailable} />
  if (!id)
    return isReading ? <CircularProgress aria-label="Loading" size={28} sx={{ m: 'auto' }} /> : <DocumentWelcome />
  return (
    <DocumentEditorProvider key={id} documentId={id}>
      {(session) => <OpenDocument session={session} />}
    </DocumentEditorProvider>
  )
}

/** Files of the program itself are left to the window, which opens them. */
function takeDrop(drop: DragEvent): void {
  const files = [...drop.dataTransfer.files].filter(
    (file) => !mediaKindOfFile(file) && !/\.(hesk\w*|zip|pro\w*)$/i.test(file.name),
  )
  if (!files.length) return
  drop.preventDefault()
  drop.stopPropagation()
  void files.reduce((before, file) => before.then(() => importDocumentFileToProject(file)), Promise.resolve())
}

export function DocumentScreen() {
  useActiveFilesDocument()
  return (
    <Box
      onDragOver={(drag) => drag.dataTransfer.types.includes('Files') && drag.preventDefault()}
      onDropCapture={takeDrop}
      sx={{ height: '100%', display: 'flex', flexDirection: 'column' }}
    >
      <DocumentTabs />
      <ActiveDocument />
      <DocumentDialogs />
    </Box>
  )
}
