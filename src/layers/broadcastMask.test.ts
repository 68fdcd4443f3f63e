import { expect, it } from 'vitest'
import { buildBroadcastMaskLayers, hasBroadcastMask, readMaskShape } from './broadcastMask.ts'
import { createShapeLayer, createTextLayer } from './factories.ts'
import type { Layer } from './layer.ts'
import type { TextHeight } from './stackTexts.ts'

const canvas = { width: 1920, height: 1080 }
const text = (id: string, fontSize: number, fields: Partial<Layer>): Layer => {
  const layer = createTextLayer(0, 0)
  return { ...layer, id, text: { ...layer.text!, fontSize }, ...fields }
}
const window = { ...createShapeLayer(100, 200, 'rect'), width: 1000, height: 600 }
const mask = readMaskShape(window, canvas, 'Broadcast Mask')

const heightOf: TextHeight = ({ text: words, width }) => {
  const letters = JSON.stringify(words!.content).length
  return Math.ceil((letters * words!.fontSize * 0.5) / width) * words!.fontSize * 1.2
}
const masked = (layers: Layer[], shape = mask) =>
  buildBroadcastMaskLayers(layers, shape, { ...canvas, id: 'b', label: 'B' }, 'n', heightOf)

it.each([
  ['heading', { x: 0, y: 0, width: 2000, height: 100, role: 'heading' }, 10, [100, 475, 1000, 50, 8]],
  ['verse', { x: 0, y: 0, width: 850, height: 510, role: 'scripture' }, 40, [175, 245, 850, 510, 40]],
])('moves a lone %s into the window and leaves what lies in a frame', (id, fields, size, expected) => {
  const frame: Layer = { ...createShapeLayer(5, 5, 'rect'), id: 'frame', type: 'frame' }
  const inside = text('inside', 20, { x: 7, y: 8, parentId: 'frame' })
  const layers = masked([text(id, size, fields), frame, inside])
  const place = (one: string) => {
    const { x, y, width, height, parentId, text: words } = layers.find((layer) => layer.id === one)!
    return [x, y, width, height, words?.fontSize, parentId]
  }
  expect(place(id)).toEqual([...expected, 'broadcast-group-n'])
  expect(place('inside')).toEqual([7, 8, 200, 50, 20, 'frame'])
  expect(layers[0]!.masks![0]!.shapeSource).toEqual({ layerId: layers[1]!.id, useStroke: false })
  expect([hasBroadcastMask(layers), hasBroadcastMask([inside])]).toEqual([true, false])
})

it('puts a passage and its reference one below the other into a band, the small letters still legible', () => {
  const band = { ...mask, x: 0, y: 720, width: 1920, height: 360 }
  const words = (id: string, size: number, content: string, fields: Partial<Layer>) => {
    const layer = text(id, size, fields)
    return { ...layer, text: { ...layer.text!, content } }
  }
  const [verse, reference, empty] = masked(
    [
      words('verse', 78, 'The Lord is my shepherd. '.repeat(6), { x: 200, y: 250, width: 1500, height: 480 }),
      words('reference', 38, 'Psalm 23:1', { x: 200, y: 780, width: 1500, height: 60 }),
      words('empty', 40, '', { x: 200, y: 100, width: 1500, height: 600 }),
    ],
    band,
  ).slice(2)
  expect(verse!.y).toBeGreaterThanOrEqual(band.y)
  expect(verse!.y + verse!.height).toBeLessThan(reference!.y)
  expect(reference!.y + reference!.height).toBeLessThanOrEqual(1080)
  expect([verse!.text!.fontSize > 45, reference!.text!.fontSize]).toEqual([true, 32])
  expect(empty!.y).toBeGreaterThanOrEqual(band.y)
})

it('reads a window from a frame, whose soft edge is never negative', () => {
  const frame = (clipFeather: number) => ({ ...window, type: 'frame' as const, frame: { clipFeather } as never })
  expect(readMaskShape(frame(-3), canvas, 'm')).toMatchObject({ shapeType: 'rect', feather: 0, width: 1000 })
  expect(readMaskShape(frame(6), canvas, 'm').feather).toBe(6)
})
