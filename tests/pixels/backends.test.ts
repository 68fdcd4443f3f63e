import { expect, it } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import { RenderEngine } from '../../src/renderer/engine/RenderEngine.ts'
import { ensureFontReady } from '../../src/services/fonts/fontReadiness.ts'
import { readPicture } from './picture.ts'

function halfPicture(): string {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: 40, height: 20 })
  const pen = canvas.getContext('2d')!
  pen.fillStyle = '#ffffff'
  pen.fillRect(0, 0, 40, 20)
  return canvas.toDataURL()
}

const size = { width: 320, height: 180 }
const box = { ...createShapeLayer(20, 30, 'rect', [], '#ff8000'), width: 100, height: 50 }
const words = { ...createTextLayer(160, 60, 'MMMM'), width: 150 }

const fills = [
  createFill('image', { image: { src: halfPicture(), fit: 'contain' } }),
  createFill('color', { color: '#0080ff', blendMode: 'multiply' }),
]
const cut = { ...createShapeLayer(20, 100, 'rect', []), width: 60, height: 60 }
const stack = { ...cut, shape: { ...cut.shape!, fills } }

async function draw(rendererPreference: 'webgl' | 'webgpu') {
  const engine = new RenderEngine()
  await engine.init({ ...size, resolution: 1, rendererPreference, surface: rendererPreference })
  await engine.render([box, words, stack], { backgroundColor: '#102030', sourceCanvasSize: size })
  const picture = await readPicture(await engine.exportToBlob())
  const kind = engine.rendererKind
  await engine.destroy()
  return { kind, picture }
}

it('draws the same slide on WebGPU as on WebGL', async () => {
  // Else the first would draw its words before their font has come.
  await ensureFontReady(words.text!.fontFamily)
  // In this order: a WebGL renderer made first breaks a WebGPU one in the same page.
  const gpu = await draw('webgpu')
  const gl = await draw('webgl')
  expect([gpu.kind, gl.kind]).toEqual(['webgpu', 'webgl'])
  expect(gpu.picture.at(70, 55)).toEqual([255, 128, 0, 255])
  expect([gpu.picture.at(50, 130), gpu.picture.at(50, 105)]).toEqual([
    [0, 128, 255, 255],
    [16, 32, 48, 255],
  ])
  let different = 0
  for (let y = 0; y < size.height; y++)
    for (let x = 0; x < size.width; x++) {
      const [one, other] = [gpu.picture.at(x, y), gl.picture.at(x, y)]
      if (one.some((value, part) => Math.abs(value - other[part]!) > 24)) different++
    }
  expect(different / (size.width * size.height)).toBeLessThan(0.005)
})
