import { beforeEach, expect, it } from 'vitest'
import { pixelSelectionStore } from './pixelSelection.ts'
import { rasterizeSelectionInImage, rasterizeSelectionOnCanvas } from './rasterize.ts'
import { notePictureSize } from '../../../renderer/canvas2d/pictures.ts'
import { createImageLayer } from '../../../layers/factories.ts'
import { coverageBounds, type AreaMode } from './shapes.ts'

const rect = (x: number, y: number, width: number, height: number) => ({ kind: 'rect' as const, x, y, width, height })
const draft = (mode: AreaMode, shape: ReturnType<typeof rect>) => {
  const { x, y, width, height } = shape
  pixelSelectionStore.beginShapeDraft('a', 'rect', { x, y }, mode)
  pixelSelectionStore.updateShapeDraft({ x: x + width, y: y + height })
  pixelSelectionStore.finishDraft()
}
const design = { width: 40, height: 30 }
// Twice as large on the slide as it is.
const layer = { ...createImageLayer('p.png', { width: 40, height: 30 }, design), id: 'a' }
const ground = { layer, layers: [layer], design }
const selected = ({ alpha }: { alpha: Uint8Array }) => alpha.reduce((sum, value) => sum + value / 255, 0)

beforeEach(() => {
  pixelSelectionStore.deselectAll()
  notePictureSize('p.png', { width: 20, height: 15 })
  layer.shape!.fills![0]!.image!.transform = { cx: 20, cy: 15, scale: 2, rotation: 0 }
})

it.each<[AreaMode, number]>([
  ['replace', 100],
  ['add', 175],
  ['subtract', 75],
  ['intersect', 25],
])('a second area that is to %s leaves %i pixels', async (mode, count) => {
  draft('replace', rect(0, 0, 10, 10))
  draft(mode, rect(5, 5, 10, 10))
  expect(selected(await rasterizeSelectionOnCanvas(pixelSelectionStore.getSelection()!, ground))).toBe(count)
})

it('an area that encloses nothing leaves the one before', () => {
  draft('replace', rect(0, 0, 10, 10))
  const before = pixelSelectionStore.getSelection()
  draft('replace', rect(3, 3, 0, 9))
  pixelSelectionStore.addPolygonPoint('a', { x: 0, y: 0 }, 'add')
  pixelSelectionStore.closePolygon()
  expect(pixelSelectionStore.getSelection()).toBe(before)
})

it('the pixels of an enlarged picture cover its area on the slide without holes', async () => {
  draft('replace', rect(10, 6, 8, 8))
  const inPicture = (await rasterizeSelectionInImage(pixelSelectionStore.getSelection()!, ground))!
  expect(coverageBounds(inPicture)).toEqual({ x: 5, y: 3, width: 4, height: 4 })
  const back = await rasterizeSelectionOnCanvas(
    { layerId: 'a', ops: [], feather: 0, expand: 0, raster: inPicture },
    ground,
  )
  expect([coverageBounds(back), selected(back)]).toEqual([{ x: 10, y: 6, width: 8, height: 8 }, 64])
})

it.each([
  ['shrinks a square', rect(10, 10, 10, 10), -3, 36],
  ['grows a pixel into a disc', rect(10, 10, 1, 1), 2, 13],
  ['leaves the side at the border alone', rect(0, 0, 40, 10), -3, 320],
])('expanding %s', async (_what, shape, expand, count) => {
  draft('replace', shape)
  const coverage = await rasterizeSelectionOnCanvas({ ...pixelSelectionStore.getSelection()!, expand }, ground)
  expect(selected(coverage)).toBe(count)
})

it('a soft edge falls evenly to both sides of the moved one, and reaches as far as both say', async () => {
  draft('replace', rect(0, 0, 10, 30))
  const { alpha } = await rasterizeSelectionOnCanvas(
    { ...pixelSelectionStore.getSelection()!, expand: 6, feather: 6 },
    ground,
  )
  expect([alpha[9], alpha[15], alpha[21]]).toEqual([255, 128, 0])
  expect(alpha[19]).toBeGreaterThan(0)
})
