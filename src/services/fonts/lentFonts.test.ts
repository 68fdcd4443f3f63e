import { expect, it, onTestFinished, vi } from 'vitest'
import { borrowFaces, lendFace } from './lentFonts.ts'

it('gives a window the fonts that were there before it, and those that come later', async () => {
  const face = (family: string) => ({ family, weight: 400, style: 'normal', bytes: new Uint8Array([1, 2]) })
  lendFace(face('Hymnal'))
  const families: string[] = []
  onTestFinished(borrowFaces(({ family }) => families.push(family)))
  await vi.waitFor(() => expect(families).toEqual(['Hymnal']), 10_000)
  onTestFinished(borrowFaces(() => {}))
  lendFace(face('Psalter'))
  await vi.waitFor(() => expect(families).toEqual(['Hymnal', 'Psalter']), 10_000)
})
