import { useEffect, useLayoutEffect, type ReactNode } from 'react'
import { findMissingFamilies, promptMissingFonts } from '../../projects/missingFonts.ts'
import { findDocument } from '../../hooks/documents/documentSlides.ts'
import { isSongDocument } from '../../hooks/documents/songHolders.ts'
import { editorPorts } from '../../hooks/editorStore/ports.ts'
import { savingPorts } from '../../hooks/saving/savingPorts.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { workingCopiesWritten } from '../../services/document/drive/workingCopies.ts'
import {
  countFontFamilyUses,
  documentFontFamilies,
  replaceDocumentFont,
} from '../../services/document/editor/documentFonts.ts'
import { contentOf } from '../../services/document/editor/documentSchema.ts'
import { highlightTasksDone } from '../../services/document/highlights/highlightTaskQueue.ts'
import { setDocumentView, useDocumentView } from '../documentView.ts'
import type { EditorSession } from './editorSession.ts'
import { ProseSession } from './ProseSession.ts'
import { SongSession } from './SongSession.ts'

const shown = () => useDocumentView.getState().session
editorPorts.documentEditor = {
  undo: () => shown()?.step('undo') ?? false,
  redo: () => shown()?.step('redo') ?? false,
  canUndo: () => shown()?.canStep('undo') ?? false,
  canRedo: () => shown()?.canStep('redo') ?? false,
}
savingPorts.documents.flushEdits = () => {
  shown()?.flush()
  return Promise.all([workingCopiesWritten(), slidesMade()])
}

const slidesWaitMs = 1500
/** Not for ever: a task may itself be waiting for this save, when it has to read its presentation. */
const slidesMade = () =>
  Promise.race([highlightTasksDone(), new Promise((resolve) => setTimeout(resolve, slidesWaitMs))])

function registerDocumentFontCensus({ editor, documentId }: EditorSession): void {
  const content = contentOf(editor.state.doc)
  promptMissingFonts({
    key: `doc:${documentId}`,
    census: () => findMissingFamilies(documentFontFamilies(content), (family) => countFontFamilyUses(content, family)),
    applyReplace(from, to) {
      if (!editor.isDestroyed) editor.commands.setContent(replaceDocumentFont(contentOf(editor.state.doc), from, to))
    },
  }).catch((error: unknown) => console.warn('[missingFonts] The fonts could not be checked:', error))
}

interface Props {
  documentId: string
  children: (session: EditorSession) => ReactNode
}
/** Holds the editor of the document that is shown, for as long as it is shown. */
export function DocumentEditorProvider({ documentId, children }: Props) {
  const session = useDocumentView((view) => view.session)
  useLayoutEffect(() => {
    const document = findDocument(useEditorStore.getState(), documentId)!
    const own = isSongDocument(document) ? new SongSession(document) : new ProseSession(document)
    setDocumentView({ session: own })
    return () => {
      own.destroy()
      setDocumentView({ session: null, isSourceShown: false, activeHighlighter: null })
    }
  }, [documentId])
  useEffect(() => {
    if (session) registerDocumentFontCensus(session)
  }, [session])
  return session?.documentId === documentId ? children(session) : null
}
