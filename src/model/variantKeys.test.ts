import { expect, it } from 'vitest'
import { filterVariantKeys, getVariantKey, parseVariantKey } from './variantKeys.ts'
import { createMainVariant, pickSlidePassthroughFields } from './slides.ts'
import { CANVAS_FORMAT_PRESETS, formatOfIntent, getCanvasFormat, sameFormat } from './canvasFormats.ts'

it.each([
  ['en.hd.main', { languageCode: 'en', formatId: 'hd', snapshotId: 'main' }],
  ['..', { languageCode: '', formatId: '', snapshotId: '' }],
  ['en.hd', null],
  [getVariantKey('en', 'my.format', 'main'), null],
])('reads %s', (key, parts) => {
  expect(parseVariantKey(key)).toEqual(parts)
})

it('filters keys in map order and leaves out malformed ones', () => {
  const variants = { 'en.hd.main': 1, 'es.hd.main': 1, 'en.vertical.main': 1, bad: 1 }
  expect(filterVariantKeys(variants, { formatId: 'hd' })).toEqual(['en.hd.main', 'es.hd.main'])
  expect(filterVariantKeys(variants)).toHaveLength(3)
})

it('passes on every slide field that has a value, empty lists excepted', () => {
  const fields = { notes: '', tier: null, autoAdvance: 0, actions: [], game: {} }
  expect(pickSlidePassthroughFields({ ...fields, unknown: 1 } as object)).toEqual({
    notes: '',
    tier: null,
    autoAdvance: 0,
    game: {},
  })
})

it('copies layers into a new variant', () => {
  const layers = [{ id: 'a', name: 'one' }] as never[]
  const variant = createMainVariant('en', 'hd', layers, { width: 1, height: 2 })
  variant.layers[0]!.name = 'two'
  expect(layers).toEqual([{ id: 'a', name: 'one' }])
})

it('knows formats by their own and by their canonical ids', () => {
  expect(CANVAS_FORMAT_PRESETS).toHaveLength(16)
  expect(getCanvasFormat('widescreen')?.id).toBe('hd')
  expect(sameFormat('widescreen', 'hd')).toBe(true)
  expect(['stage', 'signage', 'social', 'print'].map((intent) => formatOfIntent(intent as 'stage').id)).toEqual([
    'stage',
    'signage-landscape',
    'vertical',
    'letter',
  ])
  const own = { ...CANVAS_FORMAT_PRESETS[10]!, width: 1080, height: 1920, isBuiltIn: false }
  expect(getCanvasFormat('portrait', [own])?.height).toBe(1920)
})
