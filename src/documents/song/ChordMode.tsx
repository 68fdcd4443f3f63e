import Divider from '@mui/material/Divider'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import type { EditorView } from '@tiptap/pm/view'
import { useEffect, useLayoutEffect, useState } from 'react'
import { addChord, changeChord, chordLayerOf, editChord } from '../../services/document/song/chordLayer.ts'
import { editorAttributes, type EditorSession } from '../session/editorSession.ts'
import { useDisplaySettings } from './displaySettings.ts'
import './songSheet.css'

const chordSizes: Record<string, string> = { small: '11px', medium: '12px', large: '13px' }

/** At the next word of its line. */
function duplicateChord(view: EditorView, id: string): void {
  const { pos, chord } = chordLayerOf(view.state).chords.find((one) => one.id === id)!
  const { parent, parentOffset } = view.state.doc.resolve(pos)
  addChord(view, pos + /^\S*\s*/.exec(parent.textContent.slice(parentOffset))![0].length, chord)
}

function ChordContextMenu({ view }: { view: EditorView }) {
  const [opened, setOpened] = useState<{ id: string; left: number; top: number } | null>(null)
  useEffect(() => {
    const open = (event: MouseEvent) => {
      const id = (event.target as HTMLElement).dataset['chordId']
      if (!id) return
      event.preventDefault()
      event.stopPropagation()
      setOpened({ id, left: event.clientX, top: event.clientY })
    }
    view.dom.addEventListener('contextmenu', open)
    return () => view.dom.removeEventListener('contextmenu', open)
  }, [view])
  if (!opened) return null
  const run = (action: (view: EditorView, id: string) => void) => () => {
    setOpened(null)
    action(view, opened.id)
  }
  return (
    <Menu open anchorReference="anchorPosition" anchorPosition={opened} onClose={() => setOpened(null)}>
      <MenuItem onClick={run(editChord)}>Edit Chord</MenuItem>
      <MenuItem onClick={run(duplicateChord)}>Duplicate</MenuItem>
      <Divider />
      <MenuItem onClick={run((_view, id) => changeChord(view, id, null))} sx={{ color: 'error.main' }}>
        Delete
      </MenuItem>
    </Menu>
  )
}

/** Gives the page the look of a chord sheet. */
export function ChordMode({ session: { editor, documentId } }: { session: EditorSession }) {
  const { showChords, showPageBreaks, columns, fontSize } = useDisplaySettings(documentId)
  useLayoutEffect(() => {
    const own = editorAttributes('Song text')
    const looks = [!showChords && 'chords-hidden', !showPageBreaks && 'breaks-hidden', columns === 2 && 'two-columns']
    const attributes = {
      ...own,
      class: [own.class, 'chord-mode', ...looks].filter(Boolean).join(' '),
      style: `--chord-font-size: ${chordSizes[fontSize] ?? chordSizes['medium']}`,
    }
    editor.setOptions({ editorProps: { ...editor.options.editorProps, attributes } })
  }, [editor, showChords, showPageBreaks, columns, fontSize])
  return <ChordContextMenu view={editor.view} />
}
