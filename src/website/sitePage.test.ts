import { expect, it } from 'vitest'
import { createFrameLayer, createTextLayer } from '../layers/factories.ts'
import { assembleSitePageLayers } from './sitePage.ts'

const defaultSize = { width: 1920, height: 1080 }
const frame = { ...createFrameLayer({ x: 200, y: 900, width: 800, height: 100, existingLayers: [] }), id: 'row' }
const layers = [
  frame,
  { ...createTextLayer(10, 20), id: 'card', parentId: 'row' },
  { ...createTextLayer(5, 5), id: 'a' },
]
const ref = { fileId: 'file', slideId: 'slide' }
const assemble = (page: unknown) =>
  assembleSitePageLayers({ page, defaultSize }, ({ fileId }) =>
    fileId === 'file' ? { layers, canvasSize: defaultSize } : undefined,
  )

it('stacks the sections, and leaves no gap for one that fails', () => {
  const page = assemble({
    route: '/',
    sections: [
      { kind: 'design', ref },
      { kind: 'design', ref: { ...ref, fileId: 'gone' } },
      { kind: 'repeater', ref },
      { kind: 'repeater', ref: { ...ref, layerId: 'gone' } },
      { kind: 'repeater', ref: { ...ref, layerId: 'row' } },
      { kind: 'text', content: { type: 'doc', content: [{ type: 'text', text: 'Hello' }] } },
    ],
  })
  expect(page.sections.map(({ ok }) => ok)).toEqual([true, false, false, false, true, true])
  expect(page.layers.map(({ id, x, y, parentId }) => [id, x, y, parentId])).toEqual([
    ['s0_row', 200, 900, undefined],
    ['s0_card', 10, 20, 's0_row'],
    ['s0_a', 5, 5, undefined],
    ['s4_row', 0, 1080, undefined],
    ['s4_card', 10, 20, 's4_row'],
    ['s5_text', 0, 1180, undefined],
  ])
  expect(page.height).toBe(1180 + page.layers.at(-1)!.height)
})

it.each([undefined, { route: 1, sections: [{ kind: 'design', ref }] }, { route: '/', sections: {} }])(
  'assembles nothing of %j',
  (page) => expect(assemble(page)).toMatchObject({ layers: [], height: 0, sections: [] }),
)
