import { expect, it } from 'vitest'
import { openSlides, slideOf } from '../../hooks/editorStore/storeFixture.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { addSlide, dropSlideAt, enterSlidesOfDocument, listOpenSlides, moveSlideBy } from './fileSlides.ts'
import { computeGridDropIndex } from './gridDropIndex.ts'

const row = [0, 100, 200].map((left) => ({ left, top: 0, width: 90, height: 50 }))
const grid = [...row, { left: 0, top: 60, width: 90, height: 50 }]
it.each([
  ['in an empty list', [], 40, 0, 0],
  ['left of the first middle', row, 40, 10, 0],
  ['right of it', row, 60, 10, 1],
  ['behind the last', row, 260, 10, 3],
  ['below the last row', grid, 10, 400, 3],
  ['behind a row that is not the last', grid, 290, 20, 3],
] as const)('drops a tile %s', (_case, tiles, x, y, expected) => {
  expect(computeGridDropIndex(tiles, x, y)).toBe(expected)
})

const { getState } = useEditorStore
const order = () => listOpenSlides(getState()).map(({ id }) => id)
it('moves slides within their file, by hand and by keys', () => {
  const slide = (id: string, fileId = 'f') => slideOf(id, { 'en.hd': [] }, { fileId })
  openSlides([slide('a'), slide('b'), slide('c'), slide('other', 'g')])
  dropSlideAt('a', 1)
  expect(order()).toEqual(['a', 'b', 'c'])
  dropSlideAt('a', 3)
  expect(order()).toEqual(['b', 'c', 'a'])
  moveSlideBy('a', -1)
  moveSlideBy('b', 1)
  moveSlideBy('c', 1)
  expect(order()).toEqual(['a', 'b', 'c'])
  moveSlideBy('c', 1)
  expect(order()).toEqual(['a', 'b', 'c'])
})

it('adds a black slide of the same size at the end, and opens it', () => {
  openSlides([slideOf('a', { 'en.hd': [] }, {}, { width: 800, height: 600 }), slideOf('b', { 'en.hd': [] })])
  const id = addSlide()
  expect(order()).toEqual(['a', 'b', id])
  expect(getState().activeSlideId).toBe(id)
  const [variant] = Object.values(listOpenSlides(getState())[2]!.variants)
  expect(variant).toMatchObject({ backgroundColor: '#000000', canvasSize: { width: 800, height: 600 } })
})

it('adds the slides of a document to its own presentation: the document could not save them', async () => {
  openSlides([])
  const documentId = getState().addFile('Sermon', 'document', { width: 1920, height: 1080 })
  expect([getState().createSlide(), getState().slides]).toEqual(['', []])
  await enterSlidesOfDocument()
  addSlide()
  const { files, activeFileId } = getState()
  expect(activeFileId).not.toBe(documentId)
  expect(files.find(({ id }) => id === activeFileId)!.name).toBe('Sermon — Presentation')
  expect(order()).toHaveLength(1)
})
