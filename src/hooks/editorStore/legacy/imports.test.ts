import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { readSongSlide } from '../../../content/songs/songSlides.ts'
import { lineToChordPro } from '../../../content/songs/writeChordPro.ts'
import { createTextLayer } from '../../../layers/factories.ts'
import { forgetAllCollabDocuments } from '../../collabDocument/documentRegistry.ts'
import { useEditorStore } from '../../useEditorStore.ts'
import { fetchManifestPictures } from './manifestPictures.ts'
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

it('gives all words of a song lines where one slide came with chords', () => {
  openSlides([])
  const words = (name: string, more = {}) => {
    const layer = createTextLayer(0, 0, name, [], '#ffffff')
    return { name, groupId: name, canvasSize, layers: [{ ...layer, text: { ...layer.text!, ...more } }] }
  }
  const songLines = [{ id: 'l', lyrics: 'Verse', chords: [{ id: 'c', chord: 'G', position: 0 }] }]
  getState().loadImportedPresentation([words('Verse', { songLines }), words('Chorus')], 'propresenter')
  const { slides, files } = getState()
  expect(slides.map((slide) => readSongSlide(slide)?.lines.map(lineToChordPro))).toEqual([['[G]Verse'], ['Chorus']])
  expect(files.at(-1)!.arrangements).toMatchObject([{ sections: ['Verse', 'Chorus'] }])
})

it('opens the designs of a manifest as slides, twice if wanted', () => {
  openSlides([])
  const background = { color: '#123456', has_flattened_background: true, file_path: 'flat.png' }
  const layers = [{ name: 'Title', type: 'text', bounds: { x: 5 }, content: { text: 'Hi' } }]
  const manifest = {
    designs: [{ id: 'd', name: 'Poster', dimensions: { width: 1080, height: 1920 }, layers, background }],
  }
  getState().loadProPresenterManifest(manifest, '', 'project')
  getState().loadProPresenterManifest(manifest, 'https://a.example/b/', 'project')
  expect(getState().layers).toMatchObject([
    { tier: 'background', shape: { fills: [{ image: { src: 'https://a.example/b/flat.png' } }] } },
    { x: 5, text: { content: 'Hi' } },
  ])
  expect(getState()).toMatchObject({ backgroundColor: '#123456', activeFormatId: 'vertical' })
  expect(new Set(getState().slides.map((slide) => slide.id)).size).toBe(2)
})

it('fetches the pictures of a manifest, which may not stay where they are', async () => {
  const fetched = vi.fn<(address: string) => Promise<Response>>(async (address) =>
    address.endsWith('.png') ? new Response('picture') : new Response(null, { status: 404 }),
  )
  vi.stubGlobal('fetch', fetched)
  const layers = [
    null,
    { name: 'Photo', type: 'image', assets: [{ file_path: 'art/photo #1.png' }] },
    { name: 'Gone', type: 'image', file_path: 'gone.jpg' },
  ]
  const found = await fetchManifestPictures([{ layers } as never, {} as never], 'hesk-asset://local/designs')
  vi.unstubAllGlobals()
  expect(fetched.mock.calls[0]).toEqual(['hesk-asset://local/designs/art/photo%20%231.png'])
  expect(found).toEqual({
    localAssetMap: { 'art/photo #1.png': expect.stringMatching(/^blob:/) },
    missing: ['gone.jpg'],
  })
})

it('makes slides of several layered files at once, one more for each further artboard', () => {
  openSlides([])
  const formats = [
    { id: 'hd', width: 1920, height: 1080 },
    { id: 'square', width: 1080, height: 1080 },
  ]
  const artboard = (format: number) => ({
    format: formats[format]!,
    design: {
      layers: [
        { id: 'g', name: 'Group', type: 'group' },
        { id: 't', name: 'T', type: 'text', parentId: 'Group', content: { text: 'John 3:16' } },
      ],
    },
  })
  const file = {
    success: true,
    fileName: 'Sunday_Service.psd',
    manifest: { designs: [] },
    formats: [artboard(1), artboard(0), artboard(0)],
  }
  const failed = { success: false, fileName: 'broken.psd', formats: [] }
  useEditorStore.setState({ activeLanguageCode: 'de' })
  getState().loadBatchImport({
    success: true,
    projectName: 'Batch',
    detectedFormats: formats,
    psdResults: [failed, file],
  })
  const [first, second] = getState().slides
  expect([first!.name, second!.name, first!.primaryFormatId]).toEqual(['Sunday Service', 'Sunday Service 2', 'hd'])
  expect(Object.keys(first!.variants)).toEqual(['de.square.main', 'de.hd.main'])
  expect([first!.primaryLanguage, first!.designRole, second!.designRole]).toEqual(['de', 'scripture', 'scripture'])
  expect(getState().activeLanguageCode).toBe('de')
  expect(first!.layers[1]!.parentId).toBe(first!.layers[0]!.id)
  expect(second!.layers[0]!.id).not.toBe(first!.layers[0]!.id)
})
