import { expect, it, vi } from 'vitest'
import type { Layer } from '../layers/layer.ts'
import { cloneLayersShallow, createGroupAroundLayers, normalizeHexColor, sortLayersParentFirst } from './layerLists.ts'
import {
  applyStyleOverridePath,
  evictStyleOverrideBuckets,
  readStyleOverridePath,
  refreshStyleOverridesFromLayers,
  setStyleOverride,
} from './styleOverrides.ts'

it.each([
  [' RGB( 255 , 0,10)', '#ff000a'],
  ['rgba(1,2,3,0.5)', '#010203'],
  ['rgb(256,0,0)', undefined],
  ['rgb(1.5,0,0)', undefined],
  ['rgb(1,2,50%)', undefined],
  ['ABC', '#aabbcc'],
  ['#a1B2c3', '#a1b2c3'],
  ['#abcd', undefined],
  [null, undefined],
])('reads the colour %s', (text, expected) => {
  expect(normalizeHexColor(text)).toBe(expected)
})

const layer = (id: string, more: object = {}) => ({ id, name: id, zIndex: 0, ...more }) as unknown as Layer

it('copies what undo steps change, and shares the rest', () => {
  const [source] = [layer('a', { shape: { fills: [{ opacity: 1 }] }, masks: [{ opacity: 1 }] })]
  const [copy] = cloneLayersShallow([source])
  copy!.shape!.fills![0]!.opacity = 0
  expect(source.shape!.fills![0]!.opacity).toBe(1)
  expect(copy!.masks).toBe(source.masks)
})

it('puts parents first and groups around boxes', () => {
  const inGroup = (id: string, parentId?: string) => layer(id, { type: 'group', parentId })
  const list = [inGroup('x', 'y'), inGroup('y', 'x'), layer('c', { parentId: 'p' }), inGroup('p')]
  expect(sortLayersParentFirst(list).map(({ id }) => id)).toEqual(['p', 'c', 'x', 'y'])
  const boxes = [
    layer('a', { x: 100, y: 50, width: 200, height: 100 }),
    layer('b', { x: 250, y: 0, width: 100, height: 100 }),
  ]
  const canvas = { width: 1, height: 1 }
  expect(createGroupAroundLayers('G', boxes, 'g', canvas)).toMatchObject({
    x: 100,
    y: 0,
    width: 250,
    height: 150,
    zIndex: 1,
  })
})

it('records, refreshes and evicts style overrides', () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  const refused = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const at = { themeId: 't', slot: 'title', now: 5 }
  expect(setStyleOverride(undefined, { ...at, variantKey: '*', set: { y: 1 } })).toBeUndefined()
  const first = setStyleOverride(undefined, { ...at, variantKey: '*', set: { x: 10, opacity: 0.5 } })!
  expect(refused).toHaveBeenCalledTimes(2)
  const both = setStyleOverride(first, { ...at, variantKey: '*', set: { opacity: 0.7, rotation: 3 } })!
  expect(both.byTheme.t!.byVariant['*']).toEqual([{ slot: 'title', set: { opacity: 0.7, rotation: 3 } }])
  const refresh = (opacity: number) =>
    refreshStyleOverridesFromLayers(both, {
      themeId: 't',
      variantKey: 'en.hd.main',
      layers: [layer('a', { role: 'title', opacity, rotation: 3 })],
    })
  expect(refresh(0.7)).toBe(both)
  expect(refresh(1)!.byTheme.t!.byVariant['*']![0]!.set).toEqual({ opacity: 1, rotation: 3 })
  const registry = (library: string[]) => ({
    resolved: library.length > 0,
    libraryThemeIds: new Set(library),
    referencedThemeIds: new Set<string>(),
  })
  expect(evictStyleOverrideBuckets(both, registry([]))).toBe(both)
  expect(evictStyleOverrideBuckets(both, registry(['t']))).toBe(both)
  expect(evictStyleOverrideBuckets(both, registry(['other']))).toBeUndefined()
})

it('never writes a number that is none', () => {
  const text = layer('a', { text: { fontSize: 20, fills: [{ type: 'gradient' }] } })
  for (const path of ['width', 'text.style.fontSize', 'text.style.lineHeight', 'unknown'])
    for (const value of [NaN, 'wide', undefined, '']) expect(applyStyleOverridePath(text, path, value)).toBe(text)
  expect(readStyleOverridePath(text, 'text.style.fill')).toBeUndefined()
  const red = applyStyleOverridePath(text, 'text.style.fill', '#ff0000')
  expect(readStyleOverridePath(red, 'text.style.fill')).toBe('#ff0000')
  expect(applyStyleOverridePath(red, 'text.style.fill', '#ff0000')).toEqual(red)
  expect(applyStyleOverridePath(text, 'text.style.fontSize', '30').text!.fontSize).toBe(30)
})
