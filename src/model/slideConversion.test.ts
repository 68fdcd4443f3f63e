import { expect, it } from 'vitest'
import type { Layer } from '../layers/layer.ts'
import type { HeskFile, HeskSlide } from './records.ts'
import { heskSlideToStoreSlide, loadFileSlides, storeSlideToHeskSlide, toStoredSlides } from './slideConversion.ts'
import { SLIDE_PASSTHROUGH_FIELDS } from './slides.ts'

const layer = (id: string, more: object = {}): Layer =>
  ({ id, type: 'shape', name: id, x: 1, y: 2, width: 3, height: 4, zIndex: 0, ...more }) as unknown as Layer
const slide = (more: object = {}): HeskSlide => ({
  id: 's1',
  name: 'One',
  order: 0,
  primaryLanguage: 'en',
  primaryFormatId: 'hd',
  variants: { 'en.hd.main': { canvasSize: { width: 1920, height: 1080 }, layers: [layer('a')] } },
  ...more,
})
const file = (slides: HeskSlide[]) => ({ id: 'f', slides }) as unknown as HeskFile
const throughStore = (stored: HeskSlide) =>
  toStoredSlides(loadFileSlides(file([structuredClone(stored)]), 'f').slides)[0]!

it('keeps everything that any version wrote, in the order of files', () => {
  const passthrough = {
    ...Object.fromEntries(SLIDE_PASSTHROUGH_FIELDS.map((name) => [name, `value of ${name}`])),
    displayDurationMs: 0,
    stageOnly: true,
    textFlows: [{ role: 'body', members: ['body#0'], laterField: 1 }],
    contentSource: { streamId: 's', slice: { from: 'a', to: 'a' }, laterField: 1 },
    styleOverrides: { v: 1, byTheme: { t: { touchedAt: 1, byVariant: {} } } },
    actions: [{}],
    credits: [{}],
    triggers: [{}],
  }
  const variant = {
    canvasSize: { width: 1920, height: 1080 },
    backgroundColor: '#101010',
    layers: [layer('a', { laterField: { deep: [1, null] }, text: { content: 'x', fills: [], laterField: true } })],
    backgroundEnabledOverride: false,
    projection: { origin: 'detached' },
    reformatRulesVersion: 2,
    transition: { type: 'push', duration: 300, direction: 'left', params: { a: 1 } },
    textBuild: { type: 'rise' },
    autoAdvance: 8000,
    snapshotName: 'Advent',
    laterField: 'kept',
  }
  const stored = slide({
    ...passthrough,
    source: 'document',
    laterField: { kept: true },
    variants: { 'en.hd.main': variant },
  })
  const written = throughStore(stored)
  expect(written).toEqual(stored)
  expect(Object.keys(written).slice(0, 5)).toEqual(['id', 'name', 'order', 'designRole', 'groupId'])
  expect(Object.keys(written).at(-1)).toBe('variants')
  expect(JSON.stringify(throughStore(written))).toBe(JSON.stringify(written))
})

it('fills in and leaves out what the records say', () => {
  const variants = {
    'fr.square': { canvasSize: { width: 1, height: 1 }, layers: [], transition: { type: 'cut' }, textBuild: {} },
  } as unknown as HeskSlide['variants']
  const empty = { stageOnly: false, textFlows: [], credits: [], actions: [], notes: '' }
  const loaded = heskSlideToStoreSlide(
    slide({ ...empty, primaryLanguage: 'fr', primaryFormatId: 'square', variants }),
    'f',
    'design',
  )
  expect(loaded).toMatchObject({ primaryLanguage: 'fr', primaryFormatId: 'square', layers: [] })
  expect(loaded.variants['fr.square']).toMatchObject({
    languageCode: 'en',
    formatId: 'widescreen',
    snapshotName: 'Main',
  })
  expect(loaded.variants['fr.square']!.textBuild).toBeUndefined()
  loaded.variants['fr.square']!.autoAdvance = { enabled: false, afterMs: 5 }
  const written = storeSlideToHeskSlide(loaded)
  expect(written.variants['fr.square']).toEqual({
    canvasSize: { width: 1, height: 1 },
    layers: [],
    transition: { type: 'cut', duration: 500 },
  })
  expect(Object.keys(written)).toEqual(['id', 'name', 'order', 'primaryLanguage', 'primaryFormatId', 'variants'])
})

it('finds layers that a first version kept on the slide itself', () => {
  const { variants: _none, ...old } = slide({ layers: [layer('old')] })
  const { slides } = loadFileSlides(file([old as HeskSlide]), 'f')
  expect(slides[0]!.layers.map((one) => one.id)).toEqual(['old'])
  expect(toStoredSlides(slides)[0]!.variants['en.hd.main']!.layers).toHaveLength(1)
})

it('writes no media source that ends with the window, and keeps the only copy of a picture', () => {
  const image = (src: string, more = {}) => ({ type: 'image', image: { src, ...more } })
  const fills = [image('blob:1'), image('data:only'), image('data:known', { assetHash: 'h' }), image('../assets/a.png')]
  const masks = [{ textureSource: { src: 'hesk-asset://x', assetHash: 'h' } }]
  const loaded = heskSlideToStoreSlide(slide(), 'f', 'design')
  const shown = layer('a', { originalManifestData: {}, shape: { type: 'rect', fills }, masks })
  loaded.layers = [shown]
  const [written] = storeSlideToHeskSlide(loaded).variants['en.hd.main']!.layers
  const sources = written!.shape!.fills!.map((fill) => fill.image!.src)
  expect(sources).toEqual([undefined, 'data:only', undefined, '../assets/a.png'])
  expect(written).not.toHaveProperty('originalManifestData')
  expect(written!.masks![0]!.textureSource).toEqual({ assetHash: 'h' })
  expect(shown.shape!.fills![0]!.image!.src).toBe('blob:1')
  expect(storeSlideToHeskSlide(loaded, { stripRuntime: false }).variants['en.hd.main']!.layers[0]).toBe(shown)
})
