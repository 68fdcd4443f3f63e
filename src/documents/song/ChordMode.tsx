import Divider from '@mui/material/Divider'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import type { Editor } from '@tiptap/core'
import type { EditorView } from '@tiptap/pm/view'
import { useEditorState } from '@tiptap/react'
import { useEffect, useLayoutEffect, useState, type KeyboardEvent } from 'react'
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
    <Menu
      open
      disableRestoreFocus
      disableEnforceFocus
      anchorReference="anchorPosition"
      anchorPosition={opened}
      onClose={() => setOpened(null)}
    >
      <MenuItem onClick={run(editChord)}>Edit Chord</MenuItem>
      <MenuItem onClick={run(duplicateChord)}>Duplicate</MenuItem>
      <Divider />
      <MenuItem onClick={run((_view, id) => changeChord(view, id, null))} sx={{ color: 'error.main' }}>
        Delete
      </MenuItem>
    </Menu>
  )
}

/** Over the chord, and outside the text, which would take its letters. */
function ChordInput({ editor }: { editor: Editor }) {
  const editing = useEditorState({
    editor,
    selector() {
      const { chords, editingId } = chordLayerOf(editor.state)
      return chords.find(({ id }) => id === editingId)
    },
  })
  if (!editing) return null
  const { id, chord, pos } = editing
  const { left, top } = editor.view.coordsAtPos(pos)
  const onCommitEdit = (typed: string) => {
    // Brackets would end the chord in the song's text.
    const name = typed.replace(/[[\]|]/g, '').trim()
    if (!editor.isDestroyed && chordLayerOf(editor.state).editingId === id)
      changeChord(editor.view, id, name ? { chord: name } : null)
  }
  const onCancelEdit = () => onCommitEdit(chord)
  const takeKey = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    event.preventDefault()
    if (event.key === 'Enter') onCommitEdit(event.currentTarget.value)
    else onCancelEdit()
    editor.view.focus()
  }
  return (
    <input
      key={id}
      autoFocus
      className="chord-input"
      aria-label="Chord"
      placeholder="G"
      defaultValue={chord}
      onFocus={({ target }) => target.select()}
      onBlur={({ target }) => onCommitEdit(target.value)}
      onKeyDown={takeKey}
      style={{ left: left - 4, top }}
    />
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
  return (
    <>
      <ChordInput editor={editor} />
      <ChordContextMenu view={editor.view} />
    </>
  )
}
