import { expect, it } from 'vitest'
import { createFill } from '../fills/createFill.ts'
import {
  captureComponent,
  componentRefusal,
  instantiateComponentSwatch,
  linkToComponent,
  refreshComponentInstances,
  scaleLayers,
  type ComponentDefinition,
} from './components.ts'
import { applyStyleToRange, buildStructuredText } from '../text/structuredText.ts'
import { createImageLayer, createShapeLayer, createTextLayer } from './factories.ts'
import type { FrameRecord, Layer } from './layer.ts'
import type { LayerMask } from './mask.ts'
import {
  bakeRepeater,
  computeRepeaterCellSize,
  hasStaleRepeaterBakes,
  type CardPouring,
  type RepeaterEntry,
} from './repeater.ts'
import { computeTemplateHash } from './signatures.ts'

const record = { clipChildren: true, layout: 'free', gap: 0, padding: { top: 0, right: 0, bottom: 0, left: 0 } }
const layer = (id: string, fields: Partial<Layer> = {}): Layer => ({
  ...createShapeLayer(0, 0, 'rect', []),
  id,
  name: id,
  width: 40,
  height: 30,
  zIndex: 1,
  ...fields,
})
const frame = (id: string, fields: Partial<Layer> = {}): Layer =>
  layer(id, { type: 'frame', width: 400, height: 300, frame: record as FrameRecord, ...fields })
const group = (id: string, fields: Partial<Layer> = {}): Layer => layer(id, { type: 'group', x: 100, y: 50, ...fields })
const define = (source: Layer, children: Layer[]): ComponentDefinition => ({
  id: 'comp',
  name: 'Card',
  version: 1,
  ...captureComponent(source, children),
})

it('rebuilds instances in their place, with masks that point at their own layers', () => {
  const masks = [{ id: 'm', type: 'shape', shapeSource: { layerId: 'star', useStroke: false } } as unknown as LayerMask]
  const component = define(group('source'), [
    layer('photo', { x: 110, y: 60, masks }),
    layer('star', { x: 100, y: 50 }),
  ])
  const instance = group('copy', { x: 500, y: 400, zIndex: 7, ...linkToComponent(group('g'), 'comp') })
  const others = [layer('below'), instance, layer('old', { parentId: 'copy' }), layer('above', { zIndex: 8 })]
  const { layers, changed } = refreshComponentInstances(others, component)
  expect(changed).toBe(1)
  expect(layers.map(({ name, x, y, zIndex }) => [name, x, y, zIndex])).toEqual([
    ['below', 0, 0, 1],
    ['copy', 500, 400, 7],
    ['photo', 510, 410, 8],
    ['star', 500, 400, 9],
    ['above', 0, 0, 8],
  ])
  expect(layers[2]!.masks![0]!.shapeSource!.layerId).toBe(layers[3]!.id)
  expect(layers[3]!.id).not.toBe('star')
  expect(refreshComponentInstances([layer('below')], component).changed).toBe(0)
})

it('takes what was grouped inside an instance away with it, and knows its layers by the same ids in every variant', () => {
  const component = define(group('source'), [layer('photo'), layer('star')])
  const link = linkToComponent(group('g'), 'comp')
  const instance = [
    group('copy', link),
    group('inner', { parentId: 'copy' }),
    layer('deep', { parentId: 'inner' }),
    group('source', link),
    layer('photo', { parentId: 'source' }),
  ]
  const ids = new Map<string, string>()
  const english = refreshComponentInstances(instance, component, { rebuiltIds: ids }).layers
  const german = refreshComponentInstances(instance, component, { rebuiltIds: ids }).layers
  expect(english.map((one) => one.name)).toEqual(['copy', 'photo', 'star', 'source', 'photo', 'star'])
  expect(german.map((one) => one.id)).toEqual(english.map((one) => one.id))
  expect(new Set(english.map((one) => one.id)).size).toBe(6)
  // What points at a layer of the edited instance still finds it.
  expect(english[4]!.id).toBe('photo')
})

it('makes everything in a smaller copy smaller', () => {
  const photo = createImageLayer('a.jpg', { width: 200, height: 100 }, { width: 1000, height: 1000 })
  const structuredText = applyStyleToRange(buildStructuredText('Hi'), { start: 0, end: 2 }, { fontSize: 80 })
  const words = createTextLayer(0, 0, 'Hi')
  const text = { ...words.text!, fittedFontSize: 60, structuredText }
  const [small, title] = scaleLayers([photo, { ...words, text }], { scaleX: 0.5, scaleY: 0.5 })
  expect(small).toMatchObject({ width: 100, originalBounds: { width: 100, height: 50 } })
  expect(small!.shape!.fills![0]!.image!.transform).toMatchObject({ cx: 50, cy: 25, scaleX: 0.5 })
  expect(title!.text).toMatchObject({ fontSize: 16, fittedFontSize: 30 })
  expect(title!.text!.structuredText!.lines[0]!.words[0]!.style!.fontSize).toBe(40)
})

it('gives a frame the look of its component, without what that has lost', () => {
  const component = define(frame('source', { x: 9 }), [layer('inside', { parentId: 'source', x: 5 })])
  const old = frame('copy', { x: 70, fills: [createFill('color')], ...linkToComponent(frame('f'), 'comp') })
  const [refreshed, inside] = refreshComponentInstances([old], component).layers
  expect(refreshed).not.toHaveProperty('fills')
  expect(refreshed).toMatchObject({ x: 70, frame: { componentSwatchId: 'comp' } })
  expect(inside).toMatchObject({ x: 5, parentId: 'copy' })
})

it('puts a new instance into the middle, smaller where it would not fit', () => {
  const component = define(group('g', { width: 400, height: 300 }), [layer('a', { x: 100, y: 50 })])
  const [root, child] = instantiateComponentSwatch(component, { width: 200, height: 300 })
  expect(root).toMatchObject({ x: 0, y: 75, width: 200, height: 150, group: { componentSwatchId: 'comp' } })
  expect(child).toMatchObject({ x: 0, y: 75, width: 20, parentId: root!.id })
})

it('keeps an instance that was shrunk to fit as small as it is', () => {
  const component = define(group('g', { width: 400, height: 300 }), [
    layer('a', { x: 140, y: 90 }),
    { ...createTextLayer(100, 50, 'Hi'), name: 'words' },
  ])
  const shrunk = instantiateComponentSwatch(component, { width: 200, height: 1000 })
  const [, small, words] = refreshComponentInstances(shrunk, component).layers
  expect(small).toMatchObject({ x: 20, y: 445, width: 20, height: 15 })
  expect(words!.text!.fontSize).toBe(shrunk[2]!.text!.fontSize)
  // A component that got another line has not made its instances smaller.
  const taller = { ...component, height: 500 }
  expect(refreshComponentInstances(shrunk, taller, { former: component }).layers[1]).toMatchObject({ width: 20 })
})

it.each([
  ['a shape', layer('s'), [layer('a')], /Select a group/],
  ['an empty group', group('g'), [], /empty/],
  ['a nested group', group('g'), [group('inner')], /"inner" lies inside "g"/],
  ['a plain group', group('g'), [layer('a')], null],
] as const)('judges whether %s can become a component', (_name, source, children, wanted) => {
  const refusal = componentRefusal(source, children)
  if (wanted) expect(refusal).toMatch(wanted)
  else expect(refusal).toBeNull()
})

const pouring: CardPouring = {
  pour: ({ templateLayers }) =>
    Promise.resolve({ slides: [{ variants: { 'en.repeater-cell.main': { layers: templateLayers } } }] }),
  applyCoverOverride: () => null,
}
const card = define(frame('card'), [layer('title', { parentId: 'card', x: 10 })])
const template = { component: card, siteComponentId: 'site', templateHash: 'hash' }
const entries = (count: number): RepeaterEntry[] =>
  Array.from({ length: count }, (_, index) => ({ slug: `Pack ${index}!` }))

it('bakes a grid of cards, keeps locked ones and never more than fit the editor', async () => {
  expect(computeRepeaterCellSize(1000, 20, 3, { width: 400, height: 300 })).toEqual({ cellW: 320, cellH: 240 })
  const host = frame('f1', { width: 1000, frame: { ...record, gap: 20 } as FrameRecord })
  const locked = frame('repeat-f1-gone-0', { parentId: 'f1', locked: true })
  const inLocked = layer('note', { parentId: locked.id })
  const options = { columns: 3, existingChildren: [locked, inLocked, frame('repeat-f1-old-0', { parentId: 'f1' })] }
  const baked = await bakeRepeater(pouring, host, template, entries(30), options)
  expect([baked.rowCount, baked.skippedLockedCount, baked.children.length]).toEqual([24, 1, 24 * 2 + 2])
  expect(baked.children[0]).toMatchObject({ id: 'repeat-f1-pack-0--0', parentId: 'f1', x: 0, y: 0, width: 320 })
  expect(baked.children[0]!.frame).not.toHaveProperty('componentSwatchId')
  expect(baked.children[1]).toMatchObject({ id: 'repeat-f1-pack-0--1', parentId: 'repeat-f1-pack-0--0', x: 8 })
  expect(baked.children[2]).toMatchObject({ x: 340, zIndex: 1 })
  expect(baked.children.at(-1)!.id).toBe('note')
  const none = await bakeRepeater(pouring, host, template, [], options)
  expect(none).toMatchObject({ rowCount: 0, children: options.existingChildren })
  const loose = { ...template, component: define(group('g'), [layer('a')]) }
  await expect(bakeRepeater(pouring, host, loose, entries(1), options)).rejects.toThrow(/not a frame-rooted/)
})

it('tells when the component behind a bake has changed', async () => {
  const host = frame('f1', { width: 400 })
  const swatch = (children: Layer[]) =>
    ({ kind: 'component', id: 'comp', name: 'Card', value: { ...card, children } }) as never
  const templateHash = computeTemplateHash({ layers: card.children, canvasSize: card })
  const { frame: baked } = await bakeRepeater(pouring, host, { ...template, templateHash }, entries(1), {
    columns: 1,
    existingChildren: [],
  })
  const locked = card.children.map((child) => ({ ...child, locked: true }))
  expect(hasStaleRepeaterBakes([baked], () => swatch(locked))).toBe(false)
  expect(hasStaleRepeaterBakes([baked], () => swatch(card.children.slice(0, 1)))).toBe(true)
  expect(hasStaleRepeaterBakes([baked], () => null)).toBe(false)
})
