import { expect, test } from 'vitest'
import { applyListMarkersAndCase, applyTextCase, buildListMarkers } from './listsAndCase.ts'
import { resolveLocalizedText, resolveLocalizedValue, resolveTextContent } from './resolveText.ts'
import {
  applyStyleToRange,
  buildStructuredText,
  stripStructuredTextStyle,
  structuredTextToRuns,
} from './structuredText.ts'

const greeting = { values: { en: 'Hello', de: 'Hallo' } }

test.each([
  [{ activeLanguage: 'fr', primaryLanguage: 'de' }, 'Hallo'],
  [{ activeLanguage: 'fr' }, 'Hello'],
  [{ activeLanguage: 'en', primaryLanguage: 'de' }, 'Hello'],
])('a missing language falls back: %o', (context, text) => {
  expect(resolveLocalizedValue(greeting, context)).toBe(text)
})

test('a value filled from outside shows its fallback only where text is shown', () => {
  const value = { variable: 'x', fallback: { es: 'Hola' } }
  expect(resolveLocalizedText(value, { activeLanguage: 'de' })).toBe('Hola')
  expect(resolveTextContent(value, { primaryLanguage: 'es' })).toBe('')
})

test('a swatch is shown with the overrides of its reference', () => {
  const value = { swatchId: 's', overrides: { values: { de: 'Moin' } } }
  const context = { activeLanguage: 'de', swatchResolver: (id: string) => (id === 's' ? greeting : null) }
  expect(resolveLocalizedText(value, context)).toBe('Moin')
  expect(resolveTextContent(value, { primaryLanguage: 'de', swatchResolver: context.swatchResolver })).toBe('Hallo')
  expect(resolveLocalizedText({ swatchId: 'gone' }, context)).toBe('')
})

test('plain text becomes words, single spaces and line feeds', () => {
  const runs = structuredTextToRuns(buildStructuredText('a  b\nc'))
  expect(runs.map(({ text, startIndex, endIndex }) => [text, startIndex, endIndex])).toEqual([
    ['a', 0, 1],
    [' ', 1, 2],
    ['b', 3, 4],
    ['\n', 4, 5],
    ['c', 5, 6],
  ])
})

test('a style over part of a word cuts it into runs, and stripping it joins them again', () => {
  const styled = applyStyleToRange(buildStructuredText('hello'), { start: 1, end: 3 }, { fontSize: 9 })
  expect(structuredTextToRuns(styled).map((run) => [run.text, run.style?.fontSize])).toEqual([
    ['h', undefined],
    ['el', 9],
    ['lo', undefined],
  ])
  expect(structuredTextToRuns(stripStructuredTextStyle(styled, ['fontSize'])).map((run) => run.text)).toEqual(['hello'])
})

test('a style over a word reaches letters that have their own, and cutting a styled word keeps its style', () => {
  const once = applyStyleToRange(buildStructuredText('hello'), { start: 0, end: 5 }, { fill: 'red' })
  const cut = applyStyleToRange(once, { start: 0, end: 1 }, { fontSize: 9 })
  expect(structuredTextToRuns(cut).map((run) => run.style)).toEqual([{ fill: 'red', fontSize: 9 }, { fill: 'red' }])
  const whole = applyStyleToRange(cut, { start: 0, end: 5 }, { fill: 'blue' })
  expect(structuredTextToRuns(whole).map((run) => run.style?.fill)).toEqual(['blue', 'blue'])
})

test('numbered lists skip blank lines and shift every index', () => {
  expect(buildListMarkers('a\n\nb', { enabled: true, type: 'number' })).toEqual(['1. ', '', '2. '])
  const text = applyListMarkersAndCase(buildStructuredText('ab\nstraße x'), {
    listStyle: { enabled: true, type: 'number' },
    textCase: 'upper',
  })
  // "straße" would grow in upper case, so it stays as it was.
  expect(text.content).toBe('1. AB\n2. straße X')
  for (const { words, startIndex, endIndex, text: line } of text.lines) {
    expect(text.content.slice(startIndex, endIndex)).toBe(line)
    for (const word of words) expect(text.content.slice(word.startIndex, word.endIndex)).toBe(word.text)
  }
})

test('capitals stand at the beginning of words only', () => {
  expect(applyTextCase("HELLO wORLD, don't l’été", 'title')).toBe("Hello World, Don't L’été")
})
