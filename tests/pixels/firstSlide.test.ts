import { expect, it } from 'vitest'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import { near, readPicture, renderPng, testEngine } from './picture.ts'

const size = { width: 320, height: 180 }
const box = { ...createShapeLayer(20, 30, 'rect', [], '#ff8000'), width: 100, height: 50 }
const words = { ...createTextLayer(160, 60, 'MMMM'), width: 150 }

it('draws a rectangle and a line of text where they lie', async () => {
  const picture = await renderPng([box, words], size, { backgroundColor: '#102030' })
  expect(picture.at(70, 55)).toEqual([255, 128, 0, 255])
  expect(near(picture.at(5, 5), [16, 32, 48, 255])).toBe(true)
  expect(near(picture.at(125, 55), [16, 32, 48, 255])).toBe(true)
  const inked = picture.share({ x: 160, y: 60, width: 110, height: 38 }, (pixel) => pixel[0] > 200)
  expect(inked).toBeGreaterThan(0.1)
  expect(inked).toBeLessThan(0.6)
})

it('leaves what is not painted transparent', async () => {
  expect((await renderPng([box], size)).at(5, 5)).toEqual([0, 0, 0, 0])
})

it('shows the same slide on its own surface', async () => {
  const engine = await testEngine()
  await engine.render([box, words], { backgroundColor: '#102030', sourceCanvasSize: size })
  expect(engine.present()).toBe(true)
  const picture = await readPicture(await engine.exportToBlob())
  expect(picture.at(70, 55)).toEqual([255, 128, 0, 255])
})
