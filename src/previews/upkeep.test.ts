import { afterEach, expect, it, vi } from 'vitest'
import { createFill } from '../fills/createFill.ts'
import { box, slideOf } from '../hooks/editorStore/storeFixture.ts'
import { buildLivePreviewScope, sweepLivePreviews } from './livePreviewSweep.ts'
import { previewPorts } from './previewPorts.ts'
import { ProactivePreviewQueue } from './ProactivePreviewQueue.ts'
import { repairSlideRenderFileIds } from './repairSlideRenderFileIds.ts'
import { ThumbnailGenerator } from './ThumbnailGenerator.ts'

afterEach(() => vi.restoreAllMocks())
const canvas = { width: 1080, height: 1920 }
function watchRenders() {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  return vi.spyOn(previewPorts, 'render').mockImplementation(async ({ layers }) => {
    if (layers[0]!.id === 'broken') throw new Error('no engine')
    return new Blob([layers[0]!.id])
  })
}

it('draws urgent thumbnails first, then the newest, then the low ones, and none that was cancelled', async () => {
  const render = watchRenders()
  const generator = new ThumbnailGenerator()
  const wishes = {
    low1: 'low',
    a: 'normal',
    gone: 'normal',
    broken: 'normal',
    b: 'normal',
    top: 'high',
    low2: 'low',
  } as const
  const answers = Object.entries(wishes).map(([id, priority]) =>
    generator.queueThumbnail(id, 'k', [box(id)], canvas, { priority }).catch((error: Error) => error.message),
  )
  generator.cancelForSlide('gone')
  expect((await Promise.all(answers)).slice(1, 4)).toEqual(['data:image/webp;base64,YQ==', 'Cancelled', 'no engine'])
  expect(render.mock.calls.map(([{ layers }]) => layers[0]!.id)).toEqual(['top', 'b', 'broken', 'a', 'low1', 'low2'])
  expect(render.mock.calls[0]![0].targetSize).toEqual({ width: 270, height: 480 })
})

it('gives up the stills of a format as soon as another is wanted, and goes on after a failure', async () => {
  const done: string[] = []
  const wanted = (formatId: string) => ['a', 'b', 'a', ''].map((slideId) => ({ fileId: 'f', slideId, formatId }))
  const queue = new ProactivePreviewQueue({
    whenFree: async () => {},
    async ensureFn({ slideId, formatId }) {
      done.push(`${formatId} ${slideId}`)
      if (formatId === 'hd') queue.enqueueAll(wanted('square'))
      throw new Error('not drawn')
    },
  })
  queue.enqueueAll(wanted('hd'))
  await vi.waitFor(() => expect(queue.getQueueStatus().isProcessing).toBe(false))
  expect(done).toEqual(['hd a', 'square a', 'square b'])
})

const showing = (id: string, fileId: string, slideId: string) => {
  const image = { source: { kind: 'slide-render' as const, ref: { literal: { fileId, slideId } } } }
  return box(id, { shape: { type: 'rect', fills: [createFill('image', { image })] } })
}
const inFile = (fileId: string, id: string, layers = [box('x')]) => ({
  ...slideOf(id, { 'en.hd.main': layers }),
  fileId,
})

it('sweeps only the stills of what is known to be gone', async () => {
  const kept = [
    'A/hd/s1.webp',
    'A/hd/s1.tile.webp',
    'A/hd/s2.stamp',
    'A/index.json',
    'A/x.webp',
    'A/hd/s9/x',
    'B/odd/s9.webp',
    'shown/hd/s.webp',
  ]
  const gone = ['F/index.json', 'F/hd/s1.webp', 'A/hd/s3.tile.webp', 'A/portrait/s1.webp', 'A/hd/s1.stamp']
  const dropIndexEntries = vi.fn(async () => {})
  const io = {
    listPreviews: async () => [...kept, ...gone].map((path) => `_live/${path}`),
    deletePreview: async () => true,
    indexedKeys: async () => new Set(['hd/s1']),
    dropIndexEntries,
  }
  const slides = [inFile('A', 's1'), inFile('A', 's2', [showing('x', 'shown', 's')])]
  const state = {
    files: [{ id: 'A' }, { id: 'B' }],
    slides,
    activeFileId: 'A',
    availableFormats: [{ id: 'widescreen' }],
  }
  const deleted = await sweepLivePreviews(io, buildLivePreviewScope(state))
  expect(deleted).toEqual(['F', ...gone.slice(2)].map((path) => `_live/${path}`))
  expect(dropIndexEntries.mock.calls).toEqual([['A', ['hd/s3', 'portrait/s1']]])
  expect(await sweepLivePreviews(io, buildLivePreviewScope({ ...state, files: [], slides: [] }))).toEqual([])
})

it('points pictures of a slide whose file is gone at the file that holds it now', () => {
  const layers = [showing('moved', 'old', 'target'), showing('fine', 'A', 'target'), showing('lost', 'old', 'none')]
  const slides = [inFile('A', 'viewer', layers), inFile('B', 'target')]
  const before = structuredClone(slides)
  const { repaired, count } = repairSlideRenderFileIds(slides, new Set(['A', 'B']))
  expect([count, repaired.map(({ id }) => id), slides]).toEqual([1, ['viewer'], before])
  expect(JSON.stringify(repaired[0]!.variants).match(/(?<="fileId":")\w+/g)).toEqual(['B', 'A', 'old'])
})
