import { EditorState } from '@tiptap/pm/state'
import { afterEach, expect, it, vi } from 'vitest'
import type { RichTextNode } from '../../../model/records.ts'
import { readDocumentContent } from '../editor/documentSchema.ts'
import { filterSlashCommands } from '../editor/slashCommands.ts'
import { snapToWordBoundary } from '../editor/textDrag.ts'
import { normalizeWebAddress, parseVideoArgument } from '../webMedia.ts'
import { detectHighlightType, type BlockKind } from './detectHighlightType.ts'
import { collectHighlightNotes, extractHighlights } from './highlightRuns.ts'
import { restoreImportedHighlightTypes } from './highlightTag.ts'
import { HighlightTracker, type HighlightChange } from './HighlightTracker.ts'
import { convertHighlightRange } from './passages.ts'
import { runsToTextContent, textOfRuns } from './richTextRuns.ts'

const plain = (text: string): RichTextNode => ({ type: 'text', text })
const marked = (text: string, hid: string | null = 'a', type = 'slide', origin = 'user'): RichTextNode => ({
  ...plain(text),
  marks: [{ type: 'highlightTag', attrs: { type, hid, origin } }],
})
const p = (...content: RichTextNode[]): RichTextNode => ({ type: 'paragraph', content })
const docOf = (...content: RichTextNode[]) => readDocumentContent({ type: 'doc', content })
const list = (...texts: string[]) => ({
  type: 'bulletList',
  content: texts.map((text) => ({ type: 'listItem', content: [p(marked(text))] })),
})
afterEach(() => vi.useRealTimers())

it.each<[string, RichTextNode[], string[]]>([
  ['neighbouring paragraphs', [p(marked('One')), p(marked('Two', 'b'))], ['One\nTwo']],
  ['an empty paragraph between', [p(marked('One')), p(), p(marked('Two', 'b'))], ['One', 'Two']],
  ['a rule between', [p(marked('One')), { type: 'horizontalRule' }, p(marked('Two'))], ['One\nTwo']],
  ['another type', [p(marked('One')), p(marked('Two', 'b', 'quote'))], ['One', 'Two']],
  ['another origin', [p(marked('One')), p(marked('Two', 'b', 'slide', 'imported'))], ['One', 'Two']],
  ['the items of a list', [p(marked('Points')), list('One', 'Two')], ['Points\nOne\nTwo']],
])('reads highlights across %s', (_name, blocks, texts) => {
  expect(extractHighlights({ doc: docOf(...blocks) }).map(({ text }) => text)).toEqual(texts)
})

it('cuts a highlight at its breaks, and counts a blank stretch without making a slide of it', () => {
  const doc = docOf(p(marked(' '), { type: 'slideBreak' }, marked('One '), { type: 'slideBreak' }, marked('Two')))
  const { segments } = convertHighlightRange(doc, extractHighlights({ doc })[0]!)
  expect(segments.map(({ ordinal, runs }) => [ordinal, textOfRuns(runs)])).toEqual([
    [1, 'One'],
    [2, 'Two'],
  ])
  expect([5, 6].map((pos) => snapToWordBoundary({ doc }, pos - 1))).toEqual([3, 6])
})

it('gives notes to the passage above them', () => {
  const note = (text: string) => [p(marked(text, text, 'note')), p()]
  const doc = docOf(...note('lost'), p(marked('Point')), ...note('first'), ...note('second'))
  expect(collectHighlightNotes(extractHighlights({ doc }))).toEqual([
    { ownerId: 'a', ownerText: 'Point', notes: 'first\n\nsecond' },
  ])
})

it('keeps the words of nodes and marks that it does not know', () => {
  const odd = { type: 'callout', content: [{ ...plain('Kept'), marks: [{ type: 'sparkle' }] }] }
  expect(docOf({ type: 'columns', content: [odd, p(plain('too'))] }).toString()).toBe(
    'doc(paragraph("Kept"), paragraph("too"))',
  )
})

it('gives highlights that come in again their ids, and their types while their words are the same', () => {
  const before = docOf(p(marked('Same  words', 'a', 'scripture')), p(), p(marked('Old', 'b', 'quote', 'imported')))
  const fresh = docOf(
    p(marked('same words', 'x', 'slide', 'imported')),
    p(),
    p(marked('New', 'y', 'slide', 'imported')),
  )
  const doc = restoreImportedHighlightTypes(fresh, extractHighlights({ doc: before }))
  expect(extractHighlights({ doc }).map(({ id, type }) => `${id} ${type}`)).toEqual(['a scripture', 'b slide'])
})

function track(...blocks: RichTextNode[]) {
  vi.useFakeTimers()
  let state = EditorState.create({ doc: docOf(...blocks) })
  const told: string[] = []
  const texts = (runs: HighlightChange['runs']) => runs.map(({ text }) => text).join('|')
  const tracker = new HighlightTracker(state.doc, ({ replaced, runs }) =>
    told.push(`${texts(replaced)} > ${texts(runs)}`),
  )
  const edit = (change: (tr: EditorState['tr']) => EditorState['tr'], isUndoRedo = false) => {
    const tr = change(state.tr)
    state = state.apply(tr)
    tracker.sync({ doc: state.doc, mapping: tr.mapping, isUndoRedo })
  }
  return { edit, told, first: state.doc }
}

it('makes the slides of an edited highlight once, after a pause', () => {
  const { edit, told } = track(p(marked('grace')))
  for (const letter of 'xyz') edit((tr) => tr.insertText(letter, 3))
  expect(told).toEqual([])
  vi.runAllTimers()
  expect(told).toEqual(['grace > grzyxace'])
})

it('removes the slides of deleted words, though the same words stand elsewhere, and brings them back with undo', () => {
  const { edit, told, first } = track(p(marked('Amen')), p(plain('Amen')))
  edit((tr) => tr.delete(1, 5))
  edit((tr) => tr.insert(1, first.slice(1, 5).content), true)
  expect(told).toEqual(['Amen > ', 'Amen > Amen'])
})

it.each([
  [false, []],
  [true, ['Amen > ']],
])('with only the colour taken off (by undo: %s) tells %j', (isUndo, expected) => {
  const { edit, told } = track(p(marked('Amen')))
  edit((tr) => tr.removeMark(1, 5), isUndo)
  vi.runAllTimers()
  expect(told).toEqual(expected)
})

it('replaces the slides of both when two highlights grow together', () => {
  const { edit, told } = track(p(marked('One')), p(), p(marked('Two', 'b')))
  edit((tr) => tr.delete(5, 7))
  vi.runAllTimers()
  expect(told).toEqual(['Two|One > One\nTwo'])
})

it.each<[string, BlockKind[], string | undefined]>([
  ['Grace', ['heading1'], 'title'],
  ['For God so loved the world.\n— John 3:16 (KJV)', ['blockquote'], 'scripture'],
  ['Be yourself.', ['blockquote'], 'quote'],
  ['“Be yourself.” — Oscar Wilde', [], 'quote'],
  ['Three things\nFaith\nHope', ['paragraph', 'list'], 'bullets'],
  ['We meet at 10:30', ['paragraph'], undefined],
])('takes %j in %j for %s', (text, kinds, type) => {
  expect(detectHighlightType(text, kinds)?.primaryType).toBe(type)
})

it.each([
  ['', 5, ''],
  ['vid', 1, ''],
  ['website church.example/a b', 1, 'church.example/a b'],
  ['slide br', 1, 'br'],
  [' or not', 0, 'or not'],
  ['photo of us', 0, 'of us'],
])('finds commands for "/%s"', (query, count, arg) => {
  expect(filterSlashCommands(query, 'prose')).toMatchObject({ items: { length: count }, arg })
})

it.each([
  ['church.example', 'https://church.example/', 'link'],
  ['church.example:8080/a', 'https://church.example:8080/a', 'link'],
  [' JavaScript:alert(1)', null, 'refused'],
  ['file:///etc/passwd', null, 'refused'],
  ['', null, 'browse'],
])('reads the address %j', (typed, address, kind) => {
  expect([normalizeWebAddress(typed), parseVideoArgument(typed).kind]).toEqual([address, kind])
})

it('keeps a typed translation, and the styles of the first language', () => {
  const runs = [{ text: 'Grâce', pos: 0, style: { fontWeight: 700 } }]
  const before = { content: { literal: { values: { en: 'Grace' } } }, primaryLanguage: 'en' }
  const existingStructured = { content: 'Grace', lines: [] }
  expect(runsToTextContent(runs, { ...before, activeLanguage: 'fr', existingStructured })).toEqual({
    content: { literal: { values: { en: 'Grace', fr: 'Grâce' }, locked: { fr: true } } },
    structuredText: existingStructured,
  })
  expect(runsToTextContent(runs, { ...before, activeLanguage: 'en', existingStructured })).toMatchObject({
    content: { literal: { values: { en: 'Grâce' } } },
    structuredText: { content: 'Grâce' },
  })
})
