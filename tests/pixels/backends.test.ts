import { expect, it } from 'vitest'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import { RenderEngine } from '../../src/renderer/engine/RenderEngine.ts'
import { readPicture } from './picture.ts'

const size = { width: 320, height: 180 }
const box = { ...createShapeLayer(20, 30, 'rect', [], '#ff8000'), width: 100, height: 50 }
const words = { ...createTextLayer(160, 60, 'MMMM'), width: 150 }

async function draw(rendererPreference: 'webgl' | 'webgpu') {
  const engine = new RenderEngine()
  await engine.init({ ...size, resolution: 1, rendererPreference, surface: rendererPreference })
  await engine.render([box, words], { backgroundColor: '#102030', sourceCanvasSize: size })
  const picture = await readPicture(await engine.exportToBlob())
  const kind = engine.rendererKind
  await engine.destroy()
  return { kind, picture }
}

it('draws the same slide on WebGPU as on WebGL', async () => {
  // In this order: a WebGL renderer made first breaks a WebGPU one in the same page.
  const gpu = await draw('webgpu')
  const gl = await draw('webgl')
  expect([gpu.kind, gl.kind]).toEqual(['webgpu', 'webgl'])
  expect(gpu.picture.at(70, 55)).toEqual([255, 128, 0, 255])
  let different = 0
  for (let y = 0; y < size.height; y++)
    for (let x = 0; x < size.width; x++) {
      const [one, other] = [gpu.picture.at(x, y), gl.picture.at(x, y)]
      if (one.some((value, part) => Math.abs(value - other[part]!) > 24)) different++
    }
  expect(different / (size.width * size.height)).toBeLessThan(0.005)
})
