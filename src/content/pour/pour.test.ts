import { expect, it, vi } from 'vitest'
import type { Layer } from '../../layers/layer.ts'
import { applyStyleToRange, buildStructuredText } from '../../text/structuredText.ts'
import { createDefaultTextLayer } from '../layouts/defaultLayers.ts'
import { engine, measure } from './engineFixture.ts'
import { fillTextIntoLayers, type FillOptions } from './fillText.ts'
import { chunkTextForSlot, distributeTokensByCapacity, flowTextIntoSlots, packVersesIntoChunks } from './flowText.ts'
import { inferLayerRole, inferSlideKind } from './inferRoles.ts'
import { buildKindContentFields, perCharacterStyles } from './kindFields.ts'
import { parseInlineChords, stackLyricRows } from './lyricRows.ts'
import { bindTo, type PourItem } from './pourItem.ts'
import { mapFieldsToPourItems, type UnplacedField } from './pourItems.ts'
import { setRoleFieldText } from './roleFields.ts'
import { roleSchemaFor } from './roleSchemas.ts'
import { splitBlockByKind, splitHeadingParts } from './textKinds.ts'
import { textsOverSlides } from './spreadItems.ts'
import { boxesLeftOut, describeTextSlot, withFlowKeys } from './textSlots.ts'
import { splitSentences, tokenizeWords } from './wordTokens.ts'

vi.spyOn(console, 'log').mockImplementation(() => {})
vi.spyOn(console, 'warn').mockImplementation(() => {})
/** Two lines of twenty letters. */
const box = (roleId: string, more: object = {}): Layer =>
  createDefaultTextLayer({
    name: 'Box',
    roleId,
    content: 'sample',
    x: 0,
    y: 0,
    width: 400,
    height: 100,
    fontSize: 40,
    zIndex: 1,
    ...more,
  })
const slot = (more: object = {}) => describeTextSlot(box('body', more), 'body')
const fill = (layers: Layer[], items: PourItem[], options: Partial<FillOptions> = {}) =>
  fillTextIntoLayers({ layers }, items, { engine, ...options }).layers
const said = (layers: Layer[]) => layers.map(({ role, text }) => `${role}: ${text!.content as string}`)

it.each([
  ['a well-known psalm of King David', ['a', 'well-known', 'psalm', 'of', 'King David']],
  ['read 1 John 4:8 in New York', ['read', '1 John 4:8', 'in', 'New York']],
  ['Great Is Thy Faithfulness', ['Great', 'Is', 'Thy', 'Faithfulness']],
])('keeps together what belongs together in "%s"', (text, tokens) => {
  expect(tokenizeWords(text).map((token) => token.text)).toEqual(tokens)
})

it('ends sentences at their stops and not inside numbers', () => {
  const text = 'It is 3.5 miles. Is it?  “Yes.” So go'
  expect(splitSentences(text).map(({ start, end }) => text.slice(start, end))).toEqual([
    'It is 3.5 miles. ',
    'Is it?  ',
    '“Yes.” ',
    'So go',
  ])
})

it('cuts between sentences and loses no sign', () => {
  const text =
    'He said, “Come to me.” “All who are weary, rest!” And they came from every town and village around the lake.'
  const chunks = chunkTextForSlot({ text }, slot(), measure, 'sentence')
  expect(chunks.slice(0, 2)).toEqual(['He said, “Come to me.”', '“All who are weary, rest!”'])
  expect(chunks.join(' ')).toBe(text)
  expect(chunkTextForSlot({ text: 'aaaa bbbb' }, slot({ width: 10 }), measure, 'word')).toEqual(['aaaa', 'bbbb'])
})

it('leaves every box a word, and counts what it cuts off', () => {
  const slots = [slot(), slot(), slot()]
  const shares = (text: string) =>
    Object.values(distributeTokensByCapacity(tokenizeWords(text), slots, measure)).map((one) => one.length)
  expect([shares('one'), shares('one two')]).toEqual([
    [1, 0, 0],
    [1, 1, 0],
  ])
  const flow = { id: '', role: 'body', members: [], overflow: 'truncate', breakAt: 'word', split: 'greedyFit' } as const
  const { fit } = flowTextIntoSlots({ text: 'word '.repeat(10) }, flow, [slots[0]!], measure)
  expect(Object.values(fit)[0]).toMatchObject({ overflow: 'truncated', droppedCharCount: 9 })
})

it('packs whole verses and cuts only one that is too long', () => {
  const verses = ['Be still.', 'And know.', 'This one is far too long. It has to be cut in two.'].map((text, at) => ({
    text,
    ref: `v${at}`,
  }))
  const chunks = packVersesIntoChunks({ text: 'x', structure: { verses } }, slot(), measure)
  expect(chunks.map(({ meta }) => meta.verseRefs.join())).toEqual(['v0,v1', 'v2', 'v2'])
})

it.each([
  ['scripture', 'For God so loved —\nJohn 3:16', ['For God so loved', 'John 3:16']],
  ['scripture', 'God is love. (1 John 4:8)', ['God is love.', '1 John 4:8']],
  ['scripture', 'John 3:16', ['John 3:16']],
  ['scripture', 'We meet in Room 12', ['We meet in Room 12']],
  ['quote', '“Be kind.” — Ada Smith', ['“Be kind.”', 'Ada Smith']],
  ['quote', 'Grace — Amazing grace', ['Grace — Amazing grace']],
])('splits a %s: %s', (kind, text, parts) => {
  expect(splitBlockByKind(text, kind).map((part) => part.text)).toEqual(parts)
})

it('splits a heading at a colon, but not a reference or a time', () => {
  expect(splitHeadingParts('Romans 8:28 at 10:30', 2)).toHaveLength(1)
  expect(said(fill([box('heading'), box('subheading')], [{ role: 'title', content: 'Hope: week two' }]))).toEqual([
    'heading: Hope:',
    'subheading: week two',
  ])
})

it('finds a box for every item, or makes one', () => {
  const items = [
    { role: 'heading', content: 'Hope' },
    { role: 'reference', content: 'Psalm 42' },
  ]
  const [, side] = fill([box('heading')], items)
  expect(side).toMatchObject({ name: 'Reference', y: 100, height: 80, text: { content: 'Psalm 42', fontSize: 20 } })
  expect(said(fill([box('heading')], items, { noAutoCreate: true }))).toEqual(['heading: Hope'])
  expect(fill([], items)[0]).toMatchObject({ x: 192, y: 380, width: 1536, height: 320 })
  const clock = box('timer', { dataBinding: bindTo('{clock.time}') })
  expect(fill([clock], items)).toEqual([clock])
  const liturgy = [
    { role: 'body', content: 'Amen' },
    { role: 'response', content: 'We do' },
  ]
  expect(said(fill([box('response'), box('call')], liturgy))).toEqual(['response: We do', 'call: Amen'])
})

it('empties unfilled boxes, or only those that were meant', () => {
  const layers = [box('heading'), box('body'), box('date')]
  const targeted = { clearUnfilled: 'targeted', targetedRoles: new Set(['body']) }
  expect(said(fill(layers, [{ role: 'heading', content: 'A' }], targeted))).toEqual([
    'heading: A',
    'body: ',
    'date: sample',
  ])
})

it('flows a long text over the boxes of its role in reading order, whole', () => {
  const content = Array.from({ length: 60 }, (_, at) => `w${at},`).join(' ')
  const [right, left] = fill([box('body', { x: 500 }), box('body')], [{ role: 'body', content }])
  expect(`${left!.text!.content as string} ${right!.text!.content as string}`).toBe(content)
  expect(right!.text!.fittedFontSize).toBeLessThan(40)
})

it('lets the words run through the boxes that a text flow names', () => {
  const boxes = [box('body', { content: 'old' }), box('body', { y: 200 }), box('body', { y: 400 })]
  const byId = { role: 'body', members: [boxes[2]!.id, boxes[1]!.id, boxes[0]!.id], excluded: [boxes[1]!.id] }
  const textFlows = withFlowKeys([byId], [{ layers: boxes }])
  const copies = boxes.map((one) => ({ ...one, id: `copy of ${one.id}` }))
  const words = 'one two three four five six seven eight nine ten'
  const filled = fill(copies, [{ role: 'body', content: words }], { textFlows }).map(({ text }) => text!.content)
  expect([filled[1], `${filled[2] as string} ${filled[0] as string}`]).toEqual(['', words])
  expect(boxesLeftOut(copies, textFlows)).toEqual([copies[1]])
})

it('cuts the rest, or goes on in a new slide, where a text flow says so', () => {
  const boxes = [box('body'), box('body', { y: 200 })]
  const content = Array.from({ length: 60 }, (_, at) => `w${at}`).join(' ')
  const item = { role: 'body', content }
  const flowOf = (overflow: string) => ({ textFlows: [{ role: 'body', members: boxes.map(({ id }) => id), overflow }] })
  const [, last] = fill(boxes, [item], flowOf('truncate'))
  expect(last!.text!.content).not.toContain('w59')
  const slides = textsOverSlides(item, boxes, { measure, ...flowOf('newSlide') })
  expect([slides.length > 2, slides.join(' ')]).toEqual([true, content])
})

it('maps fields by the schema, sharing a box within a family', () => {
  const unplaced: UnplacedField[] = []
  const fields = { heading: 'Picnic', date: 'Sunday', time: '{clock.time}', location: 'Park', cta: 'Come', media: 'x' }
  const items = mapFieldsToPourItems(
    fields,
    roleSchemaFor('event'),
    [box('heading'), box('date'), box('time')],
    unplaced,
  )
  expect(items.map(({ role }) => role)).toEqual(['heading', 'date', 'time', 'cta'])
  expect(items[2]).toMatchObject({ content: '[time]\nPark', dataBinding: { template: '{clock.time}\nPark' } })
  expect(unplaced).toEqual([{ role: 'cta', kind: 'text' }])
})

it('adds a field under one id in every variant', () => {
  const slide = { variants: { 'en.hd.main': { layers: [box('body')] }, 'en.square.main': { layers: [] } } }
  const added = setRoleFieldText({ slide, role: 'text', value: 'Hello' })
  expect(
    Object.values(added.slide.variants).map(({ layers }) => layers.map((one) => [one.id, one.text!.content])),
  ).toEqual(Array(2).fill([[slide.variants['en.hd.main'].layers[0]!.id, 'Hello']]))
})

it.each([
  ['(1 John 4:8)', 30, 'reference', 0.95],
  ['As John 3:16 says, God loves', 30, 'body', 0.8],
  ['12/24/2026', 30, 'caption', 0.9],
  ['Dec. 24, 2026', 30, 'caption', 0.9],
  ['welcome home', 72, 'heading', 0.85],
  ['a'.repeat(60), 72, 'heading', 0.65],
])('guesses the role of "%s"', (content, fontSize, role, confidence) => {
  expect(inferLayerRole(box('', { content, fontSize }), { width: 1920, height: 1080 })).toMatchObject({
    role,
    confidence,
  })
})

it('guesses the kind of a slide', () => {
  const kinds = ['• a\n• b', '• a', '“Be kind”', 'John 3:16'].map((content) => inferSlideKind([box('', { content })]))
  expect([...kinds, inferSlideKind([])]).toEqual(['bullets', 'generic', 'quote', 'scripture', undefined])
})

it('reads inline chords and leaves other brackets', () => {
  expect(parseInlineChords('[Chorus] sing')).toBeNull()
  expect(parseInlineChords('[G]Amazing [C/E]grace')!.songLines[0]).toMatchObject({
    lyrics: 'Amazing grace',
    chords: [{ position: 0 }, { chord: 'C/E', position: 8 }],
  })
})

it('stacks coming slides until the box is full, with each label once', () => {
  const lyrics = box('body', { content: 'a\nb', height: 280 })
  lyrics.text!['lyricFlow'] = { gap: 0 }
  const rows = ['', 'c\nd', 'e\nf', 'g'].map((content, at) => ({
    slideId: `s${at}`,
    label: 'Verse',
    source: { text: { ...lyrics.text!, content } },
  }))
  const stacked = stackLyricRows(lyrics, rows, ({ text }) => (text!.content as string).split('\n').length * 50)
  expect(stacked.map(({ text, y }) => [text!.content, y])).toEqual([
    ['Verse', 0],
    ['a\nb', 26],
    ['c\nd', 126],
    ['e', 226],
  ])
})

it('takes a styled list apart into heading and points, without its markers and the look that all of it has', () => {
  const all = applyStyleToRange(
    buildStructuredText('Ways\n- Listen\n2. Give'),
    { start: 0, end: 21 },
    { fontFamily: 'Georgia' },
  )
  const [body, heading] = buildKindContentFields(
    'bullets',
    '',
    applyStyleToRange(all, { start: 17, end: 21 }, { fontWeight: 700 }),
  )
  expect([body, heading]).toMatchObject([
    { content: 'Listen\nGive', listStyle: { type: 'bullet' } },
    { role: 'heading', content: 'Ways' },
  ])
  const styles = perCharacterStyles(body!.structuredText!)
  expect([styles[0], styles[7]]).toEqual([{}, { fontWeight: 700 }])
})
