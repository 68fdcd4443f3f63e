import { Plugin, PluginKey, type EditorState, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet, type EditorView } from '@tiptap/pm/view'
import { createChordId } from '../../../content/songs/songIds.ts'
import { followDrag } from '../editor/textDrag.ts'
import type { DocumentChord } from './songSheet.ts'

export interface ChordLayer {
  chords: readonly DocumentChord[]
  editingId: string | null
  /** Where a click would add a chord. */
  spot: number | null
}
const chordKey = new PluginKey<ChordLayer>('chords')
export const chordLayerOf = (state: EditorState): ChordLayer => chordKey.getState(state)!
export const withChords = (tr: Transaction, change: Partial<ChordLayer>): Transaction => tr.setMeta(chordKey, change)
export const changesChords = (tr: Transaction): boolean =>
  Boolean((tr.getMeta(chordKey) as Partial<ChordLayer> | undefined)?.chords)
const tell = (view: EditorView, change: Partial<ChordLayer>) => view.dispatch(withChords(view.state.tr, change))

const isInLine = ({ doc }: EditorState, pos: number) => doc.resolve(pos).parent.type.name === 'paragraph'
/** Null takes it away. */
export function changeChord(view: EditorView, id: string, change: Partial<DocumentChord> | null): void {
  const chords = chordLayerOf(view.state).chords.flatMap((one) =>
    one.id !== id ? one : change ? { ...one, ...change } : [],
  )
  tell(view, { chords, editingId: null })
}
export const editChord = (view: EditorView, editingId: string): void => tell(view, { editingId })
/** Without a name, it is asked for. */
export function addChord(view: EditorView, pos: number, chord = ''): void {
  if (!isInLine(view.state, pos)) return
  const { chords } = chordLayerOf(view.state)
  const id = createChordId(chords.length)
  tell(view, { chords: [...chords, { id, pos, chord }], editingId: chord ? null : id, spot: null })
}

/** A chord goes with its letter, stays at the end of a line, and is deleted with the whole line. */
function mapChord(chord: DocumentChord, { before, doc, mapping }: Transaction): DocumentChord[] {
  const line = before.resolve(chord.pos)
  const [start, end] = [line.start(), line.end()]
  const isLineGone =
    start < end ? mapping.map(start, 1) >= mapping.map(end, -1) : mapping.mapResult(start).deletedAcross
  const pos = mapping.map(chord.pos, chord.pos === end ? -1 : 1)
  return isLineGone || doc.resolve(pos).parent.type.name !== 'paragraph' ? [] : [{ ...chord, pos }]
}

/** The letter that the pointer stands above; null when it is not in the band of chords. */
function letterBelow(
  view: EditorView,
  { clientX: left, clientY: top }: MouseEvent,
  { isAnywhere = false } = {},
): number | null {
  const reach = view.coordsAtPos(view.state.selection.from)
  const pos = view.posAtCoords({ left, top: top + (reach.bottom - reach.top) / 2 })?.pos
  if (pos === undefined || !isInLine(view.state, pos)) return null
  const letter = view.coordsAtPos(pos)
  const height = letter.bottom - letter.top
  const isAbove = top < letter.top && top > letter.top - 0.8 * height && Math.abs(letter.left - left) < 3 * height
  return isAnywhere || isAbove ? pos : null
}

function createChordGlyph(view: EditorView, own: DocumentChord): HTMLElement {
  const glyph = Object.assign(document.createElement('span'), { className: 'chord', textContent: own.chord })
  glyph.dataset['chordId'] = own.id
  glyph.style.marginLeft = `${own.offsetX ?? 0}px`
  glyph.addEventListener('dblclick', () => editChord(view, own.id))
  glyph.addEventListener('mousedown', (press) => {
    if (press.button !== 0) return
    const start = chordLayerOf(view.state).chords.find(({ id }) => id === own.id)!
    followDrag(press, {
      move(event) {
        const pos = letterBelow(view, event, { isAnywhere: true })
        if (pos !== null) changeChord(view, own.id, { pos, offsetX: 0 })
      },
      end: (release, hasMoved) => hasMoved && !release && changeChord(view, own.id, start),
    })
  })
  return glyph
}

function chordRow(pos: number, key: string, fill: (view: EditorView) => HTMLElement[]): Decoration {
  const draw = (view: EditorView) => {
    const [anchor, row] = [document.createElement('span'), document.createElement('span')]
    anchor.className = 'chord-anchor'
    row.append(...fill(view))
    anchor.append(row)
    return anchor
  }
  return Decoration.widget(pos, draw, { key, side: 1, ignoreSelection: true, stopEvent: () => true })
}

function drawChords(state: EditorState): DecorationSet {
  const { chords, spot } = chordLayerOf(state)
  const rows = [...new Set(chords.map(({ pos }) => pos))].map((pos) => {
    const here = chords.filter((one) => one.pos === pos)
    const key = JSON.stringify(here.map(({ id, chord, offsetX }) => [id, chord, offsetX]))
    return chordRow(pos, key, (view) => here.map((one) => createChordGlyph(view, one)))
  })
  const plus = () => [Object.assign(document.createElement('span'), { className: 'chord-spot', textContent: '+' })]
  return DecorationSet.create(state.doc, spot === null ? rows : [...rows, chordRow(spot, 'spot', plus)])
}

const nearestChordPx = 25
function findSpot(view: EditorView, event: MouseEvent): number | null {
  const isBusy = event.buttons || chordLayerOf(view.state).editingId || view.dom.classList.contains('chords-hidden')
  const isNear = (glyph: Element) => {
    const { left, right, top, bottom } = glyph.getBoundingClientRect()
    const { clientX: x, clientY: y } = event
    return y > top - 5 && y < bottom + 5 && x > left - nearestChordPx && x < Math.max(right, left + nearestChordPx)
  }
  return isBusy || [...view.dom.querySelectorAll('.chord')].some(isNear) ? null : letterBelow(view, event)
}
function offerSpot(view: EditorView, spot: number | null): void {
  if (spot !== chordLayerOf(view.state).spot) tell(view, { spot })
}

/** The chords above a song's words: drawn, dragged, named and added. */
export const chordLayer = (): Plugin<ChordLayer> =>
  new Plugin<ChordLayer>({
    key: chordKey,
    state: {
      init: () => ({ chords: [], editingId: null, spot: null }),
      apply(tr, layer) {
        const moved = tr.docChanged && { chords: layer.chords.flatMap((chord) => mapChord(chord, tr)), spot: null }
        return { ...layer, ...moved, ...(tr.getMeta(chordKey) as Partial<ChordLayer> | undefined) }
      },
    },
    props: {
      decorations: drawChords,
      handleDOMEvents: {
        mousemove: (view, event) => offerSpot(view, findSpot(view, event)),
        mouseleave: (view) => offerSpot(view, null),
        mousedown(view, press) {
          const { spot } = chordLayerOf(view.state)
          if (spot === null || press.button !== 0) return false
          press.preventDefault()
          addChord(view, spot)
          return true
        },
      },
    },
  })
