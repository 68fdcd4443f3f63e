import { expect, it } from 'vitest'
import { findNotedSlide, resolveNotesContext, type NotesPlace } from './notesContext.ts'
import { placeInViewport, withSize } from './notesWindow.ts'

const nowhere: NotesPlace = {
  editorMode: 'home',
  activeSlideId: 'open',
  caretSlideId: null,
  ovcActiveSlideId: null,
  liveSlideId: 'live',
}
it.each<[Partial<NotesPlace>, string | null]>([
  [{ editorMode: 'design' }, 'open design true'],
  [{ editorMode: 'design', activeSlideId: null }, null],
  [{ editorMode: 'document' }, 'open document true'],
  [{ editorMode: 'document', caretSlideId: 'caret' }, 'caret document true'],
  [{ editorMode: 'control', ovcActiveSlideId: 'chosen' }, 'chosen control-selected false'],
  [{ editorMode: 'control' }, 'live control-live false'],
  [{ editorMode: 'control', liveSlideId: null }, null],
  [{}, null],
])('shows the notes of the slide in hand: %j', (place, expected) => {
  const context = resolveNotesContext({ ...nowhere, ...place })
  expect(context && Object.values(context).join(' ')).toBe(expected)
})

it('looks for a live slide in the presentation that it came from', () => {
  const file = (notes: string) => ({ slides: [{ id: 's', name: notes, notes }] }) as never
  const state = { slides: [], ovcLiveSlide: { file: file('live') } as never, ovcActivePresentationFile: file('loaded') }
  const read = (context: 'control-live' | 'control-selected', slideId = 's') =>
    findNotedSlide(state, { slideId, context, editable: false })?.notes
  expect([read('control-live'), read('control-selected'), read('control-live', 'gone')]).toEqual([
    'live',
    'loaded',
    undefined,
  ])
})

it('stays in reach and in bounds', () => {
  const viewport = { width: 1000, height: 700 }
  expect(placeInViewport({ x: -50, y: 5000 }, viewport)).toEqual({ x: 0, y: 660 })
  expect(withSize({ x: 0, y: 0, w: 0, h: 0 }, 10, 5000)).toMatchObject({ w: 260, h: 900 })
})
