import Box from '@mui/material/Box'
import {
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  type ClipboardEvent,
  type KeyboardEvent,
  type MouseEvent,
} from 'react'
import {
  closeTypingHistory,
  openTypingHistory,
  recordTypingSnapshot,
} from '../../../hooks/editorStore/typingHistory.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { TextRecord } from '../../../layers/layer.ts'
import { caretIndexAtPoint, selectionRects } from '../../../renderer/text/caret.ts'
import type { TextLayer } from '../../../renderer/text/textLayout.ts'
import type { TextStyle } from '../../../text/textValue.ts'
import { layerFramePlacement } from '../layerFramePlacement.ts'
import { pointInBox, clientToDesign } from '../stage.ts'
import {
  caretAt,
  caretLayout,
  caretRect,
  deleteText,
  insertText,
  movedCaret,
  rangeOf,
  wordAround,
  wordsOf,
  type Caret,
  type Edit,
} from './caretModel.ts'
import { asStyle, asTyped, endEdit, endUnlessKept, formatSelection, noteSelection, writeWords } from './textBox.ts'
import { nameOfKey } from '../../../ui/keys/chords.ts'

const store = () => useEditorStore.getState()
const layerNow = (id: string) => store().layers.find((layer) => layer.id === id) as TextLayer | undefined

/** Where a pointer stands in the text. */
function indexUnder(layerId: string, field: Element, { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>) {
  const layer = layerNow(layerId)
  const stage = field.closest('[data-editor-overlay]')?.getBoundingClientRect()
  if (!layer || !stage) return 0
  const at = pointInBox(layer, store().layers, clientToDesign(clientX, clientY, stage, store().cameraZoom))
  return at ? caretIndexAtPoint(caretLayout(asTyped(layer)), at.x, at.y) : 0
}

interface Snapshot {
  text: TextRecord
  caret: Caret
}

function record(id: string, caret: Caret, kind: string): void {
  const snapshot: Snapshot = { text: layerNow(id)!.text, caret }
  recordTypingSnapshot(snapshot, kind)
}

/** Letters that were selected in the page's field stay so. */
function firstCaret(layer: TextLayer): Caret {
  const { textSelection: selection } = store()
  if (selection?.layerId === layer.id) return { anchor: selection.startIndex, focus: selection.endIndex }
  return { anchor: 0, focus: wordsOf(layer).length }
}

/** The caret, and what moves and types at it. */
function useCaret(layer: TextLayer) {
  const { id } = layer
  const [caret, setCaret] = useState(() => firstCaret(layer))
  /** A look that was chosen with no letters to give it to: the next ones get it. */
  const nextStyle = useRef<TextStyle | null>(null)
  const first = useRef<Snapshot>({ text: layerNow(id)!.text, caret })
  useEffect(() => {
    store().endEditingLayer(id)
    openTypingHistory(first.current, ({ text, caret: before }) => {
      store().updateLayer(id, { text })
      setCaret(before)
    })
    return closeTypingHistory
  }, [id])
  const { start, end } = rangeOf(caret)
  useEffect(() => {
    const now = layerNow(id)
    if (now) noteSelection(now, start, end)
  }, [id, start, end])
  const move = (next: Caret) => {
    nextStyle.current = null
    setCaret(next)
  }
  const write = ({ words, caret: after }: Edit, kind: 'type' | 'delete' | 'paste') => {
    writeWords(id, words)
    setCaret(after)
    if (nextStyle.current && after.focus > start) {
      noteSelection(layerNow(id)!, start, after.focus)
      store().applyTextFormat(nextStyle.current)
      nextStyle.current = null
    }
    record(id, after, kind)
  }
  const wanted = useEditorStore((state) => state.editorFormatCommand)
  useEffect(() => {
    if (!wanted) return
    if (start === end) nextStyle.current = { ...nextStyle.current, ...asStyle(wanted) }
    else {
      formatSelection(id, wanted)
      record(id, { anchor: start, focus: end }, 'format')
    }
    store().setEditorFormatCommand(null)
  }, [id, wanted, start, end])
  return { caret, move, write }
}

type Editing = ReturnType<typeof useCaret>

function handleKey(event: KeyboardEvent<HTMLTextAreaElement>, layer: TextLayer, { caret, move, write }: Editing): void {
  if (event.nativeEvent.isComposing) return
  const words = wordsOf(layer)
  const { key, shiftKey } = event
  const letter = event.metaKey || event.ctrlKey ? nameOfKey(event) : null
  const moved = letter ? null : movedCaret(layer, caret, event)
  if (moved) move(moved)
  else if (key === 'Escape') endEdit()
  else if (letter === 'a') move({ anchor: 0, focus: words.length })
  else if (letter === 'y' || (letter === 'z' && shiftKey)) store().redo()
  else if (letter === 'z') store().undo()
  else if (letter) return
  else if (key === 'Backspace') write(deleteText(words, caret, -1), 'delete')
  else if (key === 'Delete') write(deleteText(words, caret, 1), 'delete')
  else if (key === 'Enter') write(insertText(words, caret, '\n'), 'type')
  else return
  event.preventDefault()
}

function dragCaret(event: MouseEvent<HTMLDivElement>, layerId: string, move: Editing['move']): void {
  const field = event.currentTarget
  event.preventDefault()
  field.querySelector('textarea')?.focus({ preventScroll: true })
  const anchor = indexUnder(layerId, field, event)
  move(caretAt(anchor))
  const watch = new AbortController()
  const follow = (at: globalThis.MouseEvent) => move({ anchor, focus: indexUnder(layerId, field, at) })
  window.addEventListener('mousemove', follow, { signal: watch.signal })
  window.addEventListener('mouseup', () => watch.abort(), { signal: watch.signal })
  window.addEventListener('blur', () => watch.abort(), { signal: watch.signal })
}

const looks = {
  position: 'absolute',
  pointerEvents: 'auto',
  cursor: 'text',
  outline: '2px solid #2196f3',
  '& > div': { position: 'absolute', pointerEvents: 'none' },
  '& .chosen': { bgcolor: 'rgba(33, 150, 243, 0.4)' },
  '& .caret': { width: '2px', ml: '-1px', bgcolor: '#2196f3', animation: 'caret-blink 1.1s steps(1) infinite' },
  '@keyframes caret-blink': { '50%': { opacity: 0 } },
  // Only an input method shows its half-typed letters there.
  '& textarea': { width: '1px', height: '1em', opacity: 0, padding: 0, overflow: 'hidden', caretColor: 'transparent' },
  '& textarea[data-composing]': { width: '50%', opacity: 1, color: '#ffffff', background: '#1b1b1b' },
} as const

/** Edits the letters where the slide shows them: nothing is drawn twice, and each keeps its own look. */
export function CaretEditor({ layer }: { layer: TextLayer }) {
  const field = useRef<HTMLTextAreaElement>(null)
  const layers = useEditorStore((state) => state.layers)
  const zoom = useEditorStore((state) => state.cameraZoom)
  const [isComposing, setComposing] = useState(false)
  const editing = useCaret(layer)
  const { caret, move, write } = editing
  useLayoutEffect(() => field.current!.focus({ preventScroll: true }), [])
  const words = wordsOf(layer)
  const layout = caretLayout(layer)
  const { start, end } = rangeOf(caret)
  const at = caretRect(layout, caret.focus) ?? { x: 0, top: 0, height: layer.text.fontSize }
  const place = { left: at.x * zoom, top: at.top * zoom, height: at.height * zoom }
  const take = (input: HTMLTextAreaElement, kind: 'type' | 'paste' = 'type') => {
    const typed = input.value
    input.value = ''
    if (typed) write(insertText(words, caret, typed), kind)
  }
  const copy = (event: ClipboardEvent) => {
    event.preventDefault()
    if (start !== end) event.clipboardData.setData('text/plain', words.slice(start, end))
  }
  return (
    <Box
      data-text-edit-overlay=""
      data-text-edit-richtext=""
      onMouseDown={(event) => dragCaret(event, layer.id, move)}
      onDoubleClick={(event) => move(wordAround(words, indexUnder(layer.id, event.currentTarget, event)))}
      style={layerFramePlacement(layer, layers, zoom)}
      sx={looks}
    >
      {selectionRects(layout, start, end).map(({ x, top, width, height }) => (
        <div
          key={top}
          className="chosen"
          style={{ left: x * zoom, top: top * zoom, width: width * zoom, height: height * zoom }}
        />
      ))}
      {start === end && <div key={caret.focus} className="caret" style={place} />}
      <textarea
        ref={field}
        aria-label="Text on the slide"
        data-composing={isComposing || undefined}
        spellCheck={false}
        autoCorrect="off"
        autoCapitalize="off"
        style={{ ...place, fontSize: layer.text.fontSize * zoom }}
        onKeyDown={(event) => handleKey(event, layer, editing)}
        onInput={({ currentTarget }) => !isComposing && take(currentTarget)}
        onCompositionStart={() => setComposing(true)}
        onCompositionEnd={({ currentTarget }) => {
          setComposing(false)
          take(currentTarget)
        }}
        onCopy={copy}
        onCut={(event) => {
          copy(event)
          if (start !== end) write(insertText(words, caret, ''), 'delete')
        }}
        onBlur={endUnlessKept}
      />
    </Box>
  )
}
