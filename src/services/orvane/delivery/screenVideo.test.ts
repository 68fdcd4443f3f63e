import { afterEach, expect, it, vi } from 'vitest'
import type { Layer } from '../../../layers/layer.ts'
import type { LiveSnapshot } from '../snapshot/records.ts'
import { settleRuntimeVideoUploads } from './clips.ts'
import type { DeliveryContext } from './context.ts'
import { createFlatRenderCache } from './flatRenders.ts'
import { degradeRuntimeVideoLayers } from './screenVideo.ts'

const files = (name: string) => ({ relPath: `exports/${name}.mp4`, size: 9, local: false })
vi.mock('../../packs/packClips.ts', () => ({
  findPackClipRenditions: async () => ({ hd: files('HD'), '4k': files('4K') }),
}))
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const playing = (id: string, video: object, more: object = {}) =>
  ({ id, type: 'shape', zIndex: 1, fills: [{ id, type: 'video', visible: true, video }], ...more }) as unknown as Layer
const camera = playing('camera', { source: { kind: 'live-input', ref: { swatchId: 'stage' } } })
const grouped = playing('grouped', { src: 'hesk-asset://local/waves.mp4' }, { parentId: 'frame' })

let pictures = 0
const context = {
  account: 'church',
  uploader: { upload: async () => `https://store/${++pictures}.webp` },
  assets: null,
  render: async () => new Blob(['a picture']),
  withStills: async (layer: Layer) => ({ ...layer, fills: [{ type: 'image', image: { src: 'still.jpg' } }] }),
} as unknown as DeliveryContext

async function onScreen(layer: Layer, { width = 1920, stillFormatIds = ['hd'] } = {}) {
  const snapshot = {
    phoneFormatId: 'orvane-fluid',
    formats: [{ id: 'hd', width, height: (width * 9) / 16 }],
    slides: [{ id: 'one', variants: { 'en.hd.main': { layers: [layer] } } }],
  } as unknown as LiveSnapshot
  const renderer = createFlatRenderCache(context)
  const options = { screenFormatIds: ['hd'], stillFormatIds, renderer, context }
  return (await degradeRuntimeVideoLayers(snapshot, options)).slides[0]!.variants['en.hd.main']!.layers[0]!
}

it("shows a camera's picture on a paired screen, and never one of long ago", async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const first = (await onScreen(camera)).image!.src
  expect(first).toMatch(/^https:/)
  expect((await onScreen(camera)).image!.src).toBe(first)
  vi.setSystemTime(Date.now() + 3_600_000)
  expect((await onScreen(camera)).image!.src).not.toBe(first)
})

it('leaves a clip of a frame in its frame, as a picture', async () => {
  expect(await onScreen(grouped)).toMatchObject({
    id: 'grouped',
    parentId: 'frame',
    fills: [{ image: { src: 'still.jpg' } }],
  })
})

it("sends a large screen to the 4K file of a pack's clip", async () => {
  vi.stubGlobal('fetch', async () => new Response())
  const clip = playing('clip', { src: 'hesk-asset://pack/HD.mp4' })
  clip.fills![0]!.video!.assetRef = { library: { projectId: '', packSlug: 'easter', relPath: 'exports/HD.mp4' } }
  const srcOn = async (width: number) => (await onScreen(clip, { width, stillFormatIds: [] })).fills?.[0]?.video?.src
  await srcOn(1920)
  await settleRuntimeVideoUploads()
  expect([await srcOn(1920), await srcOn(3840)]).toEqual([
    expect.stringMatching(/\/easter\/exports\/HD\.mp4$/),
    expect.stringMatching(/\/easter\/exports\/4K\.mp4$/),
  ])
})
