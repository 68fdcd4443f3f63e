import { expect, test } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import { outlineLayers } from '../../src/hooks/editorStore/outlineLayers.ts'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import type { Layer, ShapeRecord } from '../../src/layers/layer.ts'
import { createMask } from '../../src/layers/layerMasks.ts'
import { convertShapeToPath } from '../../src/layers/shapeConversion.ts'
import { buildTextOutlinePaths } from '../../src/renderer/text/outlines.ts'
import { ensureFontReady } from '../../src/services/fonts/fontReadiness.ts'
import { googleFontSettings } from '../../src/services/fonts/googleFonts.ts'
import { applyStyleToRange, buildStructuredText } from '../../src/text/structuredText.ts'
import { near, renderPng } from './picture.ts'

googleFontSettings.isEnabled = false
const size = { width: 320, height: 180 }
const box = { id: 'a', x: 20, y: 40, width: 280, height: 100 }
const ground = { ...createShapeLayer(100, 20, 'rect', [], '#00ff00'), zIndex: 0 }

const stripes = (() => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 64, height: 64 })
  const pen = canvas.getContext('2d')!
  pen.fillStyle = '#ff0000'
  pen.fillRect(0, 0, 64, 64)
  pen.fillStyle = '#ffffff'
  pen.fillRect(20, 0, 20, 64)
  return canvas.toDataURL()
})()
const fills = [createFill('image', { image: { src: stripes, fit: 'cover' } })]
const paint = createFill('color', { color: '#0000ff' })
const strokes = [{ id: 's', enabled: true, opacity: 1, width: 8, offset: 0, dash: null, paint }]
const shape = (record: ShapeRecord) => (look: Partial<Layer>) => {
  const layer: Layer = { ...createShapeLayer(0, 0, 'rect'), ...box, ...look, shape: { ...record, fills, strokes } }
  const { converted, added } = convertShapeToPath(layer, [layer])!
  return { layer, result: [converted, ...added] }
}
const text = (look: Partial<Layer>) => {
  const made = createTextLayer(0, 0, 'HMH MH')
  const structuredText = applyStyleToRange(buildStructuredText('HMH MH'), { start: 4, end: 6 }, { fill: '#ff0000' })
  const layer: Layer = { ...made, ...box, ...look, text: { ...made.text!, fontSize: 60, structuredText } }
  const outlines = buildTextOutlinePaths(layer, undefined, (_reference, literal) => literal)!
  return { layer, result: outlineLayers(layer, outlines, [layer]) }
}

const stroke = { id: 's', timestamp: 0, brushSize: 60, brushHardness: 1, opacity: 1, mode: 'hide' as const }
const brushSource = {
  base: 'reveal' as const,
  originalBounds: { width: 280, height: 100 },
  strokes: [{ ...stroke, points: [90, 0, 90, 100] }],
}
const looks: Record<string, Partial<Layer>> = {
  turned: { rotation: 20, flipX: true },
  faded: { opacity: 0.5 },
  blended: { blendMode: 'difference' },
  masked: { masks: [{ id: 'm', ...createMask('brush', 'm', { brushSource }) }] },
  bent: { distort: { tr: { x: 0, y: 0.4 } } },
}

test.each([
  ['a star', shape({ type: 'star' })],
  ['a part of a circle, whose stroke is a path of its own', shape({ type: 'circle', trimEnd: 0.7 })],
  ['a text in two colours', text],
])('%s looks the same as paths', async (_name, convert) => {
  await ensureFontReady('Arial', 400, 'normal')
  for (const [name, look] of Object.entries(looks)) {
    const { layer, result } = convert(look)
    const draw = (...layers: Layer[]) => renderPng([ground, ...layers], size, { backgroundColor: '#000000' })
    const [before, after] = [await draw(layer), await draw(...result)]
    let other = 0
    for (let y = 0; y < size.height; y++)
      for (let x = 0; x < size.width; x++) if (!near(before.at(x, y), after.at(x, y), 70)) other++
    // Edges may be smoothed otherwise.
    expect(other, name).toBeLessThan(200)
  }
})

test('a cropped picture shows the part that its crop leaves', async () => {
  const crop = { originalBounds: { width: 280, height: 100 }, cropOrigin: { x: 90, y: 0 } }
  const image = { src: stripes, fit: 'fill' }
  const shapeOf = (placement: object): ShapeRecord => ({
    type: 'rect',
    fills: [createFill('image', { image: { ...image, ...placement } })],
  })
  for (const placement of [{}, { transform: { cx: 140, cy: 50, scaleX: 280 / 64, scaleY: 100 / 64, rotation: 0 } }]) {
    const layer: Layer = { ...createShapeLayer(0, 0, 'rect'), ...box, ...crop, width: 80, shape: shapeOf(placement) }
    const picture = await renderPng([layer], size, { backgroundColor: '#000000' })
    // The white stripe lies from 88 to 175 of 280.
    expect(near(picture.at(24, 90), [255, 255, 255])).toBe(true)
    expect(near(picture.at(96, 90), [255, 255, 255])).toBe(true)
  }
})
