import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createShapeLayer } from '../../../layers/factories.ts'
import type { StoreSlide } from '../../../model/records.ts'
import { createBlankSlide } from '../../../model/slides.ts'
import { MemoryStorageBackend } from '../storage/memoryStorageBackend.ts'
import { PreviewManager } from './PreviewManager.ts'
import { SlideService } from './SlideService.ts'

const key = 'en.hd.main'
const canvasSize = { width: 1920, height: 1080 }
let storage: MemoryStorageBackend
let slides: SlideService
const editorSlide = (id: string, more: Partial<StoreSlide> = {}): StoreSlide => ({
  ...createBlankSlide({ id, name: id } as never),
  id,
  ...more,
})
const orders = async () => Object.fromEntries((await slides.loadIndex()).slides.map(({ id, order }) => [id, order]))

beforeEach(() => {
  for (const name of ['debug', 'warn'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  storage = new MemoryStorageBackend()
  slides = new SlideService('project', storage)
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('takes the editor’s slides in their order, with names and times for those that lack them', async () => {
  const odd = editorSlide('d', { name: '', order: undefined, createdAt: 'yesterday' } as never)
  await slides.hydrateFromEditorSlides([editorSlide('a', { order: 0 }), editorSlide('b'), editorSlide('c'), odd])
  expect(await slides.getIndexEntry('d')).toMatchObject({
    name: 'Slide 4',
    order: 3,
    createdAt: new Date(0).toISOString(),
  })
  await slides.reorderSlides(['c', 'a'])
  expect(await orders()).toMatchObject({ c: 0, a: 1 })
  expect(await slides.loadSlide('gone')).toBeNull()
  expect(storage.getAllPaths()).toEqual([])
})

it('knows which pictures are stale', async () => {
  const slide = await slides.createSlide({ id: 's', name: 'S', formatId: 'hd', canvasSize })
  const stale = () => slides.getStaleVariantsForSlide('s')
  expect(await stale()).toEqual([key])
  await slides.markPreviewGenerated('s', key)
  const variant = slide.variants[key]!
  await slides.saveVariant('s', { ...variant })
  expect(await stale()).toEqual([])
  await slides.saveVariant('s', { ...variant, layers: [createShapeLayer(0, 0, 'rect')] })
  expect(await stale()).toEqual([key])
  await slides.saveVariant('s', { ...variant, layers: [] })
  expect(await stale()).toEqual([])
  const again = { languageCode: 'en', formatId: 'hd', snapshotId: 'main', snapshotName: 'Main', canvasSize }
  await expect(slides.createVariant('s', again)).rejects.toThrow(`Variant already exists: ${key}`)
  await expect(slides.renameSlide('gone', 'x')).rejects.toThrow('Slide not found: gone')
})

it('draws only the last of several edits, and nothing after the project has closed', async () => {
  vi.useFakeTimers()
  const { variants } = await slides.createSlide({ id: 's', name: 'S', formatId: 'hd', canvasSize })
  const manager = new PreviewManager('project', storage, slides)
  const render = vi.fn(async () => new Blob(['picture']))
  manager.setRenderFunction(render)
  for (const backgroundColor of ['#111', '#222', '#333']) {
    manager.schedulePreview('s', key, { ...variants[key]!, backgroundColor })
    await vi.advanceTimersByTimeAsync(500)
  }
  await vi.advanceTimersByTimeAsync(1400)
  expect(render).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(200)
  vi.useRealTimers()
  await vi.waitFor(() => expect(manager.getStatus()).toMatchObject({ isGenerating: false, pendingCount: 0 }), 10_000)
  expect(render.mock.calls).toMatchObject([
    [[], canvasSize, { backgroundColor: '#333', targetWidth: 320, targetHeight: 180 }],
    [[], canvasSize, { backgroundColor: '#333', targetWidth: 960, targetHeight: 540 }],
  ])
  expect(await manager.getPreviewUrl('s', key, 'thumb')).toMatch(/^blob:/)
  expect(await manager.getPreviewUrl('s', key, 'hero')).toBeNull()
  manager.schedulePreview('s', key, variants[key]!)
  manager.destroy()
  expect([manager.getStatus().pendingCount, await manager.getPreviewUrl('s', key, 'thumb')]).toEqual([0, null])
})

it('reports a picture that failed and keeps those that did not', async () => {
  await slides.createSlide({ id: 's', name: 'S', formatId: 'hd', canvasSize })
  const manager = new PreviewManager('project', storage, slides)
  expect(await manager.generateStale()).toMatchObject([{ success: false, error: /Render function not set/ }, {}])
  manager.setRenderFunction(async (_layers, _size, { targetWidth }) => {
    if (targetWidth > 320) throw new Error('no memory')
    return new Blob(['picture'])
  })
  const results = await manager.generateForSlide('s')
  expect(results.map(({ size, error }) => [size, error])).toEqual([
    ['thumb', undefined],
    ['preview', 'no memory'],
  ])
  expect(await manager.generateForSlide('s')).toEqual([])
})
