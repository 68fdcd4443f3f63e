import { beforeEach, expect, it, vi } from 'vitest'
import { penDraftOverlay } from '../../../geometry/penDraft.ts'
import { box, openSlides, slideOf } from '../../../hooks/editorStore/storeFixture.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { CanvasInput, Drag } from '../canvasInput.ts'
import { cancel, handleGestureKey } from '../gesture.ts'
import { maskStrokeOverlay } from '../maskStrokeOverlay.ts'
import { pressOf } from './index.ts'
import { finishPen } from './penTool.ts'

const { getState, setState } = useEditorStore
const stage = { getBoundingClientRect: () => ({ left: 0, top: 0, width: 1920, height: 1080 }) }
const input = { stage, design: { width: 1920, height: 1080 }, engine: () => null } as unknown as CanvasInput
const at = ([clientX, clientY]: number[], keys: object = {}) =>
  ({ clientX, clientY, shiftKey: false, altKey: false, target: { closest: () => null }, ...keys }) as never

function drag(tool: string, points: number[][], keys?: object): Drag | null {
  const held = pressOf(tool)(input, at(points[0]!, keys))
  for (const point of points.slice(1)) held?.move(at(point, keys))
  return held
}
const draw = (tool: string, points: number[][], keys?: object) =>
  drag(tool, points, keys)?.release(at(points.at(-1)!, keys))
const newest = () => getState().layers.at(-1)!
const boxOf = ({ x, y, width, height }: { x: number; y: number; width: number; height: number }) => [
  x,
  y,
  width,
  height,
]

beforeEach(() => {
  cancel()
  penDraftOverlay.clear()
  openSlides([slideOf('s', { 'en.hd': [box('a', { x: 100, y: 100, width: 200, height: 100 })] })])
  setState({ cameraZoom: 1, activeTool: 'select', activeShapeType: 'rect', snapEnabled: false, selectedLayerIds: [] })
})

it.each<[string, string, string, object, number[]]>([
  ['a shape', 'shape', 'rect', {}, [400, 300, 200, 100]],
  ['a frame', 'frame', 'rect', {}, [400, 300, 200, 100]],
  ['a square with Shift', 'shape', 'circle', { shiftKey: true }, [400, 200, 200, 200]],
  ['a shape around its middle with Alt', 'shape', 'star', { altKey: true }, [400, 300, 400, 200]],
])('a drag makes %s, as one step', (_name, tool, kind, keys, expected) => {
  setState({ activeTool: tool, activeShapeType: kind })
  draw(
    tool,
    [
      [600, 400],
      [500, 350],
      [400, 300],
    ],
    keys,
  )
  expect(boxOf(newest())).toEqual(expected)
  expect([getState().activeTool, getState().selectedLayerIds]).toEqual(['select', [newest().id]])
  getState().undo()
  expect(getState().layers.map(({ id }) => id)).toEqual(['a'])
})

it('a line runs from the press to the release', () => {
  setState({ activeShapeType: 'line' })
  draw('shape', [
    [100, 500],
    [100, 700],
  ])
  const { x, y, width, height, rotation } = newest()
  expect([x + width / 2, y + height / 2, width, rotation]).toEqual([100, 600, 200, 90])
})

it('points of the pen become a path, which closes at its first point', () => {
  setState({ activeTool: 'pen' })
  for (const point of [
    [500, 500],
    [700, 500],
    [700, 700],
  ])
    draw('pen', [point])
  draw('pen', [[504, 503]])
  expect([newest().type, boxOf(newest()), penDraftOverlay.get()]).toEqual(['vector', [500, 500, 200, 200], null])
  expect(newest().vector!.pathData).toMatch(/Z$/)
  draw('pen', [[10, 10]])
  finishPen(false)
  expect(getState().layers).toHaveLength(2)
})

it('a pencil line becomes a path of few nodes', async () => {
  draw(
    'draw',
    Array.from({ length: 60 }, (_, index) => [300 + index * 5, 500 + Math.sin(index / 9) * 80]),
  )
  await vi.waitFor(() => expect(newest().type).toBe('vector'), 10_000)
  expect(newest().vector!.pathData.match(/[cC]/g)!.length).toBeLessThan(12)
  expect(newest().width).toBeCloseTo(295, 0)
})

it('a drag with Alt leaves the original and moves a copy; Escape takes both back', () => {
  setState({ selectedLayerIds: ['a'] })
  const held = drag(
    'select',
    [
      [150, 150],
      [200, 150],
    ],
    { altKey: true },
  )
  expect(getState().layers).toHaveLength(2)
  handleGestureKey({ key: 'Escape', ctrlKey: false, metaKey: false })
  held?.release(at([200, 150]))
  expect([getState().layers.map(({ id }) => id), getState().selectedLayerIds]).toEqual([['a'], ['a']])
  draw(
    'select',
    [
      [150, 150],
      [200, 150],
      [250, 170],
    ],
    { altKey: true },
  )
  expect(getState().layers.map(({ x, y }) => [x, y])).toEqual([
    [100, 100],
    [200, 120],
  ])
  getState().undo()
  expect(getState().layers.map(({ id }) => id)).toEqual(['a'])
})

it('a moving layer is drawn to what lies in a frame where that is seen', () => {
  const frame = { layout: 'free', clipChildren: true } as Layer['frame'] & object
  const held = box('held', { x: 37, y: 20, width: 50, height: 50, parentId: 'f' })
  const around = box('f', { type: 'frame', x: 1000, y: 600, width: 400, height: 200, frame })
  openSlides([slideOf('s', { 'en.hd': [box('a', { x: 100, y: 100, width: 200, height: 100 }), around, held] })])
  setState({ snapEnabled: true })
  draw('select', [
    [150, 150],
    [1083, 350],
  ])
  expect(getState().layers[0]).toMatchObject({ x: 1037, y: 300 })
})

it('paints into the mask of the layer under the brush, and leaves no mask when taken back', () => {
  const held = drag('mask-eraser', [
    [150, 150],
    [160, 150],
  ])
  expect(maskStrokeOverlay.get()!.stroke.points).toEqual([50, 50, 60, 50])
  cancel()
  held?.release(at([160, 150]))
  expect([getState().layers[0]!.masks, maskStrokeOverlay.get()]).toEqual([undefined, null])
  draw('mask-eraser', [
    [150, 150],
    [160, 150],
  ])
  const [stroke] = getState().layers[0]!.masks![0]!.brushSource!.strokes
  expect(stroke).toMatchObject({ points: [50, 50, 60, 50], mode: 'hide' })
  getState().undo()
  expect(getState().layers[0]!.masks).toBeUndefined()
})
