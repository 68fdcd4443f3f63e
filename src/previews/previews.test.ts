import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { HeskSlide } from '../model/records.ts'
import { getProjectFileService } from '../services/projectFolder/project/ProjectFileService.ts'
import { MemoryStorageBackend } from '../services/projectFolder/storage/memoryStorageBackend.ts'
import { createPicturedSlide } from './previewFixture.ts'
import { ensureSlideDisplayPreview } from './ensureSlideDisplayPreview.ts'
import { ensureSlidePreviews } from './ensureSlidePreviews.ts'
import { loadSlideThumbnailHit } from './olderStills.ts'
import { joinPreviewPorts, previewPorts } from './previewPorts.ts'
import { enqueueThumbnailRender } from './renderQueue.ts'
import { SlideStills } from './slideStills.ts'
import { stillPath } from './stillFiles.ts'
import { flushLivePreviewIndexes } from './stillStamps.ts'

const standIns = { ...previewPorts }
let project: string
let count = 0
let files: Map<string, Uint8Array>
let slides: HeskSlide[]
let drawn: string[]
let isFolderThere: boolean
let release: (() => void) | null
const stored = () => [...files.keys()].filter((name) => name.endsWith('.webp')).sort()
const tileOf = (slideId: string) => stillPath({ fileId: 'f', slideId, formatId: 'hd' }, 'tile')

beforeEach(() => {
  project = `/p${++count}`
  files = new Map()
  slides = ['a', 'b', 'c'].map((id) => createPicturedSlide(id))
  drawn = []
  isFolderThere = true
  release = null
  vi.stubGlobal('desktopAPI', {
    fs: { exists: async () => isFolderThere },
    preview: {
      read: async (_root: string, name: string) => files.get(name) ?? null,
      write: async (_root: string, name: string, bytes: Uint8Array) => void files.set(name, bytes),
      list: async () => [...files.keys()],
    },
  })
  joinPreviewPorts({
    findSlide: (fileId, id) => {
      const slide = slides.find((one) => one.id === id)
      return fileId === 'f' && slide ? { projectPath: project, slide: slide as never } : null
    },
    async render({ layers }) {
      drawn.push(layers[0]!.name)
      await new Promise<void>((resolve) => (release = resolve))
      return new Blob([layers[0]!.name])
    },
  })
})
afterEach(() => {
  joinPreviewPorts(standIns)
  vi.unstubAllGlobals()
})
/** Lets renders end until so many have run. */
const finish = async (total: number) => {
  for (let isLast = false; !isLast;) {
    await vi.waitFor(() => expect(release).not.toBeNull(), { interval: 1 })
    isLast = drawn.length === total
    const end = release!
    release = null
    end()
  }
}

it('does not bring back the folder of a project that was renamed meanwhile', async () => {
  const stills = new SlideStills()
  stills.request('f', 'a', 'hd')
  await vi.waitFor(() => expect(drawn).toEqual(['a']), 10_000)
  isFolderThere = false
  await finish(1)
  await vi.waitFor(() => expect(stills.get('f', 'a', 'hd').fresh).toBe(true), 10_000)
  await flushLivePreviewIndexes()
  expect([...files.keys()]).toEqual([])
})

it('draws one slide at a time, the newest page first and from its top, and shows stored pictures after a restart', async () => {
  const stills = new SlideStills()
  const changed = vi.fn()
  stills.onChange(changed)
  stills.request('f', 'a', 'widescreen')
  await vi.waitFor(() => expect(drawn).toEqual(['a']), 10_000)
  slides.push(createPicturedSlide('d'))
  stills.request('f', 'b', 'hd')
  await new Promise((resolve) => setTimeout(resolve, 250))
  for (const id of ['c', 'd', 'c']) stills.request('f', id, 'hd')
  await new Promise((resolve) => setTimeout(resolve, 10))
  expect(drawn).toEqual(['a'])
  await finish(4)
  await vi.waitFor(() => expect(stored()).toEqual(['a', 'b', 'c', 'd'].map(tileOf)), 10_000)
  expect(drawn).toEqual(['a', 'c', 'd', 'b'])
  expect([stills.get('f', 'a', 'hd').fresh, changed.mock.calls.length]).toEqual([true, 4])
  await flushLivePreviewIndexes()

  const next = new SlideStills()
  expect(next.get('f', 'a', 'hd')).toEqual({ url: null, fresh: false })
  const opened = slides
  slides = []
  next.request('f', 'a', 'hd')
  await new Promise((resolve) => setTimeout(resolve))
  slides = opened
  next.request('f', 'a', 'hd')
  await vi.waitFor(() => expect(next.get('f', 'a', 'hd').fresh).toBe(true), 10_000)
  expect(drawn).toHaveLength(4)
  slides = [createPicturedSlide('a', 'edited')]
  expect(next.get('f', 'a', 'hd')).toEqual({ url: expect.stringMatching(/^blob:/), fresh: false })
  next.request('f', 'a', 'hd')
  next.request('f', 'gone', 'hd')
  await finish(5)
  await vi.waitFor(() => expect(next.get('f', 'a', 'hd').fresh).toBe(true), 10_000)
  expect(drawn.slice(4)).toEqual(['edited'])
  for (const variant of Object.values(slides[0]!.variants)) variant.layers = []
  expect(next.get('f', 'a', 'hd')).toEqual({ url: null, fresh: true })
})

const packed = 'square-1080x1080/t_thumb.webp'
const packList = { formats: { a: { slides: [{ slideId: 'a', title: 'square-1080x1080/t_preview.webp' }] } } }
const large = stillPath({ fileId: 'f', slideId: 'a', formatId: 'hd' }, 'display')
const older = ['square', 'widescreen'].map((formatId) => `a.en.${formatId}.main_thumb.webp`)
it.each([
  ['what an older version made', older, older[1]!, true],
  ['what a content pack brought', [packed], packed, false],
  ['its large picture', [large, ...older], large, true],
])('shows %s until the slide is drawn', async (_case, names, expected, isExact) => {
  const encode = (text: string) => new TextEncoder().encode(text)
  files.set('manifest.json', encode(JSON.stringify(packList)))
  for (const name of names) files.set(name, encode(name))
  const hit = await loadSlideThumbnailHit({ projectId: project, fileId: 'f', slideId: 'a', preferFormatId: 'hd' })
  expect([await hit.blob!.text(), hit.exactFormat]).toEqual([expected, isExact])
  const stills = new SlideStills()
  stills.request('f', 'a', 'hd')
  await vi.waitFor(() => expect(stills.get('f', 'a', 'hd')).toEqual({ url: expect.any(String), fresh: false }), 10_000)
  await finish(1)
  await vi.waitFor(() => expect(stills.get('f', 'a', 'hd').fresh).toBe(true), 10_000)
})

it('makes the large still once, until the slide looks different', async () => {
  const open = getProjectFileService()
  await open.openProject('p', new MemoryStorageBackend())
  project = 'p'
  const ensure = () => ensureSlideDisplayPreview('f', 'a', 'hd')
  const [one, same] = [ensure(), ensure()]
  expect(one).toBe(same)
  await finish(1)
  expect([await one, await ensure()]).toEqual([true, false])
  slides[0] = createPicturedSlide('a', 'edited')
  const again = ensure()
  await finish(2)
  expect([await again, drawn]).toEqual([true, ['a', 'edited']])
  await open.deletePreview(stillPath({ fileId: 'f', slideId: 'a', formatId: 'hd' }, 'display'))
  const lost = ensure()
  await finish(3)
  expect(await lost).toBe(true)
  open.closeProject()
  expect(await ensure()).toBe(false)
})

it('reuses what is still right, and stores nothing that a playlist’s theme has changed', async () => {
  const presentation = { slides, themeId: 'own' } as never
  const request = { projectPath: project, presentation, fileId: 'f', formatId: 'hd', tileOnly: true }
  const themed = ensureSlidePreviews({ ...request, playlistThemeId: 'other' })
  await finish(3)
  expect([(await themed).generated, stored()]).toEqual([3, []])
  const seen: string[] = []
  const first = ensureSlidePreviews({ ...request, prioritySlideIds: ['c'], onSlide: (id) => seen.push(id) })
  await finish(6)
  expect(await first).toMatchObject({ generated: 3, skipped: 0, failed: 0 })
  expect([seen, stored()]).toEqual([['c', 'a', 'b'], ['a', 'b', 'c'].map(tileOf)])
  slides[1] = createPicturedSlide('b', 'edited')
  const second = ensureSlidePreviews(request)
  await finish(7)
  expect(await second).toMatchObject({ generated: 1, skipped: 2 })
})

it('goes on after a picture that failed, and tells its caller', async () => {
  const failing = enqueueThumbnailRender(() => Promise.reject(new Error('lost')))
  const next = enqueueThumbnailRender(async () => 'next')
  await expect(failing).rejects.toThrow('lost')
  expect(await next).toBe('next')
})
