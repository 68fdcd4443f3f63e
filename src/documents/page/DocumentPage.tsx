import Box from '@mui/material/Box'
import { EditorContent } from '@tiptap/react'
import { useEffect, useLayoutEffect, useRef, useState, type MouseEvent, type ReactNode } from 'react'
import { findDocument } from '../../hooks/documents/documentSlides.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { defaultPage } from '../../services/document/html/pageMetadata.ts'
import { setDocumentView, useDocumentView } from '../documentView.ts'
import type { EditorSession } from '../session/editorSession.ts'
import { ChordMode } from '../song/ChordMode.tsx'
import { AddBubble, SlashCommandMenu } from './AddMenus.tsx'
import { HighlightMenu } from './HighlightMenu.tsx'
import { Highlighter } from './Highlighter.tsx'
import { ScriptureLookup } from './ScriptureLookup.tsx'
import './documentPage.css'

const deskPaddingPx = 24
const fittedZoom = (deskWidth: number, pageWidth: number) =>
  Math.min(1.5, Math.max(0.4, (deskWidth - 2 * deskPaddingPx) / pageWidth))

function useZoom(pageWidth: number) {
  const desk = useRef<HTMLDivElement>(null)
  const [deskWidth, setDeskWidth] = useState(pageWidth)
  useLayoutEffect(() => {
    const observer = new ResizeObserver(() => setDeskWidth(desk.current!.clientWidth))
    setDeskWidth(desk.current!.clientWidth)
    observer.observe(desk.current!)
    return () => observer.disconnect()
  }, [])
  const zoom = useDocumentView((view) => view.manualZoom) ?? fittedZoom(deskWidth, pageWidth)
  useEffect(() => setDocumentView({ displayZoom: zoom }), [zoom])
  return { desk, zoom }
}

/** Once the dialog that made the document has gone: until then it would take the cursor back. */
function useCursorInEmptyText({ editor }: EditorSession): void {
  useEffect(() => {
    if (editor.state.doc.textContent) return undefined
    const focus = () => {
      if (document.querySelector('[role=dialog]')) return
      observer.disconnect()
      editor.view.focus()
    }
    const observer = new MutationObserver(focus)
    observer.observe(document.body, { childList: true })
    focus()
    return () => observer.disconnect()
  }, [editor])
}

function placeCaretNear({ editor }: EditorSession, press: MouseEvent): void {
  if (press.target !== press.currentTarget) return
  const { left, right, top, bottom } = editor.view.dom.getBoundingClientRect()
  const within = (value: number, least: number, most: number) => Math.min(most - 2, Math.max(least + 2, value))
  const found = editor.view.posAtCoords({
    left: within(press.clientX, left, right),
    top: within(press.clientY, top, bottom),
  })
  press.preventDefault()
  editor.commands.focus(found?.pos ?? 'end', { scrollIntoView: false })
}

/** The words in another notation, to be edited as plain text. */
function SourceText({ session }: { session: EditorSession }) {
  const [text, setText] = useState(() => session.readSource())
  useEffect(() => () => session.flush(), [session])
  return (
    <Box
      component="textarea"
      autoFocus
      spellCheck={false}
      aria-label={session.surface === 'song' ? 'ChordPro text' : 'Markdown text'}
      value={text}
      onChange={({ target }) => {
        setText(target.value)
        session.writeSource(target.value)
      }}
      sx={{
        width: '100%',
        minHeight: 800,
        fieldSizing: 'content',
        p: 0,
        border: 0,
        resize: 'none',
        color: '#1b1b1b',
        bgcolor: 'transparent',
        font: '14px/1.6 monospace',
        '&, &:focus-visible': { outline: 'none' },
      }}
    />
  )
}

const ProseAids = ({ session }: { session: EditorSession }) => (
  <>
    <AddBubble session={session} />
    <Highlighter editor={session.editor} />
    <HighlightMenu editor={session.editor} />
    <ScriptureLookup editor={session.editor} />
  </>
)

interface PaperProps {
  documentId: string
  onPress?: (press: MouseEvent) => void
  /** What floats over the page. */
  aids?: ReactNode
  children: ReactNode
}
export function Paper({ documentId, onPress, aids, children }: PaperProps) {
  const page = useEditorStore((state) => findDocument(state, documentId)?.pageMetadata) ?? defaultPage
  const { desk, zoom } = useZoom(page.width)
  const { top, right, bottom, left } = page.margins
  return (
    <Box
      ref={desk}
      sx={{ flex: 1, minWidth: 0, overflow: 'auto', scrollbarGutter: 'stable', py: `${deskPaddingPx}px` }}
    >
      <Box
        data-testid="document-page"
        onMouseDown={onPress}
        style={{
          zoom,
          width: page.width,
          minHeight: page.height,
          padding: `${top}px ${right}px ${bottom}px ${left}px`,
        }}
        sx={{
          boxSizing: 'border-box',
          mx: 'auto',
          bgcolor: '#ffffff',
          boxShadow: 'var(--shadow-dropdown)',
          cursor: 'text',
        }}
      >
        {children}
      </Box>
      {aids}
    </Box>
  )
}

export function DocumentPage({ session }: { session: EditorSession }) {
  const isSourceShown = useDocumentView((view) => view.isSourceShown)
  useCursorInEmptyText(session)
  const aids = (
    <>
      <SlashCommandMenu session={session} />
      {session.surface === 'song' ? <ChordMode session={session} /> : <ProseAids session={session} />}
    </>
  )
  return (
    <Paper
      documentId={session.documentId}
      aids={aids}
      onPress={(press) => isSourceShown || placeCaretNear(session, press)}
    >
      {isSourceShown && <SourceText session={session} />}
      <EditorContent editor={session.editor} hidden={isSourceShown} />
    </Paper>
  )
}
