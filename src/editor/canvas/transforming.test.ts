import { expect, it } from 'vitest'
import { box } from '../../hooks/editorStore/storeFixture.ts'
import type { Handle } from '../../geometry/handles.ts'
import { applyMatrix, getLayerMatrix } from '../../geometry/transform.ts'
import { createFill } from '../../fills/createFill.ts'
import { createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { DragOverlay } from './dragOverlay.ts'
import { resizeLayer, resizeMembers, turnLayers } from './transforming.ts'

const after = (layer: Layer, patch: Parameters<DragOverlay['set']>[1]) => {
  const overlay = new DragOverlay()
  overlay.set(layer.id, patch)
  return overlay.applyTo(layer)
}
const free = { isKeyHeld: false }
const picture = createFill('image', { image: { src: 'x.png', transform: { cx: 50, cy: 25, scale: 1 } } })

it.each<[string, Partial<Layer>, Handle, [number, number], boolean, number[]]>([
  ['the corner', {}, 'se', [50, 30], false, [100, 100, 250, 130]],
  ['the other corner', {}, 'nw', [50, 30], false, [150, 130, 150, 70]],
  ['one side', {}, 'e', [50, 99], false, [100, 100, 250, 100]],
  ['proportions with the key', {}, 'se', [100, 0], true, [100, 100, 300, 150]],
  [
    'proportions of a picture',
    { shape: { type: 'rect', fills: [picture] } },
    'nw',
    [-20, 0],
    false,
    [80, 90, 220, 110],
  ],
])('resizes %s', (_name, fields, handle, [dx, dy], isKeyHeld, expected) => {
  const layer = box('a', { x: 100, y: 100, width: 200, height: 100, ...fields })
  const { x, y, width, height } = after(layer, resizeLayer(layer, handle, dx, dy, { isKeyHeld }))
  expect([x, y, width, height]).toEqual(expected)
})

it.each([
  ['e', 'auto-height'],
  ['se', 'fixed'],
  ['s', 'fixed'],
] as const)('text that grows with its lines, pulled at %s, is %s then', (handle, resize) => {
  const layer = createTextLayer(0, 0, 'Amen')
  layer.text!.resize = 'auto-height'
  expect(after(layer, resizeLayer(layer, handle, 20, 20, free)).text!.resize).toBe(resize)
})

it.each([{}, { pivotOverride: { x: 20, y: 70 } }, { scaleX: 2 }])(
  'keeps the opposite corner of a turned layer in its place: %o',
  (fields) => {
    const layer = box('a', { x: 100, y: 100, width: 200, height: 100, rotation: 30, ...fields })
    const next = after(layer, resizeLayer(layer, 'se', 40, 70, free))
    const [was, is] = [layer, next].map((one) => applyMatrix(getLayerMatrix(one), { x: 0, y: 0 }))
    expect(is!.x).toBeCloseTo(was!.x)
    expect(is!.y).toBeCloseTo(was!.y)
    const corner = [layer, next].map((one) => applyMatrix(getLayerMatrix(one), { x: one.width, y: one.height }))
    expect(corner[1]!.x - corner[0]!.x).toBeCloseTo(40)
  },
)

it('a group grows with its members, their letters and their pictures', () => {
  const [a, b] = [box('a', { width: 100, height: 50 }), box('b', { x: 100, y: 50, width: 100, height: 50 })]
  a.shape!.fills = [picture]
  const patches = resizeMembers({ x: 0, y: 0, width: 200, height: 100 }, [a, b], 'se', 200, 100, free)
  expect(after(b, patches.get('b')!)).toMatchObject({ x: 200, y: 100, width: 200, height: 100 })
  expect(after(a, patches.get('a')!).shape!.fills![0]!.image!.transform).toMatchObject({ cx: 100, cy: 50, scale: 2 })
})

it('turns layers about their common centre', () => {
  const [left, right] = [
    box('l', { width: 100, height: 100 }),
    box('r', { x: 100, width: 100, height: 100, rotation: 170 }),
  ]
  const turned = turnLayers([left, right], { x: 100, y: 50 }, 90)
  expect(after(left, turned.get('l')!)).toMatchObject({ x: 50, y: -50, rotation: 90 })
  expect(turned.get('r')!.rotation).toBe(-100)
})
