import { expect, it, vi } from 'vitest'
import { createFill } from '../../src/fills/createFill.ts'
import { createMotionFillProps } from '../../src/fills/fillMenu.ts'
import { createShapeLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import type { SlideRenderState } from '../../src/layers/renderState.ts'
import { cutTransition } from '../../src/motion/resolved.ts'
import { resolveSlideTransition } from '../../src/motion/resolveTransition.ts'
import { before, frame, startOutput } from './output.ts'

const withoutWebGl = ([kind, options]: unknown[]) => [String(kind).includes('webgl') ? 'none' : kind, options]
before(HTMLCanvasElement.prototype, 'getContext', withoutWebGl)
const getContext = Reflect.get(OffscreenCanvas.prototype, 'getContext')
Object.assign(OffscreenCanvas.prototype, {
  getContext(this: OffscreenCanvas, kind: string, options: object) {
    return kind.includes('webgl') ? null : Reflect.apply(getContext, this, [kind, options])
  },
})
Object.defineProperty(navigator, 'gpu', { value: undefined })

const size = { width: 160, height: 90 }
const change = (type: string) => resolveSlideTransition({ globalDefault: { type, durationMs: 1500 } })
const slide = (backgroundColor: string, layers: Layer[] = []): SlideRenderState => ({
  ...size,
  layers,
  backgroundColor,
  backgroundEnabled: true,
  backgroundUrl: null,
  slideKey: backgroundColor,
  motion: change('dissolve'),
  backgroundMotion: cutTransition,
})

it('dissolves and fades to black without WebGL, says what it draws with, and gives a background its colours', async () => {
  const logged = vi.spyOn(console, 'info')
  const { states, at } = await startOutput(slide('#ff0000'))
  expect(logged).toHaveBeenCalledWith('[RenderEngine] output draws with canvas (no WebGL)')
  states.set(slide('#0000ff'))
  const film = [at(80, 45)]
  while (film.at(-1)![2] < 255) film.push(await frame().then(() => at(80, 45)))
  expect(film.some(([red]) => red > 30 && red < 225)).toBe(true)
  expect(film.filter(([red, , blue, alpha]) => Math.abs(red + blue - 255) > 6 || alpha < 250)).toEqual([])
  const fills = [createFill('video', createMotionFillProps({ generator: 'aurora', colors: [{ color: '#00ff00' }] }))]
  states.set(slide('#000000', [{ ...createShapeLayer(0, 0, 'rect'), ...size, shape: { type: 'rect', fills } }]))
  await expect.poll(() => at(80, 45)).toEqual([0, 255, 0, 255])
  states.set({ ...slide('#ff0000'), motion: change('fade-black') })
  const fade = [at(80, 45)]
  while (fade.at(-1)![0] < 255) fade.push(await frame().then(() => at(80, 45)))
  expect(fade.some((color) => Math.max(...color.slice(0, 3)) < 60)).toBe(true)
  expect(fade.filter(([red, green, , alpha]) => Math.min(red, green) > 0 || alpha < 250)).toEqual([])
})
