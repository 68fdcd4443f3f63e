import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { expect, test } from 'vitest'
import { createTextLayer } from '../../layers/factories.ts'
import type { TextRecord } from '../../layers/layer.ts'
import { registerFontBinary } from '../../services/fonts/fontRegistry.ts'
import { applyStyleToRange, buildStructuredText } from '../../text/structuredText.ts'
import type { TextStyle } from '../../text/textValue.ts'
import { layoutTextLayer } from './layoutTextLayer.ts'

const resolve = createRequire(import.meta.url).resolve
const inter = () => new Uint8Array(readFileSync(resolve('@fontsource/inter/files/inter-latin-400-normal.woff')))

/** Without a font a letter is 0.6 of its size wide, which makes lines easy to foresee. */
const layer = (text: Partial<TextRecord>, box: { width?: number; height?: number; x?: number } = {}) => ({
  ...createTextLayer(0, 0),
  width: 120,
  height: 500,
  ...box,
  text: { content: '', fontFamily: 'Nowhere', fontSize: 20, ...text } as TextRecord,
})
const lines = (text: Partial<TextRecord>, width = 120) =>
  layoutTextLayer(layer(text, { width })).lines.map((line) => line.text)

test('words fill lines; empty paragraphs, double spaces and long words stay', () => {
  expect(lines({ content: 'one two three' })).toEqual(['one two', 'three'])
  expect(lines({ content: 'a\n\nb' })).toEqual(['a', '', 'b'])
  expect(lines({ content: 'a  b' })).toEqual(['a  b'])
  expect(lines({ content: 'a incomprehensible b' })).toEqual(['a', 'incomprehensible', 'b'])
  expect(lines({ content: 'one two three', wrap: 'none' })).toEqual(['one two three'])
  expect(lines({ content: '' })).toEqual([''])
})

test('a box that grows sideways keeps its line though it is a little too narrow', () => {
  const content = 'one two'
  expect(lines({ content }, 83.5)).toEqual(['one', 'two'])
  expect(lines({ content, resize: 'auto-width' }, 83.5)).toEqual([content])
})

test('scripts without spaces break between characters, but not before their full stop', () => {
  expect(lines({ content: '一二三四五六七八九十。' }, 120)).toEqual(['一二三四五六七八九', '十。'])
})

test('letters without a font count as 0.6 of their size', () => {
  const layout = layoutTextLayer(layer({ content: 'abcdefghij', letterSpacing: 2 }, { width: 500 }))
  expect(layout.inkWidth).toBe(10 * 20 * 0.6 + 9 * 2)
})

test('the same layer gives the same object until it moves or a font arrives', async () => {
  const text = layer({ content: 'AVAVAV', fontFamily: 'Arrives' }, { width: 500 })
  const first = layoutTextLayer(text)
  expect(layoutTextLayer({ ...text, name: 'other' })).toBe(first)
  expect(layoutTextLayer({ ...text, x: text.x + 1 }).snugBox.x).toBe(first.snugBox.x + 1)
  await registerFontBinary('arrives', inter(), 'Arrives')
  const later = layoutTextLayer(text)
  expect(later.inkWidth).not.toBe(first.inkWidth)
  expect(later.capHeight).toBeCloseTo(20 * 0.727, 1)
})

test('paragraphs keep their distance, and what lies below the box is counted', () => {
  const layout = layoutTextLayer(layer({ content: 'a\nb\nc\nd\ne', fontSize: 40, paragraphSpacing: 0.5 }))
  expect(layout.lineSpaceBefore).toEqual([0, 20, 20, 20, 20])
  const tight = layoutTextLayer(layer({ content: 'a\nb\nc\nd\ne', lineHeight: 1 }, { height: 80 }))
  expect(tight.overset).toEqual({ isOverset: true, oversetLines: 1, oversetChars: 1 })
})

test.each([
  ['fixed', 0, 22],
  ['fixed', 5, 5],
  ['auto-height', 0, 0],
] as const)('%s text spreads its lines over the box by at most %d', (resize, verticalJustifyMaxGap, gap) => {
  const text = { content: 'a\nb\nc', lineHeight: 1, verticalAlign: 'justify', resize, verticalJustifyMaxGap } as const
  expect(layoutTextLayer(layer(text, { height: 104 })).lineGap).toBe(gap)
})

test('chords get a band above their lines only', () => {
  const chord = (position: number) => ({ chord: 'G', position })
  const layout = layoutTextLayer(
    layer({
      content: 'one two three\nfour',
      chordDisplay: { show: true, sizeScale: 3 },
      songLines: [{ chords: [chord(0)] }, { chords: [] }],
    }),
  )
  expect(layout.chordBand).toBe(20 * 1.5 * 1.15)
  expect(layout.lineSpaceBefore).toEqual([0, 0, layout.chordBand])
})

test('wrapped lines of a list hang behind their marker', () => {
  const layout = layoutTextLayer(layer({ content: '• one two three', listStyle: { enabled: true } }))
  expect(layout.lines.map((line) => [line.text, line.indent ?? 0])).toEqual([
    ['• one two', 0],
    ['three', 24],
  ])
})

test('text inside a shape follows its width', () => {
  const shape = { kind: 'polygon', sides: 3 }
  const counts = layoutTextLayer(
    layer({ content: 'a b c d e f g h i j k l', lineHeight: 1, area: { enabled: true, shape } }, { height: 130 }),
  ).lines.map((line) => line.text.length)
  expect(counts[0]!).toBeLessThan(counts[2]!)
})

const styled = (content: string, start: number, end: number, style: TextStyle) =>
  applyStyleToRange(buildStructuredText(content), { start, end }, style)

test('a larger word makes its line higher and takes its room', () => {
  const structuredText = styled('aa bb cc', 3, 5, { fontSize: 40 })
  const layout = layoutTextLayer(layer({ content: 'aa bb cc', structuredText }))
  expect(layout.lines.map((line) => line.text)).toEqual(['aa bb cc'])
  expect(layout.runSegments!.map(({ text, x, width, size }) => [text, x, width, size])).toEqual([
    ['aa', 0, 24, 20],
    ['bb', 36, 48, 40],
    ['cc', 96, 24, 20],
  ])
  expect(layout.lineAdvance).toBe(48)
})

test('a coloured word does not move its neighbours', () => {
  const content = 'aa bb cc dd ee ff'
  const structuredText = styled(content, 3, 5, { fill: 'red' })
  const text = { content, letterSpacing: 3, verticalAlign: 'middle' } as const
  const [plain, coloured] = [layoutTextLayer(layer(text)), layoutTextLayer(layer({ ...text, structuredText }))]
  expect(coloured.lines.map((line) => [line.text, line.inkWidth])).toEqual(
    plain.lines.map((line) => [line.text, line.inkWidth]),
  )
  expect(coloured.glyphOffset).toEqual(plain.glyphOffset)
})

test('Hebrew words of several styles run to the left', () => {
  const structuredText = styled('אב גד הו', 3, 5, { fill: 'red' })
  const { runSegments } = layoutTextLayer(layer({ content: 'אב גד הו', structuredText }))
  expect(runSegments!.map(({ text, x }) => [text, x])).toEqual([
    ['אב', 72],
    ['גד', 36],
    ['הו', 0],
  ])
})
