import { beforeEach, expect, it, vi } from 'vitest'
import type { Layer } from '../../layers/layer.ts'
import { joinPreviewPorts, type StillRequest } from '../../previews/previewPorts.ts'
import type { ExportArchive } from '../exportArchive.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import type { StoreFile } from '../../model/records.ts'
import { exportedSlides, type ExportedSlide } from '../exportedSlides.ts'
import type { ExportImageRequest, ExportManager } from '../ExportManager.ts'
import type { OfferedFormat } from '../offeredFormats.ts'
import { exportImages } from './exportImages.ts'
import { buildImagePackZip, packFileName, type ImagePackManifest } from './imagePack.ts'
import type { ImageChoices } from './slideImage.ts'

const canvasSize = { width: 1920, height: 1080 }
const layer = (type: string, more = {}) => ({ id: type, name: type, type, ...canvasSize, ...more }) as Layer
const slide = (slideNumber: number, more: Partial<ExportedSlide> = {}): ExportedSlide => ({
  slideId: `s${slideNumber}`,
  slideNumber,
  slideName: 'Grace',
  variantKey: 'en.hd.main',
  languageCode: 'en',
  layers: [layer('shape'), layer('text')],
  canvasSize,
  backgroundColor: '#102030',
  backgroundEnabled: true,
  ...more,
})
const jpg: ImageChoices = { format: 'jpg', quality: 95, scale: 1, transparent: false }

let drawn: StillRequest[]
let kept: ExportImageRequest[]
let files: Map<string, string>
const archive: ExportArchive = {
  add: async (path, data) => {
    files.set(path, await data.text())
    return path
  },
}
const manager = {
  hasFormatOf: async (key: string) => !key.includes('square'),
  exportImage: async (request: ExportImageRequest) => {
    if (request.slideId === 'broken') throw new Error('no picture')
    kept.push(request)
    const end = request.exportVariant === 'notext' ? '_notext' : ''
    return { blob: new Blob(['kept']), path: `/p/exports/hd/P_${request.slideNumber}${end}.jpg`, fromCache: true }
  },
} as unknown as ExportManager
beforeEach(() => {
  ;[drawn, kept, files] = [[], [], new Map()]
  joinPreviewPorts({
    render: async (request) => {
      drawn.push(request)
      return new Blob(['drawn'])
    },
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
const exportGroup = (slides: ExportedSlide[], choices = jpg, withoutText = false) =>
  exportImages(archive, {
    groups: [{ folder: 'hd/', slides, scale: choices.scale }],
    choices,
    withoutText,
    manager,
  })

it('takes the pictures that the project keeps, and leaves out one that fails', async () => {
  const wordless = slide(2, { layers: [layer('shape')] })
  const failed = await exportGroup([slide(1), slide(3, { slideId: 'broken' }), wordless], jpg, true)
  // Without its words the broken slide fails too.
  expect(failed).toBe(2)
  expect([...files.keys()]).toEqual(['hd/P_1.jpg', 'hd/P_1_notext.jpg', 'hd/P_2.jpg'])
  expect(kept.map(({ layers }) => layers.length)).toEqual([2, 1, 1])
  expect(drawn).toEqual([])
  await expect(exportGroup([slide(1, { slideId: 'broken' })])).rejects.toThrow('no picture')
})

it.each([
  ['another size', { ...jpg, scale: 2 }, {}, '01_Grace.jpg'],
  ['WebP', { ...jpg, format: 'webp' }, {}, '01_Grace.webp'],
  ['a snapshot, whose file is that of the main one', jpg, { variantKey: 'en.hd.b' }, '01_Grace.jpg'],
  ['a format that the project does not list', jpg, { variantKey: 'en.square.main' }, '01_Grace.jpg'],
] as const)('draws %s anew', async (_what, choices, more, name) => {
  await exportGroup([slide(1, more)], choices)
  expect([...files]).toEqual([[`hd/${name}`, 'drawn']])
  const { scale } = choices
  expect(drawn[0]).toMatchObject({
    targetSize: { width: 1920 * scale, height: 1080 * scale },
    backgroundColor: '#102030',
    languageCode: 'en',
  })
})

it('puts black behind a slide without a background where a picture has no clear parts', async () => {
  await exportGroup([slide(1, { backgroundEnabled: false }), slide(2, { backgroundColor: undefined })])
  expect(kept.map(({ backgroundColor }) => backgroundColor)).toEqual(['#000000', '#000000'])
})

it('paints nothing behind a slide without a colour after the colours were switched off and on', async () => {
  const variant = { canvasSize, layers: [layer('text')] }
  const stored = {
    id: 's1',
    name: '',
    order: 0,
    fileId: 'f',
    primaryLanguage: 'en',
    variants: { 'en.hd.main': variant },
  }
  const file = { id: 'f', presentationSettings: { backgroundEnabled: true } } as unknown as StoreFile
  const state = { slides: [stored], files: [file] } as unknown as EditorState
  const place = { languageCode: 'en', formatId: 'hd', snapshotId: 'main' }
  await exportGroup(exportedSlides(state, file, place), { ...jpg, format: 'png', scale: 2 })
  expect(drawn[0]).toMatchObject({ mimeType: 'image/png', backgroundEnabled: false })
})

it('keeps what is clear clear, and draws other qualities anew', async () => {
  await exportGroup([slide(1)], { ...jpg, format: 'png', transparent: true, scale: 2 })
  expect(drawn[0]).toMatchObject({ backgroundEnabled: false, mimeType: 'image/png' })
  expect(drawn[0]).not.toHaveProperty('backgroundColor')
  await exportGroup([slide(1)])
  await exportGroup([slide(1)], { ...jpg, quality: 50 })
  expect(kept[0]!.contentHash).not.toBe(kept[1]!.contentHash)
})

it.each([
  ['Easter Sunday 2026!', 'easter-sunday-2026'],
  ['!!!', 'export-package'],
  ['', 'export-package'],
])('names the pack %j %s.zip', (name, file) => expect(packFileName(name)).toBe(file))

it('packs every slide in every format, with a list of what is in it', async () => {
  const format = (id: string): OfferedFormat => ({ id, label: id.toUpperCase(), ...canvasSize, variants: [] })
  const layersOf: Record<string, Layer[] | null> = {
    a: [layer('shape'), layer('text')],
    b: [layer('shape'), layer('text', { visible: false })],
    c: null,
  }
  const names = { a: 'Welcome!', b: 'Ψ', c: 'Gone' }
  const slides = Object.entries(names).map(([id, name], index) => ({ id, name, slideNumber: index + 1 }))
  const getVariantLayers = (id: string) => (layersOf[id] ? { layers: layersOf[id], canvasSize } : null)
  const onProgress = vi.fn()
  const pack = (includeNoText: boolean) =>
    buildImagePackZip(
      { formats: [format('hd')], slides, languageCode: 'en', includeNoText, packName: 'Easter', onProgress },
      { getVariantLayers, exportImage: (request) => manager.exportImage(request), archive },
    )
  await pack(true)
  const folder = 'hd-1920x1080'
  const paths = [`${folder}/Welcome.jpg`, `${folder}/Welcome_notext.jpg`, `${folder}/slide-2.jpg`]
  expect([...files.keys()]).toEqual([...paths, 'manifest.json'])
  const manifest = JSON.parse(files.get('manifest.json')!) as ImagePackManifest
  expect(manifest).toMatchObject({ packName: 'Easter', items: paths.map((path) => ({ path, format: 'HD' })) })
  expect(onProgress).toHaveBeenLastCalledWith(3, 3, 'HD — Gone (no content)')
  expect(kept.map(({ exportVariant }) => exportVariant)).toEqual(['title', 'notext', 'notext'])

  files.clear()
  await pack(false)
  expect([...files.keys()]).toEqual([paths[0], paths[2], 'manifest.json'])
})
