import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createTextLayer } from '../../layers/factories.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import { translationRegistry } from '../../services/translation/translationService.ts'
import { forgetAllCollabDocuments } from '../collabDocument/documentRegistry.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { openDocument } from './documentFixture.ts'
import { box, openSlides, slideOf } from './storeFixture.ts'

const { getState, setState } = useEditorStore
const [hd, square, broadcast, fluid] = ['hd', 'square', 'broadcast', 'orvane-fluid'].map((id) => getCanvasFormat(id)!)
const languages = (...codes: string[]) => codes.map((code) => ({ code, name: code, nativeName: code }))
const slide = (id: string) => getState().slides.find((one) => one.id === id)!
const keysOf = (id: string) => Object.keys(slide(id).variants).toSorted()
const words = (id: string, content = 'Grace') => ({ ...createTextLayer(0, 0, content), id })

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockImplementation(() => {})
  openSlides([slideOf('1', { 'en.hd': [box('a')] }), slideOf('2', { 'en.hd': [box('b')] })])
  setState({ availableFormats: [hd!], availableLanguages: languages('en') })
})
afterEach(() => {
  forgetAllCollabDocuments()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('adds a format to every slide of the open file, with the newest edits, and lists it once', () => {
  setState({ slides: [...getState().slides, { ...slideOf('other', { 'en.hd': [] }), fileId: 'g' }] })
  setState({ availableLanguages: languages('en', 'de') })
  getState().updateLayer('a', { name: 'newest' })
  getState().addFormat(square!)
  getState().addFormat(square!)
  expect(keysOf('2')).toEqual(['de.square.main', 'en.hd.main', 'en.square.main'])
  expect(slide('1').variants['en.square.main']).toMatchObject({
    canvasSize: { width: 1080, height: 1080 },
    layers: [{ name: 'newest' }],
  })
  expect(keysOf('other')).toEqual(['en.hd.main'])
  expect(getState()).toMatchObject({ activeFormatId: 'hd', availableFormats: [hd, square] })
})

it('keeps a language that came without a step when the format before it is undone', () => {
  getState().addFormat(square!)
  setState({ availableLanguages: languages('en', 'es') })
  const lists = () => [getState().availableFormats.length, getState().availableLanguages.length]
  getState().undo()
  expect(lists()).toEqual([1, 2])
  getState().redo()
  expect(lists()).toEqual([2, 2])
})

it('makes variants as their format wants them: fluid, clear, masked, or with linked texts', () => {
  openSlides([slideOf('1', { 'en.hd': [words('t')] })])
  getState().addFormat(fluid!)
  expect(slide('1').variants['en.orvane-fluid.main']!.layers[0]!.constraints).toEqual({
    hMode: 'scale',
    vMode: 'scale',
  })
  getState().addFormat(broadcast!, false, undefined, undefined, true)
  const clear = slide('1').variants['en.broadcast.main']!
  expect(clear.backgroundColor).toBe('transparent')
  expect(clear.layers[0]!.text!['dataBinding']).toMatchObject({ sourceLayer: { formatId: 'en.hd.main', layerId: 't' } })
  getState().addFormat(broadcast!, false, undefined, box('window', { width: 800, height: 600 }))
  expect(slide('1').variants['en.broadcast.main']!.layers.map((layer) => layer.type)).toEqual([
    'group',
    'shape',
    'text',
  ])
})

it('lays the words of each language out in the new format by their own length', () => {
  const literal = { values: { en: 'Grace', de: 'Gnade um Gnade '.repeat(12) } }
  const made = words('t')
  const text = { ...made, width: 1800, text: { ...made.text!, fontSize: 90, content: { literal } } }
  openSlides([slideOf('1', { 'en.hd': [text], 'de.hd': [text] })])
  setState({ availableFormats: [hd!], availableLanguages: languages('en', 'de') })
  const story = getCanvasFormat('story')!
  getState().addFormat(story, false, { type: 'reflow' })
  const [english, german] = ['en', 'de'].map((code) => slide('1').variants[`${code}.${story.id}.main`]!.layers[0]!)
  expect(german!.height).toBeGreaterThan(english!.height * 2)
  expect(german!.text!.content).toEqual({ literal })
})

for (const isLive of [false, true])
  it(`removes the open format without losing a slide that had no other, live collaboration ${isLive}`, () => {
    const onlySquare = slideOf('3', { 'en.square': [box('c')] }, {}, { width: 1080, height: 1080 })
    openSlides([slideOf('1', { 'en.hd': [box('a')], 'en.square': [box('s')] }), onlySquare])
    setState({ availableFormats: [square!, hd!] })
    const document = openDocument({ isLive })
    getState().switchToVariant({ formatId: 'square' })
    getState().removeFormat('square')
    expect(getState()).toMatchObject({ activeFormatId: 'hd', availableFormats: [hd], layers: [{ id: 'a' }] })
    expect([keysOf('1'), keysOf('3')]).toEqual([['en.hd.main'], ['en.hd.main']])
    expect(slide('3').variants['en.hd.main']).toMatchObject({ canvasSize: { width: 1920 }, layers: [{ id: 'c' }] })
    expect(document.serialize().slides.map((one) => Object.keys(one.variants))).toEqual([
      ['en.hd.main'],
      ['en.hd.main'],
    ])
    getState().removeFormat('hd')
    expect(getState().availableFormats).toEqual([hd])
    getState().undo()
    expect(getState().availableFormats).toEqual([square, hd])
    expect([keysOf('1'), keysOf('3')]).toEqual([['en.hd.main', 'en.square.main'], ['en.square.main']])
  })

it('keeps snapshots apart whose names leave the same letters, and returns to the main one', () => {
  expect(getState().createSnapshotInVariant('Big Screen!')).toBe('big_screen')
  expect([getState().createSnapshotInVariant('夜'), getState().createSnapshotInVariant('朝')]).toEqual(['', '_2'])
  getState().updateLayer('a', { name: 'morning' })
  getState().renameSnapshotInVariant('_2', 'Dawn')
  expect(
    getState()
      .getAvailableSnapshots()
      .map((one) => one.name),
  ).toEqual(['Main', 'Big Screen!', 'Dawn', '夜'])
  getState().deleteSnapshotFromVariant('_2')
  getState().deleteSnapshotFromVariant('main')
  expect(getState()).toMatchObject({ activeSnapshotId_v2: 'main', layers: [{ name: 'a' }] })
  expect(keysOf('1')).toEqual(['en.hd.', 'en.hd.big_screen', 'en.hd.main'])
})

it('sets one language of a text wherever it is kept, and takes the language away again', () => {
  openSlides([slideOf('1', { 'en.hd': [words('t')], 'de.hd': [words('t', 'Gnade')] })])
  setState({ availableLanguages: languages('en', 'de') })
  getState().setLayerTextLanguage('t', 'de', 'Gnade')
  getState().saveCurrentLayersToVariant()
  expect(slide('1').layers[0]!.text!.content).toEqual({ literal: { values: { en: 'Grace', de: 'Gnade' } } })
  getState().setActiveLanguageCode('de')
  getState().removeLanguage('en')
  expect(keysOf('1')).toHaveLength(2)
  getState().removeLanguage('de')
  expect(getState()).toMatchObject({ activeLanguageCode: 'en', availableLanguages: languages('en') })
  expect(keysOf('1')).toEqual(['en.hd.main'])
  expect(getState().layers[0]!.text!.content).toEqual({ literal: { values: { en: 'Grace' } } })
})

it('never leaves a slide without content when its language goes', () => {
  openSlides([slideOf('1', { 'es.hd': [box('a')] })])
  getState().removeLanguageFromSlide('1', 'es')
  expect(getState()).toMatchObject({ activeLanguageCode: 'en', layers: [{ id: 'a' }] })
  getState().removeLanguageFromSlide('1', 'en')
  expect(keysOf('1')).toEqual(['en.hd.main'])
  getState().addLanguageToSlide('1', 'de')
  expect(slide('1').variants['de.hd.main']!.layers).toEqual(slide('1').variants['en.hd.main']!.layers)
})

it('adds a language to the whole file, as one step', () => {
  getState().updateLayer('a', { name: 'newest' })
  getState().addLanguage(german)
  expect(slide('1').variants['de.hd.main']!.layers[0]!.name).toBe('newest')
  expect([keysOf('2').length, getState().availableLanguages.length]).toEqual([2, 2])
  getState().undo()
  expect([keysOf('2').length, getState().availableLanguages.length]).toEqual([1, 1])
  setState({ availableLanguages: languages('en', 'de') })
  getState().addLanguage(german)
  expect([keysOf('2').length, getState().availableLanguages.length]).toEqual([2, 2])
  openSlides([slideOf('1', { 'es.hd': [box('a')] })])
  getState().addLanguage(german)
  expect(slide('1').variants['de.hd.main']!.layers).toHaveLength(1)
})

const german = { code: 'de', name: 'German', nativeName: 'Deutsch' }
it('translates a slide that was only looked at in the other language, and shows it there', async () => {
  openSlides([slideOf('1', { 'en.hd': [words('a')] })])
  setState({ availableLanguages: languages('en', 'de') })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(translationRegistry, 'translate').mockResolvedValue({ translated: 'Gnade', providerId: 'test' })
  getState().setActiveLanguageCode('de')
  expect(getState().layers).toEqual([])
  const result = getState().translateAllVariants(german)
  await vi.runAllTimersAsync()
  expect(await result).toEqual({ ok: true })
  getState().saveCurrentLayersToVariant()
  expect(slide('1').variants['de.hd.main']!.layers[0]!.text!.content).toBe('Gnade')
})

it.each([
  [true, ['en']],
  [false, ['en']],
  [true, ['en', 'de']],
])('takes back a translation as one step (live: %s, languages before: %s)', async (isLive, before) => {
  openSlides([slideOf('1', { 'en.hd': [words('a')] }), slideOf('2', { 'en.hd': [words('b', 'Mercy')] })])
  setState({ availableLanguages: languages(...before) })
  openDocument({ isLive })
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(translationRegistry, 'translate').mockResolvedValue({ translated: 'Gnade', providerId: 'test' })
  getState().updateLayer('a', { x: 5 })
  getState().pushHistory(true)
  const result = getState().translateAllVariants(german)
  await vi.runAllTimersAsync()
  expect(await result).toEqual({ ok: true })
  const states = () => [
    getState().availableLanguages.length,
    getState().activeLanguageCode,
    keysOf('1').length + keysOf('2').length,
    getState().layers.map(({ x, text }) => [x, text?.content]),
  ]
  expect(states()).toEqual([2, 'de', 4, [[5, 'Gnade']]])
  getState().undo()
  expect(states()).toEqual([before.length, 'en', 2, [[5, 'Grace']]])
  getState().undo()
  expect(getState().layers[0]!.x).toBe(0)
  getState().redo()
  getState().redo()
  expect([getState().availableLanguages.length, keysOf('1').length + keysOf('2').length]).toEqual([2, 4])
  getState().setActiveLanguageCode('de')
  expect(getState().layers[0]!.text!.content).toBe('Gnade')
  forgetAllCollabDocuments()
})

it('translates what only the primary language has, and keeps what is done when one fails', async () => {
  openSlides([slideOf('1', { 'en.hd': [words('a')] }), slideOf('2', { 'en.hd': [words('b', 'Mercy')] })])
  const other = { ...slideOf('other', { 'en.hd': [words('c')] }), fileId: 'g' }
  setState({ slides: [...getState().slides, other], availableLanguages: languages('en') })
  const translate = vi.spyOn(translationRegistry, 'translate')
  translate.mockResolvedValue({ translated: 'Gnade', providerId: 'test' })
  translate.mockResolvedValueOnce({ translated: 'Gnade', providerId: 'test' })
  translate.mockRejectedValueOnce(new Error('limit reached'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const run = async () => {
    const result = getState().translateAllVariants(german)
    await vi.runAllTimersAsync()
    return result
  }
  expect(await run()).toEqual({ ok: false, reason: 'error', message: 'limit reached' })
  expect([keysOf('1').length, keysOf('2').length, getState().activeLanguageCode]).toEqual([2, 1, 'en'])
  expect(await run()).toEqual({ ok: true })
  expect(slide('2').variants['de.hd.main']!.layers[0]!.text!.content).toBe('Gnade')
  expect(keysOf('other')).toEqual(['en.hd.main'])
  expect(getState()).toMatchObject({ activeLanguageCode: 'de', availableLanguages: [{ code: 'en' }, german] })
  translate.mockClear()
  expect(await run()).toEqual({ ok: true })
  expect(translate).not.toHaveBeenCalled()
  openSlides([])
  setState({ availableLanguages: languages('en') })
  expect(await run()).toEqual({ ok: false, reason: 'nothing-to-translate' })
})
