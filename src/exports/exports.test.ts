import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { createTextLayer } from '../layers/factories.ts'
import type { Layer } from '../layers/layer.ts'
import type { ProjectManifest, StoreFile, StoreSlide } from '../model/records.ts'
import { exportFileLabel, sweepExportCache } from '../services/projectFolder/previews/exportCacheReaper.ts'
import type { SlideRecord } from '../services/projectFolder/previews/slideRecords.ts'
import { createProjectManifest } from '../services/projectFolder/project/projectLayout.ts'
import { ProjectService } from '../services/projectFolder/project/ProjectService.ts'
import { MemoryStorageBackend } from '../services/projectFolder/storage/memoryStorageBackend.ts'
import { ProPresenterImporter } from '../services/proPresenter/reading/ProPresenterImporter.ts'
import { ExportManager } from './ExportManager.ts'
import { exportNaming, parseExportFileName } from './exportNames.ts'
import type { ExportRenderOptions } from './exportRender.ts'
import { coversCanvas, isOpaqueSlide } from './opaqueCover.ts'
import { ProjectExports } from './ProjectExports.ts'
import './index.ts'

const canvas = { width: 1920, height: 1080 }
const layer = (id: string, more: object = {}): Layer =>
  ({ id, name: id, type: 'shape', x: 0, y: 0, ...canvas, rotation: 0, visible: true, opacity: 1, ...more }) as Layer
const words = (id: string) => layer(id, { type: 'text' })
const drawing = (pathData: string) =>
  layer('d', { type: 'vector', vector: { pathData, originalBounds: { width: 192, height: 108 }, fill: '#f00' } })
const filled = (fill: object) => ({ shape: { type: 'rect', fills: [fill] } })

let disk: MemoryStorageBackend
let manifest: ProjectManifest
let project: ProjectService
let manager: ExportManager
let drawn: { names: string; format?: string }[]
const paths = (folder: string) => disk.getAllPaths().filter((path) => path.startsWith(`${folder}/`))
const fill = async (slides: Record<string, Layer[]>) => {
  const records = Object.entries(slides).map(([id, layers]): SlideRecord => {
    const [createdAt, updatedAt] = ['', '']
    const parts = { languageCode: 'en', formatId: 'hd', snapshotId: 'main', snapshotName: 'Main' }
    const variant = { key: 'en.hd.main', ...parts, canvasSize: canvas, layers, createdAt, updatedAt }
    return { id, name: id === 'nameless' ? '' : id, createdAt, updatedAt, variants: { 'en.hd.main': variant } }
  })
  const listed = records.map(({ id, name }, order) => ({ id, name, order }))
  await disk.writeJSON('files/Songs.hesk', { id: 'songs', name: 'Songs', slides: listed })
  await project.slideService.saveAllSlidesBulk(records)
}

beforeEach(async () => {
  vi.stubGlobal('createImageBitmap', async () => ({ width: 1920, height: 1080, close() {} }))
  const context = { drawImage() {} }
  vi.stubGlobal(
    'OffscreenCanvas',
    class {
      getContext = () => context
      convertToBlob = async () => new Blob(['small'])
    },
  )
  disk = new MemoryStorageBackend()
  manifest = createProjectManifest('Sunday: 9 o’clock', [{ filename: 'Songs.hesk', type: 'presentation', order: 0 }])
  manifest.settings.availableFormats = [{ id: 'widescreen', label: 'HD', ...canvas }]
  await disk.writeJSON('project.hesk', manifest)
  project = new ProjectService('', disk)
  manager = new ExportManager('', disk, project)
  drawn = []
  manager.setRenderFunction(async (layers, _size, { format }: ExportRenderOptions) => {
    drawn.push({ names: layers.map(({ id }) => id).join(), format })
    return new Blob(['picture'])
  })
})
afterEach(() => vi.unstubAllGlobals())

it('exports slides with and without their words, once, under names that the sweep knows', async () => {
  const photo = layer('photo', filled({ type: 'image', image: { src: 'a.jpg' } }))
  await fill({ Grace: [photo, words('verse')], nameless: [photo] })
  const results = await manager.generateAll()
  expect(results.map(({ variant, success }) => [variant, success])).toEqual([
    ['title', true],
    ['notext', true],
    ['title', true],
  ])
  expect(drawn).toEqual([
    { names: 'photo,verse', format: 'jpeg' },
    { names: 'photo', format: 'jpeg' },
    { names: 'photo', format: 'jpeg' },
  ])
  expect(paths('exports').map((path) => path.split('/').pop())).toEqual([
    'Sunday9oclock_Grace_HD01.jpg',
    'Sunday9oclock_Grace_HD01_notext.jpg',
    'Sunday9oclock_Slide2_HD02.jpg',
  ])
  expect(paths('previews')).toHaveLength(8)
  const sweep = () => sweepExportCache({ storage: disk, loadProject: async () => manifest })
  expect(Object.values(await sweep()).flat()).toEqual([])

  await manager.generateAll()
  expect(drawn).toHaveLength(3)
  await fill({ nameless: [photo] })
  expect((await sweep()).exportsToDelete).toHaveLength(3)
  expect((await manager.checkExportsReady('nameless')).missing).toEqual(['en.hd.main_title'])
})

it('tells that a project was closed before all its files were exported', async () => {
  const exports = new ProjectExports('', project)
  exports.manager.setRenderFunction(async () => {
    exports.destroy()
    return new Blob(['picture'])
  })
  const variants = { 'en.hd.main': { canvasSize: canvas, layers: [layer('a')] } }
  const names = ['Songs', 'Talk']
  useEditorStore.setState({
    files: names.map((name) => ({ id: name, name, fileType: 'presentation' }) as StoreFile),
    slides: names.map((name) => ({ id: `${name} 1`, name, fileId: name, order: 0, variants }) as unknown as StoreSlide),
  })
  await expect(exports.generateAll()).rejects.toThrow('the project was closed after 1 export.')
})

it('keeps the exported pictures of two files true that are saved at once', async () => {
  const exports = new ProjectExports('', project)
  exports.manager.setRenderFunction(async (layers) => {
    drawn.push({ names: layers.map(({ id }) => id).join() })
    return new Blob(['picture'])
  })
  const names = ['Songs', 'Talk']
  const show = (edit: string) =>
    useEditorStore.setState({
      files: names.map((name) => ({ id: name, name, fileType: 'presentation' }) as StoreFile),
      slides: names.map((name) => {
        const place = { languageCode: 'en', formatId: 'hd', snapshotId: 'main' }
        const variants = { 'en.hd.main': { ...place, canvasSize: canvas, layers: [layer(name + edit)] } }
        return { id: `${name} 1`, name, fileId: name, order: 0, variants } as unknown as StoreSlide
      }),
    })
  show('')
  await exports.generateAll()
  vi.useFakeTimers()
  show(' edited')
  await Promise.all(names.map(exports.followSavedFile))
  await vi.advanceTimersByTimeAsync(4000)
  vi.useRealTimers()
  await vi.waitFor(() => expect(drawn.slice(2)).toEqual([{ names: 'Songs edited' }, { names: 'Talk edited' }]))
  expect(paths('exports')).toHaveLength(2)
  exports.destroy()
})

it('draws only the last of several edits, and writes again what a cloud folder refused', async () => {
  await fill({ a: [layer('x')] })
  vi.useFakeTimers()
  const write = vi
    .spyOn(disk, 'writeFile')
    .mockRejectedValueOnce(new Error('away'))
    .mockRejectedValueOnce(new Error('away'))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const variant = (await project.slideService.getVariant('a', 'en.hd.main'))!
  manager.scheduleExport('a', variant.key, { ...variant, layers: [layer('first')] })
  await vi.advanceTimersByTimeAsync(1000)
  manager.scheduleExport('a', variant.key, { ...variant, layers: [layer('second')] })
  expect(manager.getStatus().pendingCount).toBe(1)
  await vi.advanceTimersByTimeAsync(3500)
  vi.useRealTimers()
  expect(drawn).toEqual([{ names: 'second', format: 'png' }])
  expect(write).toHaveBeenCalled()
  await vi.waitFor(() => expect(paths('exports')).toHaveLength(1), 10_000)
})

it.each([
  [{ x: 0.5, y: 0.5, width: 1919, height: 1079 }, true],
  [{ x: 2 }, false],
  [{ x: 460, y: 40, width: 1000, height: 1000, rotation: 45 }, false],
  [{ x: 0, width: 960, scaleX: -2 }, true],
])('tells whether a layer covers the slide: %j', (box, covers) => {
  expect(coversCanvas(layer('l', box), canvas)).toBe(covers)
})

it.each([
  [[layer('c', filled({ type: 'color', color: '#ff0000' }))], true],
  [[layer('c', filled({ type: 'color', color: '#ff000000' }))], false],
  [[layer('c', filled({ type: 'color', color: 'rgba(1, 2, 3, 0)' }))], false],
  [[layer('c', filled({ type: 'color', color: '#ff0000', opacity: 0.99 }))], false],
  [[layer('c', { shape: { type: 'ellipse', fill: '#ff0000' } })], false],
  [[layer('p', filled({ type: 'image', image: { src: 'logo.png' } }))], false],
  [[words('t')], false],
  [[layer('shade', filled({ type: 'color', color: '#00000080' }))], false],
  [[layer('fade', filled({ type: 'gradient', gradient: { colorStops: [{ color: '#000', opacity: 0 }] } }))], false],
  [[layer('c', { ...filled({ type: 'color', color: '#f00' }), parentId: 'g' }), layer('g', { type: 'group' })], true],
  [
    [
      layer('c', { ...filled({ type: 'color', color: '#f00' }), parentId: 'g' }),
      layer('g', { type: 'group', visible: false }),
    ],
    false,
  ],
  [[layer('turned', { ...filled({ type: 'color', color: '#ff0000' }), rotation: 45 })], false],
  [[drawing('M0 0 H192 V108 H0 Z')], true],
  [[drawing('M0 0 L192 108 L0 108 Z')], false],
])('keeps what may be transparent without loss', (layers, isOpaque) => {
  expect(isOpaqueSlide({ layers, canvasSize: canvas })).toBe(isOpaque)
  expect(isOpaqueSlide({ layers, canvasSize: canvas, backgroundColor: '#000' })).toBe(true)
})

it('bundles the exported pictures for ProPresenter, with the words editable over them, and only once', async () => {
  expect(await manager.generateProPresenterBundle()).toBeNull()
  const photo = layer('photo', filled({ type: 'image', image: { src: 'a.jpg' } }))
  const bilingual = createTextLayer(0, 0, { literal: { de: 'Wunderbar', en: 'Amazing' } })
  await fill({ Grace: [photo, bilingual], nameless: [photo] })
  await manager.generateAll()
  const [bundle] = (await manager.generateProPresenterBundle({ splitByFormat: true }))!
  const { slides, assets } = await ProPresenterImporter.import(bundle!)
  expect(slides.map(({ layers }) => layers.map(({ type }) => type))).toEqual([['text', 'shape'], ['shape']])
  expect(JSON.stringify(slides[0])).toContain('Amazing')
  expect([...assets.keys()]).toEqual([expect.stringMatching(/01_notext\.jpg$/), expect.stringMatching(/02\.jpg$/)])
  expect(paths('propresenter')).toEqual(['propresenter/Sunday 9 o’clock_widescreen.probundle'])

  await disk.writeFile(paths('propresenter')[0]!, Uint8Array.of(1))
  expect((await manager.generateProPresenterBundle({ splitByFormat: true }))![0]!.size).toBe(1)
})

it.each([
  ['E24_Welcome-Home_W03_notext.jpg', { format: 'widescreen', slideNumber: 3, isNoText: true }],
  ['E24_My_Slide_W03_en.png', { format: 'widescreen', slideNumber: 3, isNoText: false }],
  ['Pack_vertical_7.webp', { format: 'vertical', slideNumber: 7, isNoText: false }],
  ['cover.jpg', null],
])('reads back what the name %s tells', (name, told) => {
  const parsed = parseExportFileName(name)
  if (told) expect(parsed).toEqual({ filename: name, ...told })
  else expect(parsed).toBeNull()
})

it('points both systems at the fonts of the slides and at the editor', async () => {
  const text = createTextLayer(0, 0)
  await fill({ welcome: [{ ...text, text: { ...text.text!, fontFamily: 'Inter' } }] })
  const { mac } = await manager.generateUrlFilesAllPlatforms('https://editor.example/?a=1&b=2')
  expect(paths('shortcuts').toSorted()).toEqual([
    'shortcuts/Open in Hesk Editor.url',
    'shortcuts/Open in Hesk Editor.webloc',
    'shortcuts/fonts/Inter.url',
    'shortcuts/fonts/Inter.webloc',
  ])
  expect(mac.editorUrl.content).toContain('<string>https://editor.example/?a=1&amp;b=2</string>')
})

it('leaves one picture of a slide that has become clear', async () => {
  const isText = { type: 'text' } as const
  await fill({
    welcome: [layer('ground', filled({ type: 'color', color: '#102030', visible: true })), layer('t', isText)],
  })
  await manager.generateAll()
  expect(paths('exports').filter((path) => !path.includes('notext'))).toEqual([expect.stringMatching(/\.jpg$/)])
  await fill({ welcome: [layer('t', isText)] })
  await manager.generateAll({ force: true })
  expect(paths('exports').filter((path) => !path.includes('notext'))).toEqual([expect.stringMatching(/\.png$/)])
  // A JPG for somebody else takes the clear one from nobody.
  const slide = { slideId: 'welcome', slideNumber: 1, slideName: 'welcome', contentHash: 'a' }
  const picture = { layers: [layer('t', isText)], canvasSize: { width: 1920, height: 1080 }, backgroundEnabled: false }
  const key = Object.keys((await project.slideService.loadSlide('welcome'))!.variants)[0]!
  await manager.exportImage({ ...slide, ...picture, variantKey: key, exportVariant: 'title', format: 'jpeg' })
  expect(paths('exports').filter((path) => path.endsWith('.png'))).toHaveLength(2)
})

it('leaves no version without words of a slide that has none any more', async () => {
  const photo = layer('photo', filled({ type: 'image', image: { src: 'a.jpg' } }))
  const notext = () => disk.getAllPaths().filter((path) => path.includes('_notext'))
  await fill({ Grace: [photo, words('verse')] })
  await manager.generateAll()
  expect(notext()).toHaveLength(3)
  await fill({ Grace: [layer('other', filled({ type: 'image', image: { src: 'b.jpg' } }))] })
  await manager.generateAll()
  expect(notext()).toEqual([])
})

it('gives the pictures of no two files one name, whatever the files are called', () => {
  const long = 'A series of evenings about the letters of Paul to the churches in Asia, part '
  const others = ['Talk 2', '🎉', '🕊️', '❤️', 'Week 2/🎉', 'Talk 2!', 'talk-2', `${long}1`, `${long}2`]
  const files = ['Songs', ...others].map((name, order) => ({
    filename: `${name}.hesk`,
    type: 'presentation' as const,
    order,
  }))
  const names = files.map(({ filename }) => {
    const fileLabel = exportFileLabel({ files }, filename)
    const context = { fileLabel, slideName: 'Welcome', hasMultipleLanguages: false, language: '' }
    return exportNaming.exportFileName('Easter', 'hd', 1, 'title', 'jpg', context)
  })
  expect(names.slice(0, 2)).toEqual(['Easter_Welcome_HD01.jpg', 'Easter_Talk2-Welcome_HD01.jpg'])
  expect(new Set(names.map((name) => name.toLowerCase())).size).toBe(names.length)
  expect(names.every((name) => exportNaming.isExportName(name))).toBe(true)
})

it('knows the names that it gives to pictures from those that people give them', () => {
  const contexts = [
    { slideName: 'Élan vital!', hasMultipleLanguages: false, language: '' },
    { slideName: '', fileLabel: 'Talk 2', hasMultipleLanguages: true, language: 'pt-BR' },
    { slideName: 'Welcome', fileLabel: '🎉', hasMultipleLanguages: false, language: '' },
  ]
  const names = contexts.flatMap((context) =>
    ['hd', 'custom_12', 'orvane-fluid'].flatMap((format) =>
      exportNaming.variants.flatMap((variant) => [
        exportNaming.exportFileName('Easter 2026', format, 7, variant, 'png', context),
        exportNaming.previewFileName('Easter 2026', format, 123, 'thumb', variant, context),
      ]),
    ),
  )
  expect(names.filter((name) => !exportNaming.isExportName(name))).toEqual([])
  const own = ['Easter_notes.png', 'Easter_Slide1_HD01_retouched.jpg', 'Easter_Slide1_HD01 (2).jpg', 'Easter_a_b.jpg']
  expect(own.filter((name) => exportNaming.isExportName(name))).toEqual([])
})
