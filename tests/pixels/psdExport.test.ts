import { readPsd, type Layer as PsdLayer } from 'ag-psd'
import { expect, it } from 'vitest'
import { exportSlideToPsd } from '../../src/exports/psd/exportSlideToPsd.ts'
import { createFill } from '../../src/fills/createFill.ts'
import { createFrameLayer, createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import { createMask } from '../../src/layers/layerMasks.ts'

async function exported(layers: Layer[], includeEffects = true) {
  const stacked = layers.map((layer, zIndex) => ({ ...layer, zIndex }))
  const slide = {
    layers: stacked,
    canvasSize: { width: 400, height: 300 },
    languageCode: 'en',
    backgroundEnabled: false,
  }
  return readPsd(await (await exportSlideToPsd(slide, { includeEffects })).arrayBuffer(), { useImageData: true })
}
const box = (name: string, more: Partial<Layer> = {}): Layer => ({
  ...createShapeLayer(20, 30, 'rect', [], '#ff0000'),
  id: name,
  name,
  width: 100,
  height: 50,
  ...more,
})
const boundsOf = ({ left, top, right, bottom }: PsdLayer) => [left, top, right, bottom]
function colorAt({ imageData }: Pick<PsdLayer, 'imageData'>, x: number, y: number): number[] {
  const at = (y * imageData!.width + x) * 4
  return Array.from(imageData!.data.subarray(at, at + 4))
}

it('gives each layer its own pixels, and leaves opacity, blending and hiding to its record', async () => {
  const psd = await exported([
    box('faint', { opacity: 0.4, blendMode: 'color-dodge' }),
    box('off', { visible: false, x: 200 }),
  ])
  const [faint, off] = psd.children!
  expect(faint).toMatchObject({ opacity: 0.4, blendMode: 'color dodge', vectorFill: { color: { r: 255 } } })
  expect([boundsOf(faint!), colorAt(faint!, 50, 25)]).toEqual([
    [20, 30, 120, 80],
    [255, 0, 0, 255],
  ])
  expect([off!.hidden, boundsOf(off!), colorAt(psd, 250, 50)[3]]).toEqual([true, [200, 30, 300, 80], 0])
})

it('keeps a text editable, with its baseline where its letters stand', async () => {
  const layer = { ...createTextLayer(50, 100, 'Hill', [], '#00ff00'), width: 300, height: 150 }
  const look = { fontFamily: 'Inter', fontSize: 40, fontWeight: 600, lineHeight: 1.5, textCase: 'upper' }
  const [words] = (
    await exported([{ ...layer, text: { ...layer.text!, ...look, align: 'center', verticalAlign: 'middle' } }])
  ).children!
  const style = { font: { name: 'Inter-SemiBold' }, fontSize: 40, leading: 60, fontCaps: 2, fillColor: { g: 255 } }
  expect(words!.text).toMatchObject({ text: 'Hill', style, paragraphStyle: { justification: 'center' } })
  const [x, y] = words!.text!.transform!.slice(4)
  expect([x, Math.abs(y! - words!.bottom!) < 2]).toEqual([200, true])
})

it('has words where a frame lays them out, also once they are edited', async () => {
  const frame = createFrameLayer({ x: 50, y: 20, width: 300, height: 200, layout: 'auto-column', existingLayers: [] })
  const words = { ...createTextLayer(0, 0, 'Hill'), parentId: frame.id, width: 300 }
  const [folder] = (await exported([frame, box('first', { parentId: frame.id, height: 100 }), words])).children!
  const { text, top, bottom } = folder!.children![1]!
  expect([text!.transform![4], top! > 120, Math.abs(text!.transform![5]! - bottom!) < 2]).toEqual([50, true, true])
})

it('has a shadow once: as a style, or in the pixels', async () => {
  const shadows = [{ id: 's', enabled: true, offsetX: 0, offsetY: 20, blur: 0, opacity: 1 }]
  const [styled] = (await exported([box('a', { effects: { shadows } })])).children!
  expect(styled).toMatchObject({ bottom: 80, effects: { dropShadow: [{ angle: 90, distance: { value: 20 } }] } })
  const [baked] = (await exported([box('a', { effects: { shadows } })], false)).children!
  expect([baked!.bottom! >= 100, baked!.effects, baked!.vectorMask]).toEqual([true, undefined, undefined])
})

it('makes folders of groups and frames, with masks, cut edges and clipped gradient maps', async () => {
  const mask = { ...createMask('shape', 'Mask', { shapeSource: { layerId: 'source', useStroke: false } }), id: 'm' }
  const frame = createFrameLayer({ x: 200, y: 200, width: 60, height: 60, existingLayers: [] })
  const mapped = box('mapped', { parentId: 'group' })
  mapped.shape!.fills!.push(createFill('gradient-map'))
  const { children } = await exported([
    box('group', { type: 'group', shape: undefined, masks: [mask], opacity: 0.4 }),
    mapped,
    box('source', { width: 50, isMaskSourceFor: ['group'] }),
    { ...frame, fills: [createFill('color')] },
    box('framed', { parentId: frame.id }),
  ])
  const [group, , folder] = children!
  // The slide doesn't fade groups, and blends what lies in them with what lies below.
  expect([group!.opacity, group!.blendMode, folder!.blendMode]).toEqual([1, 'pass through', 'normal'])
  expect(group!.children).toMatchObject([
    { right: 120 },
    { name: 'mapped gradient map', clipping: true, adjustment: { type: 'gradient map' } },
  ])
  expect(colorAt(group!.children![0]!, 80, 25)).toEqual([255, 0, 0, 255])
  expect([40, 100].map((x) => colorAt(group!.mask!, x, 50)[0])).toEqual([255, 0])
  expect(folder!.children!.map(boundsOf)).toEqual([
    [200, 200, 260, 260],
    [220, 230, 260, 260],
  ])
})
