/*
 * Puts slide breaks into the text as inline nodes and shows automatic cuts as widgets that are not
 * part of the document. Dragging a break deletes and reinserts it whenever its place changes, and
 * a settling transaction closes the drag. An automatic cut changes only plugin state while it is
 * dragged; letting it go runs insertSlideBreak, which makes a real break there. Both drags go
 * through followDrag and stay inside the highlight found at the press. The widgets live in the
 * DecorationSet of one plugin, which sendToSeams changes through transaction metadata.
 */
import { Node, type Editor } from '@tiptap/core'
import type { Node as DocumentNode } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { highlightAt, type Range } from '../highlights/highlightRuns.ts'
import { withIntent } from '../highlights/highlightTag.ts'
import { clampTo, followDrag, wordBoundaryAt } from './textDrag.ts'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    slideBreak: { insertSlideBreak: (pos: number) => ReturnType }
  }
}

/**
 * Outside a highlight, a break may be dragged through the whole document.
 */
const roomAround = (doc: DocumentNode, pos: number): Range => highlightAt(doc, pos) ?? { from: 0, to: doc.content.size }
const settleAt = (tr: Transaction, pos: number) =>
  withIntent(tr, { kind: 'settle', range: { from: pos - 1, to: pos + 1 } })

/** With the marks around it, so that the highlight's colour runs on behind it. */
export const addSlideBreak = (tr: Transaction, pos: number): Transaction =>
  tr.insert(pos, tr.doc.type.schema.node('slideBreak', null, undefined, tr.doc.resolve(pos).marks()))

export function createRemoveButton(className: string, remove: () => void): HTMLElement {
  const button = Object.assign(document.createElement('button'), { type: 'button', className, textContent: '×' })
  button.setAttribute('aria-label', 'Remove slide break')
  button.addEventListener('mousedown', (event) => {
    event.preventDefault()
    // Keeps the press from listeners further up, such as the break's own, which would start a
    // drag.
    event.stopPropagation()
  })
  button.addEventListener('click', remove)
  return button
}

/**
 * Places are counted as if the break were absent, which matches the document that moveTo has after
 * its delete. With the break at 10, a boundary found at 16 becomes 15, while one at 6 stays 6. The
 * room is measured once, in a transaction that is never dispatched, and holds for the whole drag
 * because only the break moves.
 */
function dragBreak(view: EditorView, press: MouseEvent, start: number): void {
  let pos = start
  const setRolling = (isOn: boolean) => (view.nodeDOM(pos) as Element | null)?.classList?.toggle('is-rolling', isOn)
  const moveTo = (wanted: number) => {
    const tr = view.state.tr.delete(pos, pos + 1)
    pos = wanted
    view.dispatch(withIntent(addSlideBreak(tr, pos), { kind: 'drag' }))
  }
  const room = roomAround(view.state.tr.delete(start, start + 1).doc, start)
  followDrag(press, {
    move(event) {
      const found = wordBoundaryAt(view, event)
      // Counted without the break itself.
      const wanted = found === null ? pos : clampTo(room, found > pos ? found - 1 : found)
      if (wanted !== pos) moveTo(wanted)
      // Set after the move, because the reinserted break may be drawn with a new element that
      // lacks the class.
      setRolling(true)
    },
    end(release, hasMoved) {
      // Escape gives no release, so the break goes back; start needs no correction, being counted
      // without the break too.
      if (!release && pos !== start) moveTo(start)
      setRolling(false)
      if (hasMoved) view.dispatch(settleAt(view.state.tr, pos))
    },
  })
}

export type SeamCommand =
  | { clear: { hid: string } }
  | { replaceSegment: { hid: string; segIndex: number; positions: number[] } }
  | { moveSeam: { hid: string; segIndex: number; from: number; to: number; isRolling: boolean } }
interface SeamSpec {
  hid: string
  segIndex: number
}
const seamKey = new PluginKey<DecorationSet>('autoSeam')
export const sendToSeams = ({ view }: Editor, command: SeamCommand): void =>
  view.dispatch(view.state.tr.setMeta(seamKey, command))

/** Where the words were cut to fit the slide. Dragged, it becomes a break of the person's own. */
function createAutoSeamWidget(editor: Editor, seam: SeamSpec, getPos: () => number | undefined): HTMLElement {
  const dom = Object.assign(document.createElement('span'), {
    className: 'auto-seam',
    title: 'Auto slide cut — drag to place the break yourself',
  })
  dom.dataset['autoSeam'] = ''
  dom.addEventListener('mousedown', (press) => {
    // Asked at the press, because edits may have carried the widget along since it was drawn.
    const start = getPos()
    if (start === undefined || !editor.isEditable) return
    const room = roomAround(editor.state.doc, start)
    let pos = start
    // The next command finds the widget by its from, so pos has to follow each one sent.
    const moveTo = (to: number, isRolling: boolean) => {
      sendToSeams(editor, { moveSeam: { ...seam, from: pos, to, isRolling } })
      pos = to
    }
    followDrag(press, {
      move: (event) => moveTo(clampTo(room, wordBoundaryAt(editor.view, event) ?? pos), true),
      end(release, hasMoved) {
        // Sent even when the place is unchanged, to drop the rolling look; after Escape it also
        // puts the widget back at start.
        moveTo(release ? pos : start, false)
        if (release && hasMoved) editor.commands.insertSlideBreak(pos)
      },
    })
  })
  return dom
}

function runSeamCommand(editor: Editor, seams: DecorationSet, doc: DocumentNode, command: SeamCommand): DecorationSet {
  // An undefined from searches the whole set, and an undefined segIndex matches every segment of
  // the hid. So clear passes neither, replaceSegment the index alone, and moveSeam both.
  const without = (from: number | undefined, hid: string, segIndex?: number) =>
    seams.remove(
      seams.find(from, from, (spec: SeamSpec) => spec.hid === hid && (segIndex ?? spec.segIndex) === spec.segIndex),
    )
  const widget = (pos: number, { hid, segIndex }: SeamSpec, isRolling = false) => {
    const draw = (_view: EditorView, getPos: () => number | undefined) => {
      const dom = createAutoSeamWidget(editor, { hid, segIndex }, getPos)
      dom.classList.toggle('is-rolling', isRolling)
      return dom
    }
    return Decoration.widget(pos, draw, { autoSeam: true, hid, segIndex, stopEvent: () => true })
  }
  if ('clear' in command) return without(undefined, command.clear.hid)
  if ('moveSeam' in command) {
    const seam = command.moveSeam
    return without(seam.from, seam.hid, seam.segIndex).add(doc, [widget(seam.to, seam, seam.isRolling)])
  }
  const segment = command.replaceSegment
  // Positions outside the document are dropped; both 0 and the content size itself are allowed.
  const added = segment.positions
    .filter((pos) => pos >= 0 && pos <= doc.content.size)
    .map((pos) => widget(pos, segment))
  return without(undefined, segment.hid, segment.segIndex).add(doc, added)
}

const autoSeamPlugin = (editor: Editor) =>
  new Plugin({
    key: seamKey,
    state: {
      init: () => DecorationSet.empty,
      apply(tr, before) {
        // Mapped before the command runs, so that the search for old widgets and the placing of
        // new ones use the same document's positions.
        const seams = before.map(tr.mapping, tr.doc)
        const command = tr.getMeta(seamKey) as SeamCommand | undefined
        return command ? runSeamCommand(editor, seams, tr.doc, command) : seams
      },
    },
    props: { decorations: (state) => seamKey.getState(state) },
  })

/** Cuts a highlight into several slides. */
export const slideBreak = Node.create({
  name: 'slideBreak',
  group: 'inline',
  inline: true,
  atom: true,
  selectable: false,
  parseHTML: () => [{ tag: 'span[data-slide-break]' }],
  renderHTML: () => ['span', { class: 'slide-break', 'data-slide-break': '' }],
  addCommands: () => ({
    insertSlideBreak:
      (pos) =>
      ({ tr, dispatch }) => {
        // A break is inline, so it is refused where the parent does not take inline content.
        if (!tr.doc.resolve(pos).parent.inlineContent) return false
        // Without dispatch the command is only being tried, and the transaction must stay
        // unchanged.
        if (dispatch) settleAt(addSlideBreak(tr, pos), pos)
        return true
      },
  }),
  addNodeView:
    () =>
    ({ view, getPos }) => {
      const dom = Object.assign(document.createElement('span'), {
        className: 'slide-break',
        contentEditable: 'false',
        title: 'Slide break — drag to move, × to remove',
      })
      dom.dataset['slideBreak'] = ''
      // The arguments are worked out before the dispatch, so each getPos still gives the old
      // place. The break is an atom and fills one position.
      const remove = () => view.dispatch(settleAt(view.state.tr.delete(getPos()!, getPos()! + 1), getPos()!))
      dom.append(createRemoveButton('slide-break-x', remove))
      dom.addEventListener('mousedown', (press) => view.editable && dragBreak(view, press, getPos()!))
      return { dom, stopEvent: () => true }
    },
  addProseMirrorPlugins() {
    return [autoSeamPlugin(this.editor)]
  },
})
