import { expect, it } from 'vitest'
import { moveNodes } from '../../../geometry/editablePath.ts'
import { applyMatrix, getLayerMatrix } from '../../../geometry/transform.ts'
import { box } from '../../../hooks/editorStore/storeFixture.ts'
import type { Layer } from '../../../layers/layer.ts'
import { croppedBy } from './cropDrag.ts'
import { pathOfLayer, withPath } from './pathDrag.ts'
import { resizedPicture } from './placePicture.ts'

const whole: Partial<Layer> = { x: 100, y: 100, width: 400, height: 200 }
const cropped: Partial<Layer> = { cropOrigin: { x: 50, y: 0 }, originalBounds: { width: 500, height: 200 } }

it.each<[string, string, Partial<Layer>, [number, number], number[]]>([
  ['no further than its picture', 'w', {}, [-80, 0], [100, 400, 0]],
  ['back to the edge of its picture', 'w', cropped, [-80, 0], [50, 450, 0]],
  ['from the left', 'w', cropped, [30, 0], [130, 370, 80]],
  ['to the least that can be seen', 'e', {}, [-900, 0], [100, 20, 0]],
])('crops %s', (_name, side, fields, [x, y], expected) => {
  const after = croppedBy(box('a', { ...whole, ...fields }), side, { x, y })
  expect([after.x, after.width, after.cropOrigin!.x]).toEqual(expected)
})

it('what still shows of a turned layer stays in its place', () => {
  const layer = box('a', { ...whole, rotation: 90 })
  const after = { ...layer, ...croppedBy(layer, 'w', { x: 100, y: 0 }) }
  const [was, is] = [
    applyMatrix(getLayerMatrix(layer), { x: 400, y: 200 }),
    applyMatrix(getLayerMatrix(after), { x: 300, y: 200 }),
  ]
  expect([is.x, is.y].map(Math.round)).toEqual([was.x, was.y].map(Math.round))
})

it.each([
  ['se', { x: 300, y: 100 }, { cx: 150, cy: 75, scale: 1.5 }],
  ['e', { x: 400, y: 0 }, { cx: 200, cy: 50, scaleX: 2, scaleY: 1 }],
  ['w', { x: 500, y: 0 }, { cx: 195, scaleX: 0.05 }],
])('a picture pulled at %s keeps its opposite side', (handle, to, expected) => {
  const transform = { cx: 100, cy: 50, scale: 1, rotation: 0 }
  expect(resizedPicture(transform, { width: 200, height: 100 }, handle, to)).toMatchObject(expected)
})

it('a path grows with a node that is pulled out, and its other nodes stay on the slide', () => {
  const vector = { pathData: 'M0,0 L100,0 L100,50', originalBounds: { width: 100, height: 50 } }
  const layer = box('a', { type: 'vector', x: 10, y: 20, width: 200, height: 100, rotation: 30, vector })
  const node = { sub: 0, index: 0 }
  const after = { ...layer, ...withPath(layer, moveNodes(pathOfLayer(layer)!, [node], -60, -20)) }
  expect([after.width, after.height]).toEqual([260, 120])
  const [was, is] = [
    applyMatrix(getLayerMatrix(layer), { x: 200, y: 100 }),
    applyMatrix(getLayerMatrix(after), { x: 260, y: 120 }),
  ]
  expect(is.x).toBeCloseTo(was.x, 2)
  expect(is.y).toBeCloseTo(was.y, 2)
})
