import { expect, test } from 'vitest'
import { firstPromotedSlideId, promoteDocumentSlides } from './editPresentationBridge.ts'
import type { StoreSlide } from './records.ts'

test('turns a document’s slides into designed ones, each in its own file', () => {
  const slides = [
    { id: 'hand', source: 'design' },
    { id: 'own', source: 'document', fileId: 'mine' },
    { id: 'free', source: 'document' },
  ] as StoreSlide[]
  const promoted = promoteDocumentSlides(slides, 'given')
  expect(promoted.map(({ source, fileId }) => [source, fileId])).toEqual([
    ['design', undefined],
    ['design', 'mine'],
    ['design', 'given'],
  ])
  expect(promoteDocumentSlides(slides)[2]).toEqual({ id: 'free', source: 'design' })
  expect(firstPromotedSlideId(slides, promoted)).toBe('own')
  expect(firstPromotedSlideId(promoted, promoted)).toBeUndefined()
})
