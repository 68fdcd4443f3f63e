import { expect, it } from 'vitest'
import type { ContentSource } from '../../model/records.ts'
import { createDefaultTextLayer } from '../layouts/defaultLayers.ts'
import { measure } from '../pour/engineFixture.ts'
import { songLinesOf } from '../pour/lyricRows.ts'
import { buildLyricsContentSource } from './lyricsSource.ts'
import { projectContent, type ProjectionInput } from './projectContent.ts'
import { anchorAt, reanchorMark } from './reanchor.ts'

/** Two lines of twenty letters, or three of twenty-eight at the smallest size. */
function box(roleId: string, reflow = {}) {
  const layer = createDefaultTextLayer({
    name: roleId,
    roleId,
    content: 'sample',
    x: 0,
    y: 0,
    width: 400,
    height: 120,
    fontSize: 40,
    zIndex: 1,
  })
  return { ...layer, text: { ...layer.text!, reflow } }
}
const templateOf = (...layers: ReturnType<typeof box>[]) => ({
  slideId: 't',
  layers,
  canvasSize: { width: 1920, height: 1080 },
})
const project = (source: ContentSource, more: Partial<ProjectionInput> = {}) =>
  projectContent({
    source,
    template: templateOf(box('body')),
    formatId: 'hd',
    languageCode: 'en',
    measure,
    fonts: [],
    ...more,
  })
const lines = (...texts: string[]): ContentSource => ({
  role: 'lyrics',
  blocks: texts.map((text, at) => ({ id: `b${at}`, kind: 'line', text })),
})
const shown = ({ slides }: ReturnType<typeof project>) =>
  slides.map(({ layers }) => layers.map(({ text }) => text!.content as string).join('|'))

it.each([
  ['holy holy lord', { word: 'holy', fallback: 4, offsetWithinWord: 9 }, 9, 1],
  ['to the graces of', { word: 'grace', fallback: 6 }, 7, 2],
  ['sing a brand new song', { word: 'different', fallback: 2, before: 'brand ' }, 13, 3],
  ['other words', { word: 'different', fallback: 3 }, 3, 4],
  ['short', { word: 'different', fallback: 30 }, 0, 5],
])('finds a place again in "%s"', (text, anchor, pos, rung) => {
  expect(reanchorMark(text, anchor)).toEqual({ pos, rung })
})

it('lays a song out by its sections and its lines per slide, with the chords in their places', () => {
  const chords = [
    { chord: 'G', position: 4 },
    { chord: 'D', position: 7 },
  ]
  const sections = [
    { type: 'Verse 1', lines: [{ lyrics: 'one' }, { lyrics: 'two too', chords }, { lyrics: 'three' }] },
    { type: 'Chorus', lines: [{ lyrics: 'four' }] },
  ]
  const laid = (linesPerSlide?: number) => project(buildLyricsContentSource(sections, 'en', { linesPerSlide }).source)
  expect(shown(laid())).toEqual(['one\ntwo too', 'three', 'four'])
  expect(shown(laid(1))).toHaveLength(4)
  expect(shown(laid(0))).toEqual(['one\ntwo too\nthree', 'four'])
  expect(songLinesOf(laid().slides[0]!.layers[0]!.text)).toMatchObject([{ chords: [] }, { chords }])
})

it('cuts a long passage between sentences and repeats its reference', () => {
  const text = 'The Lord is my shepherd. I shall not want. He makes me lie down in green pastures.'
  const source = { role: 'scripture', fields: { text, reference: 'Psalm 23' } }
  const result = project(source, { template: templateOf(box('body'), box('reference'), box('date')) })
  expect(shown(result).map((slide) => slide.replace('|Psalm 23|', ''))).toEqual(text.split(/(?<=\.) /))
  expect(result.slides[1]!.slice).toMatchObject({ fromOffset: 25, toOffset: 42 })
  expect(shown(project(source)).join()).toContain('Psalm 23')
  expect(project(source).degraded).toContain('slot-degraded')
})

it('flows around slides that were edited by hand', () => {
  const pinnedSlices = [
    { from: 'b3', to: 'b3' },
    { from: 'b1', to: 'b1' },
  ]
  const result = project(lines('a', 'b', 'c', 'd', 'e', 'f'), { pinnedSlices })
  expect(shown(result)).toEqual(['a', 'c', 'e\nf'])
  expect(result.slides.map(({ insertAfter }) => insertAfter?.from)).toEqual([undefined, 'b1', 'b3'])
  expect(result.notes).toEqual(['2 slides were left alone because they were edited; the rest re-flowed into 3 slides.'])
})

it('hides a range, and its whole block once the range is lost', () => {
  const anchor = { ...anchorAt('say (twice) amen', 4), end: 11, endWord: '(twice)', endOffsetWithinWord: 7 }
  const hiding = (text: string) => project({ ...lines(text, 'go'), flow: { hidden: [{ blockId: 'b0', anchor }] } })
  expect(shown(hiding('now say (twice) amen'))).toEqual(['now say  amen\ngo'])
  expect(shown(hiding('quite other words here'))).toEqual(['go'])
  expect(hiding('quite other words here').degraded).toContain('mark-dropped')
})

it.each([
  [{ minTrailingUnits: 2 }, ['a', 'b', 'c'], ['a\nb\nc'], undefined],
  [{ unbreakableToken: 'clip' }, ['x'.repeat(40)], ['x'.repeat(40)], 'overflow-truncated'],
  [{}, ['x'.repeat(40)], [`${'x'.repeat(27)}…`], 'overflow-truncated'],
])('follows the rules %o', (rules, texts, expected, flag) => {
  const result = project(lines(...texts), { template: templateOf(box('body', rules)) })
  expect(shown(result)).toEqual(expected)
  expect(result.degraded.find((one) => one !== 'font-unpinned')).toBe(flag)
})

it('still shows the words without a template, and stamps equal input equally', () => {
  const [first, second] = [1, 2].map(() => project(lines('a'), { template: null }))
  expect(shown(first!)).toEqual(['a'])
  expect(first!.degraded).toContain('theme-missing')
  expect(first).toEqual(second)
})
