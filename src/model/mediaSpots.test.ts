import { expect, it } from 'vitest'
import { createFill } from '../fills/createFill.ts'
import { createShapeLayer } from '../layers/factories.ts'
import type { Layer } from '../layers/layer.ts'
import { collectAssetPaints, mapMediaSpots } from './mediaSpots.ts'

const image = (src: string) => createFill('image', { image: { src } })
const video = (src: string) => createFill('video', { video: { src } })
const layer = {
  ...createShapeLayer(0, 0, 'rect'),
  image: { src: 'image' },
  shape: { type: 'rect', imageFill: { src: 'imageFill' }, fills: [image('shape'), createFill('color')] },
  text: { fills: [video('text')] },
  vector: { fills: [image('vector')], strokes: [{ paint: image('stroke') }] },
  fills: [createFill('repeat', { repeat: { source: { kind: 'media', src: 'repeat' } } as never })],
  masks: [{ id: 'm', type: 'texture', textureSource: { src: 'mask' } }],
  frame: { childLayers: [{ id: 'child', image: { src: 'child' } }] },
} as unknown as Layer
const sources = (options?: object) => collectAssetPaints(layer, options).map((media) => media.src)

it('finds media in every place of a layer, or in those asked for', () => {
  const everywhere = ['image', 'imageFill', 'repeat', 'shape', 'text', 'vector', 'stroke', 'mask', 'child']
  expect(sources()).toEqual(everywhere)
  expect(sources({ video: false, masks: false, children: false })).toEqual(
    everywhere.filter((place) => !['text', 'mask', 'child'].includes(place)),
  )
})

it('copies only what changes and leaves the layer as it was', () => {
  const before = structuredClone(layer)
  expect(mapMediaSpots(layer, (media) => media)).toBe(layer)
  const changed = mapMediaSpots(layer, (media) => (media.src === 'child' ? { ...media, src: 'new' } : media))
  expect(collectAssetPaints(changed).at(-1)).toEqual({ src: 'new' })
  expect(changed.shape).toBe(layer.shape)
  expect(layer).toEqual(before)
})
