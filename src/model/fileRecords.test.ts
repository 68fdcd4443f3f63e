import { expect, it } from 'vitest'
import type { Layer } from '../layers/layer.ts'
import { deriveActiveVariantState } from './activeVariant.ts'
import { CANVAS_FORMAT_PRESETS, getCanvasFormat, type CanvasFormat } from './canvasFormats.ts'
import { buildDocumentFile, toEditorDocument } from './documentRecords.ts'
import { jsonValuesEqual } from './equality.ts'
import { buildPresentationManifest, createEmptyPresentationManifest } from './fileBuilders.ts'
import { alignFileSources, slideRenderSignature } from './fileComparison.ts'
import { declareOnWriteFormats, fillFileFormats, normalizeCanvasFormat } from './formatLists.ts'
import { detectCanvasFormat, formatForCanvasSize, guessSlideFormat, synthesizeCanvasFormat } from './formatOfSize.ts'
import type { DocumentFile, HeskFile } from './records.ts'
import { loadFileSlides } from './slideConversion.ts'
import { createMainVariant } from './slides.ts'

const size = (text: string) => {
  const [width, height] = text.split('x').map(Number) as [number, number]
  return { width, height }
}

it.each([
  ['1920x1085', 'widescreen 16:9'],
  ['1920x1090', 'widescreen 1920:1090'],
  ['3840x1090', 'ultrawide 32:9'],
  ['3700x1080', 'widescreen 3700:1080'],
  ['2550x3300', 'vertical 2550:3300'],
  ['1080x1350', 'social 4:5'],
  ['1080x1920', 'vertical 9:16'],
  ['900x1000', 'vertical 900:1000'],
])('calls %s %s', (canvas, expected) => {
  const { id, ratio } = detectCanvasFormat(size(canvas))
  expect(`${id} ${ratio}`).toBe(expected)
})

it('names sizes for the other callers', () => {
  expect(guessSlideFormat(size('1920x1090'), 'own').id).toBe('widescreen')
  expect(guessSlideFormat(size('2550x3300'), 'own')).toEqual({ id: 'social', label: 'Social', ratio: '4:5' })
  expect(guessSlideFormat(size('3840x1080'), 'own').label).toBe('Original')
  expect(synthesizeCanvasFormat('strip', size('3840x360'))).toMatchObject({ ratio: '3840:360', intent: 'lower-third' })
  expect(synthesizeCanvasFormat('custom_a', size('1080x1350'))).toMatchObject({
    label: 'Custom (1080×1350)',
    ratio: '4:5',
    intent: 'social',
  })
  expect(synthesizeCanvasFormat('flat', size('10x0')).ratio).toBe('1:1')
  expect(formatForCanvasSize(size('1920x1080')).id).toBe('hd')
  expect(formatForCanvasSize(size('1280x720'))).toMatchObject({ id: 'custom_1280x720', width: 1280, ratio: '16:9' })
})

it('puts the shown variant into the format list without a second name for one format', () => {
  const [hd] = CANVAS_FORMAT_PRESETS as [CanvasFormat]
  const own = (id: string, canvas: string) => normalizeCanvasFormat({ id, ...size(canvas) })
  const ids = (formatId: string | undefined, canvas: string, formats: CanvasFormat[]) =>
    deriveActiveVariantState({ formatId }, size(canvas), formats).availableFormats.map(
      (format) => `${format.id} ${format.width}x${format.height}`,
    )
  expect(ids('ultrawide', '3840x1080', [own('ultrawide', '10x10')])).toEqual(['ultrawide 3840x1080'])
  expect(ids('widescreen', '1920x1080', [hd])).toEqual(['hd 1920x1080'])
  expect(ids('banner', '900x300', [hd])).toEqual(['hd 1920x1080', 'banner 900x300'])
  const tall = own('portrait', '1080x1920')
  expect(deriveActiveVariantState({ formatId: 'portrait' }, size('1080x1920'), [tall]).availableFormats).toEqual([tall])
  expect(deriveActiveVariantState(null, size('1920x1080'), [])).toMatchObject({
    activeLanguageCode: 'en',
    activeFormatId: 'widescreen',
    activeSnapshotId_v2: 'main',
  })
})

it('fills a slide up to the formats of its file', () => {
  const variants = { 'en.widescreen.main': createMainVariant('en', 'widescreen', [], size('1920x1080')) }
  const formats = [getCanvasFormat('hd')!, getCanvasFormat('square')!]
  const options = { variants, formats, primaryFormatId: 'hd', languageCode: 'en', reflow: (layers: Layer[]) => layers }
  const filled = fillFileFormats(options)
  expect(Object.keys(filled)).toEqual(['en.widescreen.main', 'en.square.main'])
  expect(filled['en.square.main']).toMatchObject({ formatId: 'square', canvasSize: { width: 1080, height: 1080 } })
  expect(fillFileFormats({ ...options, variants: filled })).toBe(filled)
  expect(declareOnWriteFormats(filled, [formats[0]!]).map((format) => format.id)).toEqual(['square'])
})

it('builds files that load again', () => {
  const stage = getCanvasFormat('stage')!
  const file = createEmptyPresentationManifest('Sunday', size('1920x1080'), [stage])
  expect(file).toMatchObject({
    type: 'presentation',
    formats: ['hd', 'stage'],
    availableFormats: [{ id: 'hd' }, stage],
  })
  expect(loadFileSlides(file, file.id).slides[0]).toMatchObject({ name: 'Slide 1', primaryFormatId: 'hd', layers: [] })
  const parts = { id: 'f', name: 'F', slides: [], languages: ['en'], defaultSize: size('1x1') }
  expect(buildPresentationManifest({ ...parts, formats: ['nothing'] })).not.toHaveProperty('availableFormats')
})

it.each(['2024-05-01T10:20:30.456Z', 1714558830456, '1714558830456'])('reads the time %s of a document', (time) => {
  const file = { id: 'd', name: 'D', type: 'document', documentFormat: 'generic', languages: ['en'], driveFileId: null }
  const document = toEditorDocument({ ...file, createdAt: time, updatedAt: time } as unknown as DocumentFile)
  const written = buildDocumentFile(document, { languages: ['en'] })
  expect(written).toMatchObject({ createdAt: '2024-05-01T10:20:30.456Z', driveFileId: null })
  expect(written).not.toHaveProperty('driveMimeType')
})

it('compares copies of a file without the sources that a running editor made', () => {
  const file = (src: string) => {
    const layers = [{ id: 'a', image: { src }, originalManifestData: src }]
    return { slides: [{ id: 's', variants: { 'en.hd.main': { layers } } }] } as unknown as HeskFile
  }
  const isSame = (a: HeskFile, b: HeskFile) => {
    alignFileSources(a, b)
    return jsonValuesEqual(a, b)
  }
  expect(isSame(file('../assets/a.png'), file('blob:1'))).toBe(true)
  expect(isSame(file('../assets/a.png'), file('../assets/b.png'))).toBe(false)
  expect(slideRenderSignature(null)).toEqual({ id: null, role: null, groupId: null, variants: [] })
})
