import { create } from 'zustand'
import type { HighlightType } from '../services/document/highlights/highlightTypes.ts'
import type { EditorSession } from './session/editorSession.ts'

interface DocumentView {
  /** Of the document that is shown. */
  session: EditorSession | null
  activeHighlighter: HighlightType | null
  /** Null while the page follows the window's width. */
  manualZoom: number | null
  displayZoom: number
  /** The words as Markdown, or a song as ChordPro. */
  isSourceShown: boolean
  panelTab: 'slides' | 'properties'
}
/** How the screen of documents is set up just now; none of it is saved. */
export const useDocumentView = create<DocumentView>()(() => ({
  session: null,
  activeHighlighter: null,
  manualZoom: null,
  displayZoom: 1,
  isSourceShown: false,
  panelTab: 'slides',
}))
export const setDocumentView = useDocumentView.setState
export const setActiveHighlighter = (activeHighlighter: HighlightType | null): void =>
  setDocumentView({ activeHighlighter })

const longestWaitMs = 5000
/** Null when the person went elsewhere before it was shown. */
export function whenShown(documentId: string): Promise<EditorSession | null> {
  return new Promise((resolve) => {
    const finish = (session: EditorSession | null) => {
      stop()
      clearTimeout(timer)
      resolve(session)
    }
    const look = ({ session }: DocumentView) => session?.documentId === documentId && finish(session)
    const stop = useDocumentView.subscribe(look)
    const timer = setTimeout(() => finish(null), longestWaitMs)
    look(useDocumentView.getState())
  })
}
