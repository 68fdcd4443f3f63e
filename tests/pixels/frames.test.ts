import { expect, test, vi } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import { createShapeLayer } from '../../src/layers/factories.ts'
import type { FrameRecord, Layer } from '../../src/layers/layer.ts'
import type { LayerMask } from '../../src/layers/mask.ts'
import { renderPng } from './picture.ts'

const size = { width: 320, height: 180 }
const box = (id: string, color: string, place: Partial<Layer> = {}): Layer => ({
  ...createShapeLayer(0, 0, 'rect', [], color),
  id,
  width: 40,
  height: 40,
  ...place,
})
const frameLayer = (record: Partial<FrameRecord>, fields: Partial<Layer> = {}): Layer => ({
  ...box('frame', '#000000', { x: 100, y: 40, width: 100, height: 100 }),
  type: 'frame',
  shape: undefined,
  frame: {
    clipChildren: true,
    layout: 'free',
    gap: 0,
    padding: { top: 0, right: 0, bottom: 0, left: 0 },
    ...record,
  },
  ...fields,
})
const inside = (color: string, place: Partial<Layer> = {}) => box(`in${color}`, color, { parentId: 'frame', ...place })
const full = { width: 100, height: 100 }

/** One letter for each spot: the colour seen there, or a dot. */
async function look(layers: Layer[], ...spots: [x: number, y: number][]): Promise<string> {
  const picture = await renderPng(layers, size)
  const name = ([red, green, blue, alpha]: readonly number[]) =>
    alpha! < 40 ? '.' : alpha! < 215 ? '~' : red! > 200 ? 'r' : green! > 200 ? 'g' : blue! > 200 ? 'b' : '?'
  return spots.map(([x, y]) => name(picture.at(x, y))).join('')
}

test('a frame clips its children to its rounded box, unless it lets them out', async () => {
  const child = inside('#ff0000', { x: 50, y: 50, width: 100, height: 100 })
  const spots: [number, number][] = [
    [170, 110],
    [198, 138],
    [220, 110],
  ]
  expect(await look([frameLayer({}), child], ...spots)).toBe('rr.')
  expect(await look([frameLayer({ cornerRadius: 500 }), child], ...spots)).toBe('r..')
  expect(await look([frameLayer({ clipChildren: false }), child], ...spots)).toBe('rrr')
  const inverted = frameLayer({ cornerRadius: 50, clipInvert: true })
  expect(await look([inverted, inside('#ff0000', full)], [150, 90], [102, 42])).toBe('.r')
  const soft = frameLayer({ clipFeather: 8 })
  expect(await look([soft, inside('#ff0000', full)], [150, 90], [101, 90])).toBe('r~')
})

test('a child can be the clip, shown or not', async () => {
  const clip = { ...createShapeLayer(0, 0, 'circle', []), ...full, id: 'clip', parentId: 'frame', visible: false }
  const frame = frameLayer({ clipShapeLayerId: 'clip' })
  expect(await look([frame, clip, inside('#00ff00', full)], [150, 90], [104, 44])).toBe('g.')
})

test('fills lie beneath the children, strokes on top, and fills can be cut to the children', async () => {
  const fills = [createFill('color', { color: '#0000ff' })]
  const strokes = [
    {
      id: 's',
      enabled: true,
      paint: createFill('color', { color: '#00ff00' }),
      opacity: 1,
      width: 10,
      offset: 0,
      dash: null,
    },
  ]
  const child = inside('#ff0000', { opacity: 1 })
  const frame = frameLayer({ strokes }, { fills })
  expect(await look([frame, child], [110, 50], [180, 120], [95, 90], [80, 90])).toBe('rbg.')
  const masks = [{ id: 'm', type: 'children-alpha', visible: true } as unknown as LayerMask]
  expect(await look([{ ...frame, masks }, child], [110, 50], [180, 120])).toBe('r.')
})

test('a half-transparent frame shows as one picture', async () => {
  const stacked = [inside('#ff0000', { zIndex: 1 }), inside('#00ff00', { zIndex: 2 })]
  const picture = await renderPng([frameLayer({}, { opacity: 0.5 }), ...stacked], size)
  expect(picture.at(110, 50).map((value) => Math.round(value / 10))).toEqual([0, 26, 0, 13])
})

test('groups in a frame keep their layers in it; frames that hold themselves end', async () => {
  const group: Layer = { ...box('group', '#000000', { parentId: 'frame' }), type: 'group', shape: undefined }
  const grouped = box('grouped', '#ff0000', { parentId: 'group', x: 80, y: 0 })
  expect(await look([frameLayer({}), group, grouped], [190, 50], [210, 50], [90, 10])).toBe('r..')
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const loop = frameLayer({ clipShapeLayerId: 'frame' }, { parentId: 'frame' })
  await renderPng([loop, inside('#ff0000')], size)
  warn.mockRestore()
})
