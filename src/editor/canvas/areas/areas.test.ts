import { beforeEach, expect, it } from 'vitest'
import { pixelSelectionStore, polygonOf } from './pixelSelection.ts'
import { rasterizeSelectionInImage, rasterizeSelectionOnCanvas } from './rasterize.ts'
import { notePictureSize } from '../../../renderer/canvas2d/pictures.ts'
import { createImageLayer } from '../../../layers/factories.ts'
import { coverageBounds, type AreaMode } from './shapes.ts'

const rect = (x: number, y: number, width: number, height: number) => ({ kind: 'rect' as const, x, y, width, height })
const draft = (mode: AreaMode, shape: ReturnType<typeof rect>) => {
  pixelSelectionStore.setDraft({ kind: 'rect', layerId: 'a', mode, shape })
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
  pixelSelectionStore.setDraft({ kind: 'polygon', layerId: 'a', mode: 'add', shape: polygonOf([{ x: 0, y: 0 }]) })
  pixelSelectionStore.finishDraft()
  expect(pixelSelectionStore.getSelection()).toBe(before)
})

it('the pixels of an enlarged picture cover its area on the slide without holes', async () => {
  draft('replace', rect(10, 6, 8, 8))
  const inPicture = (await rasterizeSelectionInImage(pixelSelectionStore.getSelection()!, ground))!
  expect(coverageBounds(inPicture)).toEqual({ x: 5, y: 3, width: 4, height: 4 })
  const back = await rasterizeSelectionOnCanvas({ layerId: 'a', ops: [], raster: inPicture }, ground)
  expect([coverageBounds(back), selected(back)]).toEqual([{ x: 10, y: 6, width: 8, height: 8 }, 64])
})
