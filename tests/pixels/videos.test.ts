import { afterEach, expect, it, vi } from 'vitest'
import type { VideoFill } from '../../src/fills/fill.ts'
import { createFill } from '../../src/fills/createFill.ts'
import { createShapeLayer } from '../../src/layers/factories.ts'
import type { Layer } from '../../src/layers/layer.ts'
import type { SlideRenderState } from '../../src/layers/renderState.ts'
import { RESIDENT_CLIPS } from '../../src/renderer/video/limits.ts'
import { videoManager } from '../../src/renderer/video/VideoManager.ts'
import { frame, startOutput } from './output.ts'
import type { Rgba } from './picture.ts'

/** Four seconds, of which each is brighter than the one before. */
const clipUrl = new URL('./clips/brighter.webm', import.meta.url).href
const size = { width: 320, height: 180 }
const patience = { timeout: 60_000 }
const cut = { preset: 'cut', durationMs: 0 }

const clipLayer = (id: string, video: Partial<VideoFill> = {}): Layer => {
  const fill = { ...createFill('video'), id: `${id}-fill`, video: { src: clipUrl, ...video } }
  const layer = createShapeLayer(0, 0, 'rect', [])
  return { ...layer, id, width: 320, height: 90, shape: { ...layer.shape!, fills: [fill] } }
}
let cueAt = 0
const slide = (key: string, layers: Layer[], more: Partial<SlideRenderState> = {}): SlideRenderState =>
  ({
    layers: [...layers, { ...createShapeLayer(0, 0, 'rect', [], '#0000ff'), id: `${key}-rest`, ...size, y: 90 }],
    ...size,
    backgroundEnabled: false,
    slideKey: key,
    cueAt: ++cueAt,
    motion: cut,
    ...more,
  }) as SlideRenderState

afterEach(() => videoManager.dispose())

/** The grey of the clip's middle in each frame, until it is as wanted. */
async function film(at: (x: number, y: number) => Rgba, isOver: (grey: number) => boolean): Promise<number[]> {
  const greys: number[] = []
  const until = performance.now() + patience.timeout
  do {
    await frame()
    greys.push(at(160, 45)[0])
    if (performance.now() > until) throw new Error(`It never came: ${greys.join()}`)
  } while (!isOver(greys.at(-1)!))
  return greys
}
const rises = (greys: number[]) => greys.every((grey, index) => index === 0 || grey >= greys[index - 1]! - 2)

it('starts a clip with its slide, from its first frame and without a dark one', async () => {
  const white = { ...createShapeLayer(0, 0, 'rect', [], '#ffffff'), ...size }
  const { states, at } = await startOutput(slide('white', [white]))
  states.set(slide('clip', [clipLayer('clip')]))
  await film(at, (grey) => grey < 255)
  const greys = [at(160, 45)[0], ...(await film(at, (grey) => grey > 110))]
  expect(Math.abs(greys[0]! - 40)).toBeLessThan(5)
  expect(rises(greys)).toBe(true)
})

it('goes on with a clip that the next slide shows too, and begins anew when its own slide comes again', async () => {
  const { states, at } = await startOutput(slide('one', [clipLayer('one')]))
  await film(at, (grey) => grey > 70)
  states.set(slide('two', [clipLayer('two')]))
  expect(rises(await film(at, (grey) => grey > 150))).toBe(true)
  expect(videoManager.diagnosticElements().map(({ fillId }) => fillId)).toEqual(['two-fill'])
  states.set(slide('two', [clipLayer('two')]))
  expect(rises((await film(at, (grey) => grey < 100)).slice(0, -1))).toBe(true)
})

const blue = [0, 0, 255, 255]

it('shows the rest of a slide whose clip is missing, and the clip once it is there', async () => {
  const { states, at } = await startOutput(slide('empty', []))
  const create = document.createElement.bind(document)
  vi.spyOn(document, 'createElement').mockImplementation((name: string) => {
    const element = create(name)
    const fail = () => queueMicrotask(() => element.dispatchEvent(new Event('error')))
    if (name === 'video') Object.defineProperty(element, 'src', { set: fail })
    return element
  })
  states.set(slide('clip', [clipLayer('clip'), { ...createShapeLayer(0, 0, 'rect', [], '#ff0000'), width: 40 }]))
  await expect.poll(() => at(20, 45), patience).toEqual([255, 0, 0, 255])
  expect([at(160, 45)[3], at(160, 135)]).toEqual([0, blue])
  vi.restoreAllMocks()
  await expect.poll(() => at(160, 45)[3], patience).toBe(255)
  await expect.poll(() => videoManager.isFillPlaying('clip-fill'), patience).toBe(true)
})

it('holds few decoders, however many clips were shown', async () => {
  const { states, at } = await startOutput(slide('empty', []))
  for (let index = 0; index < 12; index++) {
    states.set(slide(`${index}`, [clipLayer(`clip${index}`, { src: `${clipUrl}?copy=${index}` })]))
    await expect.poll(() => videoManager.isFillPlaying(`clip${index}-fill`), patience).toBe(true)
    expect(at(160, 135)).toEqual(blue)
  }
  await expect.poll(() => videoManager.diagnosticElements().length, patience).toBe(RESIDENT_CLIPS + 1)
  await expect
    .poll(() => videoManager.diagnosticElements().filter(({ element }) => !element.paused), patience)
    .toHaveLength(1)
})
