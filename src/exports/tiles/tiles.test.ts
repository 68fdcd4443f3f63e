import { expect, it } from 'vitest'
import { createFill } from '../../fills/createFill.ts'
import { createFrameLayer, createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { exportLayeredTile } from './exportLayeredTile.ts'
import { groupLayersIntoTiles } from './groupTiles.ts'
import type { TileRasterizer } from './tileRasterizer.ts'

const box = { x: 10, y: 10, width: 40, height: 20 }
const text = (id: string, more: Partial<Layer> = {}): Layer => ({
  ...createTextLayer(0, 0, id),
  ...box,
  id,
  zIndex: 1,
  ...more,
})
const frame = (more: Partial<Layer> = {}): Layer => ({
  ...createFrameLayer({ name: 'f', ...box, existingLayers: [] }),
  id: 'f',
  zIndex: 0,
  fills: [],
  ...more,
})
const adjustment = (zIndex: number) => text('adjust', { type: 'adjustment', zIndex })
const child = text('a', { parentId: 'f' })

it.each<[string, Layer[], string[]]>([
  ['an adjustment with nothing below', [adjustment(0), text('a')], ['a']],
  [
    'what a page cannot blend',
    [text('a'), text('b', { zIndex: 2, blendMode: 'linear-burn' }), adjustment(3)],
    ['a+b+adjust'],
  ],
  ['an unpainted frame', [frame(), child], ['a']],
  ['a painted frame', [frame({ fills: [createFill('color', { color: '#000000' })] }), child], ['f', 'a']],
  ['a frame that fades as a whole', [frame({ opacity: 0.5 }), child], ['f+a']],
  ['a hidden frame', [frame({ visible: false }), child], []],
])('cuts tiles from %s', (_case, layers, tiles) =>
  expect(groupLayersIntoTiles(layers).map(({ layerIds }) => layerIds.join('+'))).toEqual(tiles),
)

it('draws equal crops once, lends a box to what is absent, and keeps a text that a page fills', async () => {
  const rasterizer: TileRasterizer = {
    render: async (layers) =>
      layers.some(({ id }) => id === 'empty')
        ? null
        : { bbox: { x: 20, y: 20, w: 10, h: 5 }, bytes: new Uint8Array(1), contentHash: 'same' },
  }
  const shared = [frame(), child, text('empty', { parentId: 'f', zIndex: 2 })]
  const variants = { one: { layers: shared }, two: { layers: [...shared, text('late', { zIndex: 3 })] } }
  const formats = ['one', 'two'].map((id) => ({ id, variantKey: id, width: 100, height: 100 }))
  const { layers, assets, stats } = await exportLayeredTile({ id: 'd', variants }, formats, {
    rasterizer,
    isReplaced: () => true,
  })
  expect([stats, assets.length]).toEqual([{ cells: 6, rendered: 4, reusedCrops: 1 }, 1])
  expect(layers.tiles.map(({ perFormat }) => perFormat['one'])).toMatchObject([
    { present: true, x: 0.2, w: 0.1, textBox: { x: 0.2, y: 0.2, w: 0.4, h: 0.2 } },
    { present: true, x: 0.2, w: 0.4 },
    { present: false, opacity: 0, x: 0.2, w: 0.1 },
  ])
})
