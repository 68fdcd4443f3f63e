import { onTestFinished } from 'vitest'
import type { SlideRenderState } from '../../src/layers/renderState.ts'
import { createLiveRenderer, type LiveRendererOptions } from '../../src/presenting/output/liveRenderer.ts'
import { createRenderStates } from '../../src/presenting/output/renderStates.ts'
import type { Rgba } from './picture.ts'

export const frame = () => new Promise((resolve) => requestAnimationFrame(resolve))
export const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

/** Changes what reaches a method of all objects of a kind. */
export function before(owner: object, name: string, change: (values: unknown[]) => unknown[]): void {
  const methods = owner as Record<string, (...values: unknown[]) => unknown>
  const method = methods[name]!
  methods[name] = function (this: unknown, ...values) {
    return Reflect.apply(method, this, change(values))
  }
}
// Else a canvas can be read only in the very moment in which it was painted.
const readable = ([kind, options]: unknown[]) => [kind, { ...(options as object), preserveDrawingBuffer: true }]
before(HTMLCanvasElement.prototype, 'getContext', readable)

/** An output as its window has it, until the test is over. */
export async function startOutput(first: SlideRenderState | null, options: Partial<LiveRendererOptions> = {}) {
  const element = document.body.appendChild(document.createElement('div'))
  const states = createRenderStates(first)
  const renderer = createLiveRenderer({ states, element, resolution: 1, fps: 60, ...options })
  onTestFinished(async () => {
    await renderer.stop()
    element.remove()
  })
  await renderer.start()
  const pen = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!
  const at = (x: number, y: number): Rgba => {
    pen.clearRect(0, 0, 1, 1)
    // The canvas on top is what the room sees.
    const canvas = [...element.querySelectorAll('canvas')].at(-1)!
    pen.drawImage(canvas, x, y, 1, 1, 0, 0, 1, 1)
    return [...pen.getImageData(0, 0, 1, 1).data] as Rgba
  }
  return { element, states, renderer, at }
}
