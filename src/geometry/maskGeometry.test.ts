import { expect, test } from 'vitest'
import { createShapeLayer } from '../layers/factories.ts'
import type { Layer } from '../layers/layer.ts'
import {
  canvasToLayerContentPoint,
  computeMaskBakeTransform,
  getLayerContentFrame,
  layerContentToCanvasPoint,
  placeMaskTexture,
} from './contentFrame.ts'
import {
  deleteNode,
  normalizePathBounds,
  parsePathData,
  serializePathData,
  setNodeHandle,
  toggleNodeSmooth,
} from './editablePath.ts'
import { addPenAnchor, dragPenHandle, newPenDraft, penDraftToVectorLayer } from './penDraft.ts'
import { evaluateSmoothCurve } from './smoothCurve.ts'

const canvas = { width: 1920, height: 1080 }
const layer = (fields: Partial<Layer>): Layer =>
  ({
    ...createShapeLayer(0, 0, 'rect'),
    id: 'a',
    zIndex: 0,
    x: 100,
    y: 50,
    width: 200,
    height: 100,
    ...fields,
  }) as Layer

test.each<[string, Partial<Layer>]>([
  ['turned and flipped', { rotation: 30, flipX: true }],
  ['cropped', { originalBounds: { width: 400, height: 300 }, cropOrigin: { x: 40, y: 20 }, rotation: -75 }],
  ['bent', { distort: { tr: { x: 0.2, y: -0.1 }, bl: { x: 0.1, y: 0.3 } }, flipY: true }],
  ['turned about a pivot of its own', { pivotOverride: { x: 20, y: 90 }, rotation: 45 }],
])('a pointer finds the same spot of a layer that is %s, and the way back', (_, fields) => {
  const frame = getLayerContentFrame(layer(fields), canvas)
  const bounds = { width: 1000, height: 700 }
  const inside = canvasToLayerContentPoint(frame, bounds, 170, 80)
  const back = layerContentToCanvasPoint(frame, bounds, inside.x, inside.y)
  expect([back.x, back.y]).toEqual([expect.closeTo(170, 6), expect.closeTo(80, 6)])
})

test('with a pivot of its own, a layer lies where that pivot says', () => {
  const frame = getLayerContentFrame(layer({ pivotOverride: { x: 20, y: 90 } }), canvas)
  expect(canvasToLayerContentPoint(frame, null, 100, 50)).toEqual({ x: 20, y: 90 })
})

test('the pointer finds its place in a scaled layer', () => {
  const frame = getLayerContentFrame(layer({ scaleX: 2 }), canvas)
  const [x, y] = [frame.x + frame.width / 2, frame.y + frame.height / 2]
  expect(canvasToLayerContentPoint(frame, null, x + 20, y).x).toBe(frame.width / 2 + 10)
})

test('strokes follow a layer that was resized and cropped since', () => {
  const frame = { canvasWidth: 400, canvasHeight: 200, frameWidth: 200, frameHeight: 100, contentWidth: 400 }
  const transform = computeMaskBakeTransform({ width: 200, height: 100 }, { ...frame, cropOrigin: { x: 50, y: 0 } })
  expect(transform).toEqual({ x: 4, y: 2, dx: -100, dy: -0 })
})

test.each([
  ['cover', { fit: 'cover' }, { x: -50, y: 0, width: 200, height: 100 }],
  ['contain', { fit: 'contain', offset: { x: 5, y: 0 } }, { x: 5, y: 25, width: 100, height: 50 }],
  ['fill, scaled about its centre', { fit: 'fill', scale: 2 }, { x: -50, y: -50, width: 200, height: 200 }],
  ['none', { fit: 'none', originalBounds: { width: 50, height: 50 } }, { x: 0, y: 0, width: 400, height: 200 }],
])('a mask picture with the fit %s', (_, options, placed) => {
  expect(placeMaskTexture({ width: 200, height: 100 }, options, { width: 100, height: 100 })).toEqual(placed)
})

test('a smooth curve passes through its points and never leaves 0 to 1 between them', () => {
  const line = [
    { x: 1, y: 1 },
    { x: 0, y: 0 },
  ]
  expect(evaluateSmoothCurve(line, 0.5)).toBe(0.5)
  const steep = [...line, { x: 0.4, y: 0 }, { x: 0.5, y: 1 }]
  for (let x = 0; x <= 1; x += 0.01) expect(Math.abs(evaluateSmoothCurve(steep, x) - 0.5)).toBeLessThanOrEqual(0.5)
  expect(evaluateSmoothCurve([], 0.3)).toBe(0.3)
})

const corner = {
  nodes: [
    { x: 10, y: 10 },
    { x: 30, y: 10 },
    { x: 30, y: 30.12345 },
  ],
  closed: true,
}

test('paths are written in short numbers, without subpaths of one node', () => {
  const path = {
    subpaths: [
      { nodes: corner.nodes.slice(0, 2), closed: false },
      { nodes: [{ x: 1, y: 1 }], closed: true },
    ],
  }
  expect(serializePathData(path)).toBe('M10,10 C10,10 30,10 30,10')
  expect(deleteNode(path, { sub: 0, index: 0 })).toBe(path)
  const moved = normalizePathBounds({ subpaths: [corner] })
  expect(moved).toMatchObject({ offset: { x: 10, y: 10 }, width: 20 })
  expect(serializePathData(moved.path)).toContain('20,20.123')
})

test('a path is read into nodes, and written the same', () => {
  const ring = 'M10,0 C15,0 20,5 20,10 C20,15 15,20 10,20 C5,20 0,15 0,10 C0,5 5,0 10,0 Z'
  const path = parsePathData(`${ring} M1 1 h4 v4`)!
  expect(path.subpaths.map(({ nodes, closed }) => [nodes.length, closed])).toEqual([
    [4, true],
    [3, false],
  ])
  expect(serializePathData({ subpaths: path.subpaths.slice(0, 1) })).toBe(ring)
  expect(parsePathData('')).toBeNull()
})

test('a smooth node turns both its handles, each with its own length', () => {
  const ref = { sub: 0, index: 1 }
  const smooth = toggleNodeSmooth({ subpaths: [corner] }, ref)
  expect(smooth.subpaths[0]!.nodes[1]).toMatchObject({ handleOut: { x: 5 }, handleIn: { x: -5 } })
  const turned = setNodeHandle(smooth, ref, 'handleOut', 30, 20, true).subpaths[0]!.nodes[1]!
  expect(turned.handleOut).toEqual({ x: 0, y: 10 })
  expect(turned.handleIn!.y).toBeCloseTo(-Math.hypot(5, 5.0308625))
  expect(toggleNodeSmooth(smooth, ref).subpaths[0]!.nodes[1]).toEqual({ x: 30, y: 10 })
})

test('the pen leaves a layer around its path, handles included', () => {
  const draft = dragPenHandle(addPenAnchor(addPenAnchor(newPenDraft(), 100, 100), 200, 100), 200, 150)
  const drawn = penDraftToVectorLayer(draft, false, '#123456', 3)
  expect(drawn).toMatchObject({ x: 100, y: 50, width: 100, height: 100 })
  expect(drawn.vector).toMatchObject({ pathData: 'M0,50 C0,50 100,0 100,50', stroke: '#123456', strokeWidth: 3 })
})
