import { expect, it } from 'vitest'
import { openSlides, slideOf } from '../../hooks/editorStore/storeFixture.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { createTextLayer } from '../../layers/factories.ts'
import { cellsOfSlide, commitCell } from './rows.ts'

const { getState } = useEditorStore
function lyrics(id: string) {
  const layer = createTextLayer(0, 0, 'Amazng\ngrace')
  const songLines = [
    { id: '1', lyrics: 'Amazng', chords: [{ id: 'c', chord: 'G', position: 1 }] },
    { id: '2', lyrics: 'grace', chords: [] },
  ]
  return { ...layer, id, role: 'body', text: { ...layer.text!, songLines, sectionName: 'Verse' } }
}
const texts = () => Object.values(getState().slides[0]!.variants).map(({ layers }) => layers[0]!.text!)

it('corrects a word in every format of its language, keeps the chords, and is undone in one step', () => {
  openSlides([slideOf('a', { 'en.hd': [lyrics('x')], 'en.square': [lyrics('y')], 'es.hd': [lyrics('x')] })])
  const [cell] = cellsOfSlide(getState().slides[0]!)
  expect(commitCell('other', 'a', cell!, 'No')).toMatch(/presentation changed/)
  expect(commitCell('f', 'a', cell!, 'Amazing\ngrace')).toBeNull()
  expect(texts().map(({ content }) => content)).toEqual(['Amazing\ngrace', 'Amazing\ngrace', 'Amazng\ngrace'])
  expect(getState().layers[0]!.text).toMatchObject({
    sectionName: 'Verse',
    songLines: [{ id: '1', lyrics: 'Amazing', chords: [{ chord: 'G' }] }, { id: '2' }],
  })
  getState().undo()
  expect(new Set(texts().map(({ content }) => content))).toEqual(new Set(['Amazng\ngrace']))
})

it('holds the words that were typed on the canvas, too', () => {
  const literal = { values: { en: 'Welcom', de: 'Willkommen' } }
  openSlides([slideOf('a', { 'en.hd': [{ ...createTextLayer(0, 0, { literal }), id: 'x' }] })])
  const [cell] = cellsOfSlide(getState().slides[0]!)
  expect(cell!.text).toBe('Welcom')
  expect(commitCell('f', 'a', cell!, 'Welcome')).toBeNull()
  expect(texts()[0]!.content).toEqual({ literal: { values: { en: 'Welcome', de: 'Willkommen' } } })
})

it('fits the box by the words that were corrected, not by those of another language', () => {
  const literal = { values: { de: 'Herzlich willkommen '.repeat(40), en: 'Welcom' } }
  openSlides([slideOf('a', { 'en.hd': [{ ...createTextLayer(0, 0, { literal }), id: 'x', width: 400, height: 100 }] })])
  const [cell] = cellsOfSlide(getState().slides[0]!)
  expect(commitCell('f', 'a', cell!, 'Hi')).toBeNull()
  expect(texts()[0]!.fittedFontSize).toBeUndefined()
})
