import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { forgetAllCollabDocuments } from '../../collabDocument/documentRegistry.ts'
import { useEditorStore } from '../../useEditorStore.ts'
import { box, openSlides, slideOf } from '../storeFixture.ts'

vi.mock('../../../renderer/engine/registry.ts', () => ({
  destroyRenderEngine: vi.fn(),
  destroySharedEngine: vi.fn(),
  hasLiveRenderEngines: () => false,
}))
const { getState } = useEditorStore
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  forgetAllCollabDocuments()
  vi.useRealTimers()
})

const canvasSize = { width: 1920, height: 1080 }
const song = (id: string) => [
  { name: 'Verse', canvasSize, layers: [box(id)] },
  { canvasSize, layers: [] },
]

it('opens an imported presentation as a draft beside what is open, and saves the newest edits there', () => {
  openSlides([slideOf('1', { 'en.hd': [box('a')] })])
  getState().updateLayer('a', { name: 'newest' })
  getState().loadImportedPresentation(song('p'), 'propresenter', { fileName: 'Grace' })
  const { slides, files, activeFileId, activeSlideId, layers, availableFormats } = getState()
  expect(files).toMatchObject([{ name: 'Grace', isDraft: true, fileType: 'presentation' }])
  expect(slides.map((slide) => [slide.name, slide.fileId])).toEqual([
    ['1', 'f'],
    ['Verse', activeFileId],
    ['Slide 2', activeFileId],
  ])
  expect(slides[0]!.layers[0]!.name).toBe('newest')
  expect([activeSlideId, layers[0]!.id, availableFormats.length]).toEqual([slides[1]!.id, 'p', 1])
  expect(getState()).toMatchObject({ ppImportedFileId: activeFileId, sourceFormat: 'propresenter' })

  // Else saving it would write into the first presentation.
  getState().setPPImportedUUID('uuid')
  getState().loadImportedPresentation(song('q'))
  expect(getState()).toMatchObject({ ppImportedUUID: null, ppImportedFileId: null })
  expect(new Set(getState().slides.map((slide) => slide.id)).size).toBe(5)
})

it('opens the designs of a manifest as slides, twice if wanted', () => {
  openSlides([])
  const background = { color: '#123456' }
  const layers = [{ name: 'Title', type: 'text', bounds: { x: 5 }, content: { text: 'Hi' } }]
  const manifest = {
    designs: [{ id: 'd', name: 'Poster', dimensions: { width: 1080, height: 1920 }, layers, background }],
  }
  getState().loadProPresenterManifest(manifest, '', 'project')
  getState().loadProPresenterManifest(manifest, '', 'project')
  expect(getState().layers).toMatchObject([{ x: 5, text: { content: 'Hi' } }])
  expect(getState()).toMatchObject({ backgroundColor: '#123456', activeFormatId: 'vertical' })
  expect(new Set(getState().slides.map((slide) => slide.id)).size).toBe(2)
})
