import { expect, it } from 'vitest'
import { buildBroadcastMaskLayers, hasBroadcastMask, readMaskShape } from './broadcastMask.ts'
import { createShapeLayer, createTextLayer } from './factories.ts'
import type { Layer } from './layer.ts'

const canvas = { width: 1920, height: 1080 }
const text = (id: string, fontSize: number, fields: Partial<Layer>): Layer => {
  const layer = createTextLayer(0, 0)
  return { ...layer, id, text: { ...layer.text!, fontSize }, ...fields }
}
const window = { ...createShapeLayer(100, 200, 'rect'), width: 1000, height: 600 }
const mask = readMaskShape(window, canvas, 'Broadcast Mask')

it('moves the words into the window and leaves what lies in a frame', () => {
  const heading = text('heading', 10, { x: 0, y: 0, width: 2000, height: 100, role: 'heading' })
  const verse = text('verse', 40, { x: 0, y: 0, width: 850, height: 510, role: 'scripture' })
  const frame: Layer = { ...createShapeLayer(5, 5, 'rect'), id: 'frame', type: 'frame' }
  const inside = text('inside', 20, { x: 7, y: 8, parentId: 'frame' })
  const masked = buildBroadcastMaskLayers(
    [heading, verse, frame, inside],
    mask,
    { ...canvas, id: 'b', label: 'B' },
    'n',
  )
  const place = (id: string) => {
    const { x, y, width, height, parentId, text: words } = masked.find((layer) => layer.id === id)!
    return [x, y, width, height, words?.fontSize, parentId]
  }
  expect(place('heading')).toEqual([100, 475, 1000, 50, 8, 'broadcast-group-n'])
  expect(place('verse')).toEqual([175, 245, 850, 510, 40, 'broadcast-group-n'])
  expect(place('inside')).toEqual([7, 8, 200, 50, 20, 'frame'])
  expect(masked[0]!.masks![0]!.shapeSource).toEqual({ layerId: masked[1]!.id, useStroke: false })
  expect([hasBroadcastMask(masked), hasBroadcastMask([heading])]).toEqual([true, false])
})

it('reads a window from a frame, whose soft edge is never negative', () => {
  const frame = (clipFeather: number) => ({ ...window, type: 'frame' as const, frame: { clipFeather } as never })
  expect(readMaskShape(frame(-3), canvas, 'm')).toMatchObject({ shapeType: 'rect', feather: 0, width: 1000 })
  expect(readMaskShape(frame(6), canvas, 'm').feather).toBe(6)
})
