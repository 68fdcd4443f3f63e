/*
 * Shows a handle when the pointer is on the edge of a highlight and lets it be dragged to change
 * where the highlight ends or begins. The plugin state holds the edge in question, or null; mouse
 * moves set it, the decoration is drawn from it, and a press on it starts the trim. While
 * trimming, the highlight's mark is added or removed step by step, and a settling transaction
 * closes the drag and clears the edge.
 */
import { Plugin, PluginKey, TextSelection } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { highlightAt, type HighlightRun } from '../highlights/highlightRuns.ts'
import { withIntent } from '../highlights/highlightTag.ts'
import { followDrag, wordBoundaryAt } from './textDrag.ts'

interface Edge {
  pos: number
  edge: 'start' | 'end'
  run: HighlightRun
}
const trimKey = new PluginKey<Edge | null>('trimHandles')
const reachPx = 4

function edgeUnder(view: EditorView, { clientX: left, clientY: top }: MouseEvent): Edge | null {
  const pos = view.posAtCoords({ left, top })?.pos
  const run = pos === undefined ? undefined : highlightAt(view.state.doc, pos)
  if (!run || (pos !== run.from && pos !== run.to)) return null
  // The side looks into the highlight, so that where a line wraps at the edge the place is
  // measured on the highlight's own line.
  const place = view.coordsAtPos(pos, pos === run.from ? 1 : -1)
  const isNear = Math.abs(place.left - left) <= reachPx && top >= place.top && top <= place.bottom
  return isNear ? { pos, edge: pos === run.from ? 'start' : 'end', run } : null
}

function setHover(view: EditorView, hover: Edge | null): void {
  const shown = trimKey.getState(view.state)
  // Mouse moves come in great numbers; a transaction goes out only when the edge has changed.
  if (shown?.pos !== hover?.pos || shown?.edge !== hover?.edge) view.dispatch(view.state.tr.setMeta(trimKey, hover))
}

function trim(view: EditorView, press: MouseEvent, start: Edge, onEnd: () => void): void {
  const { run, edge } = start
  const mark = view.state.schema.mark('highlightTag', { type: run.type, hid: run.id, origin: run.origin })
  let { pos } = start
  // Only the stretch between the old and the new edge changes. With an end edge at 20, moving to
  // 26 marks 20 to 26, and moving to 14 unmarks 14 to 20. Marks take up no positions, so run.from
  // and run.to stay valid throughout.
  const moveTo = (next: number) => {
    const [from, to] = [Math.min(pos, next), Math.max(pos, next)]
    const isGain = edge === 'end' ? next > pos : next < pos
    const tr = isGain ? view.state.tr.addMark(from, to, mark) : view.state.tr.removeMark(from, to, mark.type)
    pos = next
    // The edge is sent along because a changed document without it would clear the state and hide
    // the handle.
    view.dispatch(withIntent(tr, { kind: 'drag' }).setMeta(trimKey, { ...start, pos }))
  }
  followDrag(press, {
    move(event) {
      const next = wordBoundaryAt(view, event) ?? pos
      // One word stays: the eraser takes a highlight away.
      if (next !== pos && (edge === 'end' ? next > run.from : next < run.to)) moveTo(next)
    },
    end(release) {
      if (!release && pos !== start.pos) moveTo(start.pos)
      // Has to come before the dispatch below, which clears the edge that the callback still
      // reads.
      onEnd()
      view.dispatch(withIntent(view.state.tr, { kind: 'settle' }).setMeta(trimKey, null))
    },
  })
}

/** Handles on both edges of a highlight, which widen or narrow it word by word. */
export function createTrimHandlePlugin(isOn: () => boolean): Plugin<Edge | null> {
  // Stops mouse moves from clearing the edge during a trim, when a button is down.
  let isTrimming = false
  return new Plugin<Edge | null>({
    key: trimKey,
    state: {
      init: () => null,
      apply(tr, hover) {
        const told = tr.getMeta(trimKey) as Edge | null | undefined
        // Undefined means that the transaction says nothing about the edge, while null hides it.
        return told === undefined ? (tr.docChanged ? null : hover) : told
      },
    },
    props: {
      attributes: (state) => ({ class: trimKey.getState(state) ? 'is-on-trim-edge' : '' }),
      decorations(state) {
        const hover = trimKey.getState(state)
        if (!hover) return null
        const handle = Object.assign(document.createElement('span'), { className: 'trim-handle' })
        handle.dataset['edge'] = hover.edge
        // Widgets with the same key count as equal, so a handle built anew on an update need not
        // replace the one on screen.
        const spec = { side: hover.edge === 'start' ? -1 : 1, key: hover.edge }
        return DecorationSet.create(state.doc, [Decoration.widget(hover.pos, handle, spec)])
      },
      handleDOMEvents: {
        mousemove(view, event) {
          if (!isTrimming) setHover(view, isOn() && !event.buttons ? edgeUnder(view, event) : null)
        },
        mousedown(view, press) {
          const hover = trimKey.getState(view.state)
          if (!hover || press.button !== 0) return false
          isTrimming = true
          trim(view, press, hover, () => {
            isTrimming = false
            // A click on the edge is still a click into the text.
            if (trimKey.getState(view.state)?.pos === hover.pos) placeCaret(view, hover.pos)
          })
          return true
        },
      },
    },
  })
}

function placeCaret(view: EditorView, pos: number): void {
  view.dispatch(view.state.tr.setSelection(TextSelection.create(view.state.doc, pos)))
  view.focus()
}
