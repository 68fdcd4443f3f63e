import { expect, it, vi } from 'vitest'
import type { Layer } from '../../../layers/layer.ts'
import {
  buildLayerImageSourcePatch,
  importExternalImagesByLayerId,
  rewriteLayerImageSources,
} from './externalImages.ts'
import { computeTargetSize } from './resizeImage.ts'

it.each([
  [4000, 2000, 1000, undefined, 'contain', 1000, 500],
  [2000, 4000, 1000, undefined, 'contain', 500, 1000],
  [4000, 2000, 1000, 1000, 'contain', 1000, 500],
  [4000, 2000, 1000, 1000, 'cover', 2000, 1000],
  [2000, 4000, 1000, 1000, 'contain', 500, 1000],
  [2000, 4000, 1000, 1000, 'cover', 1000, 2000],
  [4000, 2000, 1000, 1000, 'fill', 1000, 1000],
] as const)('fits %i x %i into %i x %s (%s): %i x %i', (w, h, tw, th, fit, targetWidth, targetHeight) => {
  expect(computeTargetSize(w, h, tw, th, fit)).toEqual({ targetWidth, targetHeight })
})

it('fetches each outside picture once, goes on after a failure and rewrites only what it has', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const title = 'https://x.y/render?layer_id=Title%20Card&v=1'
  const layer = {
    type: 'shape',
    image: { src: title },
    shape: {
      type: 'rect',
      imageFill: { src: title },
      fills: [{ type: 'image', image: { src: 'https://x.y/bad.png' } }],
    },
    text: { fills: [{ type: 'image', image: { src: 'blob:1' } }] },
  } as unknown as Layer
  const importFromUrl = vi.fn(async (url: string, _name?: string) => {
    if (url.includes('bad')) throw new Error('no')
    return { hash: 'h', isDuplicate: true } as never
  })
  const assets = { importFromUrl, getAssetUrl: async (hash: string) => (hash === 'h' ? 'url:h' : null) }
  const result = await importExternalImagesByLayerId([{ variants: { a: { layers: [layer] } } }], assets)
  expect(result).toMatchObject({ success: false, deduplicated: 1, failed: 1, imported: 0 })
  expect(importFromUrl.mock.calls.map(([, name]) => name)).toEqual(['Title Card.png', 'bad.png'])

  const patch = await buildLayerImageSourcePatch(layer, result.urlToHashMap, assets)
  expect(patch).toMatchObject({ image: { src: 'url:h', assetHash: 'h' }, shape: { imageFill: { src: 'url:h' } } })
  expect(patch).not.toHaveProperty('text')
  expect(await rewriteLayerImageSources(layer, result.urlToHashMap, assets)).toMatchObject(patch!)
  expect(await buildLayerImageSourcePatch(layer, new Map([[title, 'gone']]), assets)).toBeNull()
})
