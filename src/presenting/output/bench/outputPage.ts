import { createShapeLayer, createTextLayer } from '../../../layers/factories.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { SlideRenderState } from '../../../layers/renderState.ts'
import { createLiveRenderer } from '../liveRenderer.ts'
import { createRenderStates } from '../renderStates.ts'

const size = { width: 1920, height: 1080 }
const dissolve = { preset: 'dissolve', durationMs: 500 }
const slide = (index: number): SlideRenderState => ({
  layers: [
    { ...createShapeLayer(0, 0, 'rect', [], index % 2 ? '#203040' : '#402030'), ...size, id: `ground-${index}` },
    ...['one', 'two', 'three', 'four'].map((word, line): Layer => ({
      ...createTextLayer(200, 200 + line * 150, `Slide ${index}, line ${word}`),
      id: `${word}-${index}`,
      width: 1500,
      zIndex: line + 2,
    })),
  ],
  backgroundColor: null,
  backgroundEnabled: false,
  backgroundUrl: null,
  ...size,
  slideKey: `slide-${index}`,
  motion: dissolve,
  backgroundMotion: dissolve,
})
const nextFrame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve))
const PERIOD_MS = 1000 / 60

/** The share of frames that came too late while a transition ran, in percent. */
async function lateFrames(): Promise<number> {
  const until = performance.now() + dissolve.durationMs
  let [shown, late, last] = [0, 0, await nextFrame()]
  while (last < until) {
    const now = await nextFrame()
    const missed = Math.round((now - last) / PERIOD_MS) - 1
    shown++
    late += Math.max(0, missed)
    last = now
  }
  return (100 * late) / Math.max(1, shown + late)
}

const middle = (values: number[]) => Math.round(values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!)

async function startOutput(resolution: number) {
  const element = document.body.appendChild(document.createElement('div'))
  element.style.cssText = 'position:fixed;inset:0'
  const states = createRenderStates(slide(0))
  let shown = () => {}
  const renderer = createLiveRenderer({ states, element, resolution, fps: 60, onShown: () => shown() })
  await renderer.start()
  return {
    show: (state: SlideRenderState) =>
      new Promise<void>((resolve) => {
        shown = resolve
        states.set(state)
      }),
    prewarm: (state: SlideRenderState) => renderer.prewarm(state),
    end: async () => {
      await renderer.stop()
      element.remove()
    },
  }
}

async function measureAt(resolution: number): Promise<Record<string, number>> {
  const { show, prewarm, end } = await startOutput(resolution)
  const clicks: number[] = []
  const prepared: number[] = []
  const late: number[] = []
  for (let index = 1; index <= 40; index++) {
    const isPrepared = index % 2 === 0
    const next = slide(index)
    if (isPrepared) await prewarm(next)
    const startedAt = performance.now()
    await show(next)
    ;(isPrepared ? prepared : clicks).push(performance.now() + PERIOD_MS - startedAt)
    late.push(await lateFrames())
  }
  await end()
  const name = `resolution ${resolution.toFixed(2)}`
  return {
    [`new slide to its first changed frame, ms, ${name}`]: middle(clicks),
    [`the same for a slide that was prepared, ms, ${name}`]: middle(prepared),
    [`late frames in a transition, %, ${name}`]: middle(late),
  }
}

type Measured = { gc?: () => void; performance: { memory?: { usedJSHeapSize: number } } }
function usedMegabytes(): number {
  const { gc, performance } = globalThis as unknown as Measured
  gc?.()
  return Math.round((performance.memory?.usedJSHeapSize ?? 0) / 1e5) / 10
}

/** What an evening of slides leaves behind. */
async function measureSoak(): Promise<Record<string, number>> {
  const { show, end } = await startOutput(0.1)
  const run = async (from: number, to: number) => {
    for (let index = from; index < to; index++) await show({ ...slide(index), motion: { ...dissolve, durationMs: 20 } })
    return usedMegabytes()
  }
  const before = await run(1, 100)
  const growth = (await run(100, 1100)) - before
  await end()
  return { 'script memory left by 1,000 slides, MB': growth }
}

/** What the room notices: how soon a click shows, and how evenly it moves. */
export const measureOutput = async (): Promise<Record<string, number>> => ({
  ...(await measureAt(1 / 3)),
  ...(await measureAt(1)),
  ...(await measureSoak()),
})
