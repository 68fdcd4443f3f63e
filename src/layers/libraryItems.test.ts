import { expect, it } from 'vitest'
import { createFill } from '../fills/createFill.ts'
import { createShapeLayer } from './factories.ts'
import type { Layer } from './layer.ts'
import { applyLibraryItemToLayer, applyLibraryItemUnlinked, type LibraryItem } from './libraryItems.ts'

const fills = [
  createFill('color', { color: '#111111' }),
  createFill('image', { image: { src: 'old', assetHash: 'old' } }),
]
const layer: Layer = { ...createShapeLayer(0, 0, 'rect'), effects: { blur: 2 }, shape: { type: 'rect', fills } }
const item = (kind: LibraryItem['kind'], value: unknown) => ({ id: 'sw', kind, value })

it('links a colour or a picture, or takes it as it is now', () => {
  const [red, photo] = [item('color', '#ff0000'), item('media', { assetHash: 'new' })]
  const [linked] = applyLibraryItemToLayer(layer, red, { brandId: 'b' }).shape!.fills!
  expect([linked!.color, linked!.colorRef]).toEqual([undefined, { swatchId: 'sw', source: 'brand', brandId: 'b' }])
  expect(applyLibraryItemUnlinked(layer, red).shape!.fills).toEqual([{ ...fills[0], color: '#ff0000' }, fills[1]])
  const imageOf = (changed: Layer) => changed.shape!.fills![1]!.image
  const options = { mediaSrc: 'shown' }
  expect(imageOf(applyLibraryItemToLayer(layer, photo, options))).toEqual({
    src: 'shown',
    assetRef: { swatchId: 'sw', source: 'project' },
  })
  expect(imageOf(applyLibraryItemUnlinked(layer, photo, options))).toEqual({ src: 'shown', assetHash: 'new' })
})

it('copies what a style says to a layer of its kind, and to no other', () => {
  const style = { stroke: { width: 4 }, effects: { glow: 1 }, opacity: 0.5, fit: 'contain' }
  expect(applyLibraryItemToLayer(layer, item('shape-style', style))).toMatchObject({
    opacity: 0.5,
    effects: { blur: 2, glow: 1 },
    shape: { ...layer.shape, strokes: [{ enabled: true, width: 4 }] },
  })
  const rounded = applyLibraryItemToLayer(layer, item('image-style', { cornerRadius: 9, opacity: 0.5 }))
  expect(rounded).toEqual({ ...layer, opacity: 0.5, shape: { ...layer.shape, cornerRadius: 9 } })
  for (const kind of ['text-style', 'video-style', 'component'] as const)
    expect(applyLibraryItemToLayer(layer, item(kind, style))).toEqual(layer)
})
