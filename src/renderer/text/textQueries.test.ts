import { expect, test } from 'vitest'
import { createTextLayer } from '../../layers/factories.ts'
import type { TextRecord } from '../../layers/layer.ts'
import { applyStyleToRange, buildStructuredText } from '../../text/structuredText.ts'
import { caretIndexAtPoint, caretXAtIndex, computeCaretLines, selectionRects } from './caret.ts'
import { placeChordGlyphs } from './chordPlacement.ts'
import { computeFittedFontSize, computeTextAutoSize, fitFontSizeToBox, type TextMeasure } from './fitText.ts'
import { layoutTextLayer } from './layoutTextLayer.ts'
import { shownTextLayer } from './shownText.ts'
import { measureSnugBoxFraction } from './snugBox.ts'

/** Letters are 12 wide, lines 24 high. */
const layer = (text: Partial<TextRecord>, box: { width?: number; height?: number } = {}) => ({
  ...createTextLayer(0, 0),
  width: 120,
  height: 200,
  ...box,
  text: { content: '', fontFamily: 'Nowhere', fontSize: 20, ...text } as TextRecord,
})
const caretOf = (text: Partial<TextRecord> & { content: string }) => {
  const made = layer(text)
  return computeCaretLines(layoutTextLayer(made), made, text.content)
}

test('the caret finds its place in centred lines and comes back from there', () => {
  const caret = caretOf({ content: 'one two\nfour', align: 'center' })
  expect(caret.lines.map(({ startIndex, endIndex, alignOffset }) => [startIndex, endIndex, alignOffset])).toEqual([
    [0, 7, 0],
    [8, 12, 18],
  ])
  const x = caretXAtIndex(caret.lines[1]!, caret.segmentsByLine[1]!, 10)
  expect(x).toBe(18 + 24)
  expect(caretIndexAtPoint(caret, caret.originX + x + 2, 30)).toBe(10)
  expect(caretIndexAtPoint(caret, 1000, 1000)).toBe(12)
})

test('between styled words the caret walks over the space', () => {
  const structuredText = applyStyleToRange(buildStructuredText('aa  bb'), { start: 0, end: 2 }, { fill: 'red' })
  const caret = caretOf({ content: 'aa  bb', structuredText })
  const at = (index: number) => caretXAtIndex(caret.lines[0]!, caret.segmentsByLine[0]!, index)
  expect([2, 3, 4, 6].map(at)).toEqual([24, 30, 36, 60])
})

test('a selection over three lines covers each of them', () => {
  const caret = caretOf({ content: 'aa\nbb\ncc' })
  expect(selectionRects(caret, 7, 1).map(({ x, width }) => [x, width])).toEqual([
    [12, 12],
    [0, 24],
    [0, 12],
  ])
  expect(selectionRects(caret, 2, 3)).toEqual([])
})

test('chords stand above their letters, apart from each other, and only above their own words', () => {
  const chord = (name: string, position: number) => ({ id: name, chord: name, position })
  const songLines = [{ lyrics: 'one two', chords: [chord('Gsus4', 4), chord('C', 5)] }]
  const text = { content: 'one two', chordDisplay: { show: true }, songLines }
  const place = (content: string) => placeChordGlyphs(layoutTextLayer(layer(text)), layer(text), content, songLines)
  const [first, second] = place('one two')
  expect(first).toMatchObject({ id: 'Gsus4', x: 48, lineIndex: 0, pushed: false })
  expect(second).toMatchObject({ id: 'C', pushed: true })
  expect(second!.x).toBeGreaterThanOrEqual(48 + 5 * 12 * 0.6)
  expect(place('one twos')).toEqual([])
})

test('text is shown with its markers once, and in the language asked for', () => {
  const content = { literal: { en: 'one', de: 'eins' } }
  const list = layer({ content, listStyle: { enabled: true }, textCase: 'upper' })
  const shown = shownTextLayer(list, { activeLanguage: 'de' })
  expect(shownTextLayer(shown).text.content).toBe('• EINS')
})

test('live values replace their placeholders and move what follows', () => {
  const structuredText = applyStyleToRange(
    buildStructuredText('in XX minutes\nbye'),
    { start: 3, end: 5 },
    { tokens: [{ start: 0, end: 2, ref: 'left', placeholder: '?' }], fill: 'red' },
  )
  const text = layer({ content: 'in XX minutes\nbye', structuredText })
  const shown = (value: string | null) => shownTextLayer(text, { tokens: { resolve: () => value } }).text
  expect(shown('125').content).toBe('in 125 minutes\nbye')
  expect(shown(null).content).toBe('in ? minutes\nbye')
  const { structuredText: resolved } = shown('125')
  expect(resolved!.lines[1]!.words[0]).toMatchObject({ text: 'bye', startIndex: 15, endIndex: 18 })
  expect(resolved!.lines[0]!.words[1]!.style).toEqual({ fill: 'red' })
})

test.each([
  ['fixed', 100.4, null],
  ['auto-height', 100.4, null],
  ['auto-height', 101, { height: 101 }],
  ['auto-width', 101, { width: 300 }],
] as const)('a box with %s text of height %d becomes %o', (resize, wrappedHeight, patch) => {
  const measure = () => ({ width: 300, height: 24, widestWordWidth: 0, wrappedHeight })
  expect(computeTextAutoSize(layer({ resize }, { height: 100 }), measure)).toEqual(patch)
})

test('text is fitted to whole sizes, and its authored size comes back when it fits', () => {
  const fitted = (text: Partial<TextRecord>, width = 120) => {
    const patch = computeFittedFontSize(layer({ content: 'abcde', wrap: 'none', ...text }, { width }))
    return patch && patch.text.fittedFontSize
  }
  expect(fitted({ textFit: 'scale-down' })).toBeNull()
  expect(fitted({ textFit: 'scale-down' }, 31)).toBe(10)
  expect(fitted({ textFit: 'scale-down', fittedFontSize: 10 }, 31)).toBeNull()
  expect(fitted({ textFit: 'scale-down', fittedFontSize: 10 })).toBeUndefined()
  expect(fitted({ textFit: 'scale-up' }, 301)).toBe(100)
  expect(fitted({ textFit: 'fill', minFontSize: 50, maxFontSize: 40 })).toBeNull()
  expect(fitted({ textFit: 'fit-box', fittedFontSize: 30 })).toBeUndefined()
  const tooLarge = (): TextMeasure => ({ width: 9999, height: 9999, widestWordWidth: 9999 })
  expect(fitFontSizeToBox(layer({ content: 'a' }), tooLarge)).toBe(4)
  expect(fitFontSizeToBox(layer({ content: 'a' }, { width: 0 }))).toBeNull()
})

test('the snug box is the part that the text fills', () => {
  expect(measureSnugBoxFraction(layer({ content: 'abcde' }))).toEqual({ s0: 0, t0: 0, s1: 0.5, t1: 0.1 })
  expect(measureSnugBoxFraction(layer({ content: 'abcde' }, { height: 0 }))).toEqual({ s0: 0, t0: 0, s1: 1, t1: 1 })
})
