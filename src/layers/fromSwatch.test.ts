import { expect, it } from 'vitest'
import { createFill } from '../fills/createFill.ts'
import type { SwatchKind } from '../fills/swatchRef.ts'
import { createShapeLayer } from './factories.ts'
import { buildNewLayerFromAsset } from './fromSwatch.ts'
import { getLayerMediaSource } from './layerMedia.ts'

const swatch = (kind: string, value: unknown = {}) => ({ id: 's', kind: kind as SwatchKind, value })
const options = { canvasCenter: { x: 500, y: 300 }, defaultSize: { width: 200, height: 100 } }
const own = { swatchId: 's', source: 'project' }

it.each<[string, unknown, number[], object]>([
  ['color', '#ff0000', [400, 250, 200, 100], { shape: { fills: [{ color: '#ff0000', colorRef: own }] } }],
  ['font', { family: 'Inter' }, [300, 270, 400, 60], { text: { fontFamily: 'Inter', fontFamilyRef: own } }],
  ['shape-style', {}, [400, 250, 200, 100], { shape: { fills: [{ color: '#888' }] } }],
  ['text-style', {}, [400, 250, 200, 100], { text: { fontFamily: 'sans-serif', fontSize: 48, lineHeight: 1.2 } }],
  ['vector-style', { stroke: { width: 3 } }, [450, 250, 100, 100], { vector: { strokeWidth: 3 } }],
  ['media', {}, [400, 250, 200, 100], { shape: { fills: [{ image: { assetRef: own, fit: 'cover' } }] } }],
])('makes a layer from a %s swatch around the point', (kind, value, place, content) => {
  const layer = buildNewLayerFromAsset(swatch(kind, value), options)
  expect([layer.x, layer.y, layer.width, layer.height]).toEqual(place)
  expect(layer).toMatchObject(content)
})

it('names the brand of a swatch, shares nothing with it, and refuses what it can not make', () => {
  const value = { fills: [createFill('color')] }
  const [layer, branded] = [
    buildNewLayerFromAsset(swatch('shape-style', value), options),
    buildNewLayerFromAsset(swatch('color'), { ...options, brandId: 'b' }),
  ]
  expect(layer.shape!.fills![0]!.id).not.toBe(value.fills[0]!.id)
  expect(branded.shape!.fills![0]!.colorRef).toEqual({ swatchId: 's', source: 'brand', brandId: 'b' })
  expect(() => buildNewLayerFromAsset(swatch('marks'), options)).toThrow('kind "marks" not yet supported')
  expect(() => buildNewLayerFromAsset(swatch('video-style'), options)).toThrow(/no video/)
})

it('finds the medium that a layer shows', () => {
  const image = (src: string, visible: boolean) => createFill('image', { image: { src }, visible })
  const video = createFill('video', { video: { src: 'c.mp4' } })
  const showing = (fills: ReturnType<typeof createFill>[]) =>
    getLayerMediaSource({ ...createShapeLayer(0, 0, 'rect'), shape: { type: 'rect', fills } })
  expect(showing([image('a', false), image('b', true)])).toEqual({ kind: 'image', src: 'b' })
  expect(showing([image('a', false), video])).toEqual({ kind: 'video', src: 'c.mp4' })
  expect(showing([])).toBeNull()
})
