import { Extension, Node, type Editor, type Extensions } from '@tiptap/core'
import { TextSelection, type Transaction } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { createRemoveButton } from '../editor/slideBreaks.ts'
import { followDrag } from '../editor/textDrag.ts'
import { createSongSlideId } from './applySongDocument.ts'
import { chordLayer } from './chordLayer.ts'

/** Of the slide that begins here. It is never copied: a copy begins another slide. */
const slideId = { default: null, rendered: false, keepOnSplit: false, parseHTML: () => null }

/** Before the line that the pointer is nearest to, unless a slide begins there anyway. */
function dropTarget(view: EditorView, { clientX, clientY }: MouseEvent): { pos: number; box: DOMRect } | null {
  const lines: { pos: number; box: DOMRect }[] = []
  view.state.doc.forEach((node, pos, index) => {
    if (node.type.name !== 'paragraph' || view.state.doc.maybeChild(index - 1)?.type !== node.type) return
    lines.push({ pos, box: (view.nodeDOM(pos) as Element).getBoundingClientRect() })
  })
  const distance = ({ top, left, right }: DOMRect) =>
    Math.abs(top - clientY) + Math.max(0, left - clientX, clientX - right)
  const own = view.dom.querySelector('.song-slide-break.is-dragging')!.getBoundingClientRect()
  const [nearest] = lines.toSorted((a, b) => distance(a.box) - distance(b.box))
  return nearest && distance(nearest.box) < distance(own) ? nearest : null
}

function moveBreak(view: EditorView, from: number, to: number): void {
  const tr = view.state.tr.delete(from, from + 1)
  view.dispatch(tr.insert(tr.mapping.map(to), view.state.doc.nodeAt(from)!))
}

function dragSongBreak(view: EditorView, press: MouseEvent, bar: HTMLElement, getPos: () => number | undefined) {
  const line = Object.assign(document.createElement('div'), { className: 'song-slide-break-drop', hidden: true })
  document.body.append(line)
  bar.classList.add('is-dragging')
  return followDrag(press, {
    move(event) {
      const box = dropTarget(view, event)?.box
      line.hidden = !box
      if (box) Object.assign(line.style, { top: `${box.top}px`, left: `${box.left}px`, width: `${box.width}px` })
    },
    end(release, hasMoved) {
      const [target, pos] = [release && hasMoved && dropTarget(view, release), getPos()]
      line.remove()
      bar.classList.remove('is-dragging')
      if (target && pos !== undefined) moveBreak(view, pos, target.pos)
    },
  })
}

const songSlideBreak = Node.create({
  name: 'songSlideBreak',
  group: 'block',
  atom: true,
  addAttributes: () => ({ slideId }),
  parseHTML: () => [{ tag: 'div[data-song-slide-break]' }],
  renderHTML: () => ['div', { 'data-song-slide-break': '' }],
  addNodeView:
    () =>
    ({ view, getPos }) => {
      const dom = Object.assign(document.createElement('div'), {
        className: 'song-slide-break',
        contentEditable: 'false',
        title: 'Drag to move this slide break — everything below starts a new slide',
      })
      const label = Object.assign(document.createElement('span'), {
        className: 'song-slide-break-label',
        textContent: 'Slide Break',
      })
      const removeBreak = () => view.dispatch(view.state.tr.delete(getPos()!, getPos()! + 1))
      let endDrag = () => {}
      dom.dataset['songSlideBreak'] = ''
      dom.append(label, createRemoveButton('song-slide-break-x', removeBreak))
      dom.addEventListener('mousedown', (press) => {
        if (press.button === 0) endDrag = dragSongBreak(view, press, dom, getPos)
      })
      return {
        dom,
        stopEvent: () => true,
        update: ({ type }) => type.name === 'songSlideBreak',
        destroy: () => endDrag(),
      }
    },
})

const textBlock = (name: string, tag: string, attributes = {}) =>
  Node.create({
    name,
    group: 'block',
    content: 'text*',
    addAttributes: () => attributes,
    parseHTML: () => [{ tag }],
    renderHTML: () => [tag, 0],
  })

/** A song's sheet holds section names, lines and breaks, and no styles: slides have none of their own for them. */
export const songExtensions = (): Extensions => [
  Node.create({ name: 'doc', topNode: true, content: 'block+' }),
  textBlock('paragraph', 'p'),
  textBlock('heading', 'h3', { level: { default: 3, rendered: false }, slideId }),
  Node.create({ name: 'text', group: 'inline' }),
  songSlideBreak,
  Extension.create({ name: 'chords', addProseMirrorPlugins: () => [chordLayer()] }),
]

/** Gives every heading and break a slide of its own to stand for. */
export function nameNewSlides(tr: Transaction): Transaction {
  const seen = new Set<unknown>([null])
  tr.doc.forEach(({ type, attrs }, pos) => {
    if (type.name === 'paragraph') return
    if (seen.has(attrs['slideId'])) tr.setNodeAttribute(pos, 'slideId', createSongSlideId())
    seen.add(attrs['slideId'])
  })
  return tr
}

/** The position between two blocks where the cursor is; a line is cut in two when the cursor stands inside it. */
function openAtCaret(tr: Transaction): number {
  const { $from } = tr.selection
  if (!$from.depth) return $from.pos
  if (!$from.parentOffset && $from.parent.type.name === 'paragraph') return $from.before()
  if ($from.parent.type.name === 'paragraph' && $from.pos < $from.end()) {
    tr.split($from.pos)
    return $from.pos + 1
  }
  if (tr.doc.nodeAt($from.after())?.type.name !== 'paragraph')
    tr.insert($from.after(), tr.doc.type.schema.node('paragraph'))
  return $from.after()
}

export function insertBreakAtCaret({ state: { tr, schema }, view }: Editor): void {
  const pos = openAtCaret(tr)
  tr.insert(pos, schema.node('songSlideBreak'))
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, pos + 2)).scrollIntoView())
  view.focus()
}

/** Its name is selected, to be typed over. */
export function insertSectionAtCaret({ state: { tr, schema }, view }: Editor, name: string): void {
  const pos = openAtCaret(tr)
  const above = tr.doc.resolve(pos).nodeBefore
  const isBreak = above?.type.name === 'songSlideBreak'
  const start = isBreak ? pos - 1 : pos
  tr.replaceWith(start, pos, schema.node('heading', isBreak ? above.attrs : null, schema.text(name)))
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, start + 1, start + 1 + name.length)).scrollIntoView())
  view.focus()
}
