import { expect, test, vi } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import type { Fill, Stroke } from '../../src/fills/fill.ts'
import { createShapeLayer } from '../../src/layers/factories.ts'
import type { Layer, ShapeRecord, VectorRecord } from '../../src/layers/layer.ts'
import { rendererPorts } from '../../src/renderer/ports.ts'
import { near, readPicture, renderPng, testEngine, type Rgba } from './picture.ts'

const size = { width: 320, height: 180 }
const [red, green, blue, clear] = [
  [255, 0, 0, 255],
  [0, 255, 0, 255],
  [0, 0, 255, 255],
  [0, 0, 0, 0],
] as const
const shapeLayer = (shape: Partial<ShapeRecord>, fields: Partial<Layer> = {}): Layer => {
  const made = createShapeLayer(0, 0, shape.type ?? 'rect', [], '#ff0000')
  return { ...made, x: 100, y: 40, width: 100, height: 100, ...fields, shape: { ...made.shape!, ...shape } }
}
const vectorLayer = (vector: VectorRecord, fields: Partial<Layer> = {}): Layer => ({
  ...shapeLayer({}, fields),
  type: 'vector',
  shape: undefined,
  vector: { fillType: 'color', fill: '#ff0000', ...vector },
})
const stroke = (fields: Partial<Stroke>, paint: Partial<Fill> = {}): Stroke => ({
  id: 'stroke',
  enabled: true,
  paint: createFill('color', { color: '#00ff00', ...paint }),
  opacity: 1,
  width: 10,
  offset: 0,
  dash: null,
  ...fields,
})
type Spot = [x: number, y: number, color: readonly number[]]
async function expectSpots(layer: Layer, spots: Spot[]) {
  const picture = await renderPng([layer], size)
  const found = spots.map(([x, y]): [number, number, Rgba] => [x, y, picture.at(x, y)])
  const isRight = spots.map(
    ([x, y, color]) => near(picture.at(x, y), color, color[3] ? 3 : 255) && picture.at(x, y)[3] === color[3],
  )
  expect({ found, isRight }).toEqual({ found, isRight: isRight.map(() => true) })
}

test('shapes are drawn by their outline, cut and stroked outside it', async () => {
  await expectSpots(shapeLayer({ type: 'circle' }), [
    [150, 90, red],
    [104, 44, clear],
  ])
  await expectSpots(shapeLayer({ type: 'chevron' }), [
    [105, 90, clear],
    [190, 90, red],
  ])
  await expectSpots(shapeLayer({ type: 'rect', trimEnd: 0.5 }), [
    [180, 70, red],
    [120, 110, clear],
  ])
  await expectSpots(shapeLayer({ strokes: [stroke({ join: 'miter' })] }), [
    [102, 90, red],
    [95, 90, green],
    [92, 32, green],
    [85, 90, clear],
  ])
  await expectSpots(shapeLayer({ type: 'star', strokes: [stroke({ offset: 5, placement: 'behind' })] }), [
    [150, 90, red],
    [150, 30, green],
    [150, 37, clear],
  ])
})

test('one edge, dashes and a countdown ring', async () => {
  const bottom = { top: false, right: false, bottom: true, left: false }
  await expectSpots(shapeLayer({ strokes: [stroke({ sides: bottom })] }), [
    [150, 145, green],
    [150, 35, clear],
    [95, 90, clear],
  ])
  const dashed = stroke({ dash: { length: 30, gap: 30 }, cap: 'butt' })
  const picture = await renderPng([shapeLayer({ fills: [], strokes: [dashed] })], size)
  const share = picture.share({ x: 90, y: 30, width: 120, height: 120 }, (pixel) => pixel[3] > 128)
  expect(share).toBeGreaterThan(0.12)
  expect(share).toBeLessThan(0.18)
  await expectSpots(shapeLayer({ type: 'circle', fills: [], trimEnd: 0.25, strokes: [stroke({ cap: 'butt' })] }), [
    [189, 51, green],
    [111, 51, clear],
    [150, 90, clear],
    [150, 60, clear],
  ])
})

test('vectors keep their holes, are scaled from their bounds and stroked as one', async () => {
  const ring = 'M0 0H50V50H0Z M15 15V35H35V15Z'
  const originalBounds = { width: 50, height: 50 }
  await expectSpots(vectorLayer({ pathData: ring, originalBounds }), [
    [110, 50, red],
    [150, 90, clear],
  ])
  await expectSpots(vectorLayer({ pathData: ring, originalBounds, strokes: [stroke({ width: 5 })] }), [
    [95, 90, green],
    [135, 90, green],
    [150, 90, clear],
    [120, 90, red],
  ])
  const crossing = 'M0 20H100V80H0Z M20 0H80V100H20Z'
  await expectSpots(vectorLayer({ pathData: crossing, fill: '#0000ff', strokes: [stroke({})] }), [
    [150, 90, blue],
    [120, 90, blue],
    [150, 60, blue],
    [150, 35, green],
    [95, 90, green],
  ])
})

test('a drawing is one smooth line', async () => {
  const drawing = { points: [0, 50, 50, 50, 100, 50], stroke: '#00ff00', strokeWidth: 10 }
  await expectSpots({ ...shapeLayer({}), type: 'drawing', drawing }, [
    [150, 90, green],
    [150, 80, clear],
  ])
  await expectSpots({ ...shapeLayer({}), type: 'drawing', drawing: { ...drawing, points: [50, 50] } }, [
    [150, 90, green],
  ])
})

test('live strokes leave the flow clock with their layer', async () => {
  const { strokeFlowClock } = await import('../../src/renderer/clocks.ts')
  const engine = await testEngine()
  const flowing = stroke({ dash: { length: 20, gap: 20 }, flow: { speed: 100 } })
  await engine.render([shapeLayer({ strokes: [flowing] })])
  expect(strokeFlowClock.count).toBe(1)
  expect(strokeFlowClock.tick(1000)).toBe(true)
  expect(strokeFlowClock.tick(1001)).toBe(false)
  await engine.render([])
  expect(strokeFlowClock.tick(2000)).toBe(false)
  await engine.garbage.flush(engine.app!)
  expect(strokeFlowClock.count).toBe(0)
})

test('a shape follows the live value that it is bound to', async () => {
  const live = { share: 0.25, revision: 0 }
  vi.spyOn(rendererPorts.values, 'resolve').mockImplementation(() => live.share)
  vi.spyOn(rendererPorts.values, 'revision').mockImplementation(() => live.revision)
  const engine = await testEngine()
  const ring = shapeLayer({ type: 'circle', trimEndRef: { variable: 'left' } })
  const shown = async () => (await readPicture(await engine.exportToBlob())).at(130, 110)[0]
  await engine.render([ring])
  expect(await shown()).toBe(0)
  Object.assign(live, { share: 0.9, revision: 1 })
  await engine.render([ring])
  expect(await shown()).toBe(255)
  vi.restoreAllMocks()
})
