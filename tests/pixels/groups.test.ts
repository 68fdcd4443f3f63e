import { expect, test } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import type { Fill } from '../../src/fills/fill.ts'
import { createShapeLayer } from '../../src/layers/factories.ts'
import type { GroupRecord, Layer } from '../../src/layers/layer.ts'
import { readPicture, renderPng, testEngine, type Picture } from './picture.ts'

const size = { width: 320, height: 180 }
const box = (id: string, color: string, place: Partial<Layer> = {}): Layer => ({
  ...createShapeLayer(0, 0, 'rect', [], color),
  id,
  width: 60,
  height: 60,
  ...place,
})
const stroke = (color: string, fields: object = {}) => ({
  id: color,
  enabled: true,
  opacity: 1,
  width: 10,
  offset: 0,
  dash: null,
  placement: 'behind',
  paint: createFill('color', { color }),
  ...fields,
})
const groupOf = (group: GroupRecord, fields: Partial<Layer> = {}): Layer => ({
  ...box('group', '#000000', { zIndex: 0 }),
  type: 'group',
  shape: undefined,
  group,
  ...fields,
})
/** Two boxes that overlap: together from 100, 40 to 190, 130. */
const pair = [
  box('a', '#ff0000', { parentId: 'group', x: 100, y: 40, zIndex: 1 }),
  box('b', '#ff0000', { parentId: 'group', x: 130, y: 70, zIndex: 2 }),
]
const name = ([red, green, blue, alpha]: readonly number[]) =>
  alpha! < 40 ? '.' : alpha! < 215 ? '~' : red! > 200 ? 'r' : green! > 200 ? 'g' : blue! > 200 ? 'b' : 'k'
const read = (picture: Picture, ...spots: [x: number, y: number][]) =>
  spots.map(([x, y]) => name(picture.at(x, y))).join('')

test('a stroke runs round the group as a whole, a shadow lies beneath both', async () => {
  const shadows = [{ id: 's', enabled: true, color: '#0000ff', opacity: 1, blur: 0, offsetX: 40, offsetY: 0 }]
  const group = groupOf({ strokes: [stroke('#00ff00')] }, { effects: { shadows } })
  const picture = await renderPng([group, ...pair], size)
  expect(read(picture, [110, 50], [145, 85], [95, 60], [165, 60], [215, 100], [260, 100])).toBe('rrggb.')
})

test('a bevel, a glow or an inner shadow of a group leaves its shadow and its stroke as they are', async () => {
  const shadows = [
    { id: 's', enabled: true, color: '#0000ff', opacity: 1, blur: 0, offsetX: 110, offsetY: 0 },
    { id: 'i', enabled: true, inner: true, color: '#000000', opacity: 1, blur: 0, spread: 100, offsetX: 200 },
  ]
  const group = groupOf({ strokes: [stroke('#00ff00')] }, { effects: { shadows } })
  const picture = await renderPng([group, ...pair], size)
  expect(read(picture, [110, 50], [180, 120], [95, 60], [220, 50], [290, 120], [180, 45])).toBe('kkgbb.')
})

test('fills cover the children, and nothing beside them', async () => {
  const fills: Fill[] = [createFill('color', { color: '#0000ff', opacity: 1 })]
  const picture = await renderPng([groupOf({}, { fills }), ...pair], size)
  expect(read(picture, [110, 50], [180, 120], [180, 50])).toBe('bb.')
})

test('a decorated group is composed anew when something in it changes, and only then', async () => {
  const engine = await testEngine()
  const layers = [groupOf({ strokes: [stroke('#00ff00')] }), ...pair]
  const shown = async (next: Layer[]) => {
    await engine.render(next)
    return read(await readPicture(await engine.exportToBlob()), [110, 50], [95, 60], [20, 20], [15, 20])
  }
  const stack = () => engine.scene().displayCache.get('group')!.node.children.at(-1)
  expect(await shown(layers)).toBe('rgkk')
  const first = stack()
  expect(await shown([...layers, box('beside', '#ffffff', { x: 250, zIndex: 9 })])).toBe('rgkk')
  expect(stack()).toBe(first)
  const moved = layers.with(1, { ...pair[0]!, x: 15, y: 15 })
  expect(await shown(moved)).toBe('kkrr')
  expect(await shown(moved.slice(1).map((layer) => ({ ...layer, parentId: undefined })))).toBe('kkrr')
  await engine.garbage.flush(engine.app!)
  expect(first!.destroyed).toBe(true)
  expect(await shown(layers)).toBe('rgkk')
})

test('a group with a mask and a stroke is stroked as it is seen', async () => {
  const masks = [
    {
      id: 'm',
      type: 'shape',
      name: '',
      visible: true,
      opacity: 1,
      blendMode: 'normal',
      feather: 0,
      invert: false,
      expand: 0,
      shapeDefinition: { type: 'rect' as const, x: 100, y: 40, width: 60, height: 60 },
    },
  ] as Layer['masks']
  const picture = await renderPng([groupOf({ strokes: [stroke('#00ff00')] }, { masks }), ...pair], size)
  expect(read(picture, [110, 50], [165, 80], [185, 120])).toBe('rg.')
})
