import type { Node } from '@tiptap/pm/model'
import type { EditorView } from '@tiptap/pm/view'
import type { Range } from '../highlights/highlightRuns.ts'

const thresholdPx = 4

interface DragHandlers {
  move: (event: MouseEvent) => void
  /** Without an event after Escape. */
  end: (release: MouseEvent | null, hasMoved: boolean) => void
}
/** Follows the pointer from a press to its release. Answers how to break it off. */
export function followDrag(press: MouseEvent, { move, end }: DragHandlers): () => void {
  press.preventDefault()
  press.stopPropagation()
  const listening = new AbortController()
  const options = { capture: true, signal: listening.signal }
  let hasMoved = false
  const finish = (release: MouseEvent | null) => {
    if (listening.signal.aborted) return
    listening.abort()
    end(release, hasMoved)
  }
  const onMove = (event: MouseEvent) => {
    hasMoved ||=
      Math.max(Math.abs(event.clientX - press.clientX), Math.abs(event.clientY - press.clientY)) >= thresholdPx
    if (hasMoved) move(event)
  }
  document.addEventListener('mousemove', onMove, options)
  document.addEventListener('mouseup', finish, options)
  document.addEventListener('keydown', ({ key }) => key === 'Escape' && finish(null), options)
  return () => finish(null)
}

export const clampTo = ({ from, to }: Range, pos: number): number => Math.min(to, Math.max(from, pos))

/** To the nearer end of the word that the position lies in. */
export function snapToWordBoundary({ doc }: { doc: Node }, pos: number): number {
  const place = doc.resolve(clampTo({ from: 0, to: doc.content.size }, pos))
  if (!place.parent.isTextblock) return place.pos
  // One character for each position: breaks count as spaces.
  const text = place.parent.textBetween(0, place.parent.content.size, undefined, ' ')
  const before = /\S*$/.exec(text.slice(0, place.parentOffset))![0].length
  const after = /^\S*/.exec(text.slice(place.parentOffset))![0].length
  return before <= after ? place.pos - before : place.pos + after
}

/** Null where no text is under the pointer. */
export function wordBoundaryAt(view: EditorView, { clientX: left, clientY: top }: MouseEvent): number | null {
  const found = view.posAtCoords({ left, top })
  const pos = found && snapToWordBoundary(view.state, found.pos)
  return pos !== null && view.state.doc.resolve(pos).parent.isTextblock ? pos : null
}
