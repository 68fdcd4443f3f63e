import { expect, it } from 'vitest'
import type { Layer } from '../layers/layer.ts'
import { getProgramDefaultTemplates } from '../layers/templates/builtInThemes.ts'
import { withSharedIds } from './layerIds.ts'

const layer = (id: string, name: string, parentId?: string) => ({ id, name, type: 'text', parentId }) as Layer

it('knows the pieces of a format that was drawn anew, and what lies in them', () => {
  const hd = [layer('a', 'Line'), layer('b', 'Line'), layer('c', 'Title')]
  const square = [layer('x', 'Title', 'z'), layer('b', 'Line'), layer('y', 'Line'), layer('z', 'New')]
  expect(withSharedIds(square, hd).map(({ id, parentId }) => [id, parentId])).toEqual([
    ['c', 'z'],
    ['b', undefined],
    ['a', undefined],
    ['z', undefined],
  ])
})
it('finds each piece of the built-in designs in their square format', () => {
  const designs = getProgramDefaultTemplates().flatMap(({ variants }) => {
    const [hd, square] = [variants['en.hd.main'], variants['en.square.main']]
    return hd && square ? [{ hd: hd.layers, square: square.layers }] : []
  })
  expect(designs.length).toBeGreaterThan(5)
  for (const { hd, square } of designs)
    expect(hd.map(({ id }) => id)).toEqual(expect.arrayContaining(withSharedIds(square, hd).map(({ id }) => id)))
})
