import { afterEach, expect, it, vi } from 'vitest'
import type { Layer } from '../../layers/layer.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import type { RenderEngine } from '../../renderer/engine/RenderEngine.ts'
import { rendererPorts } from '../../renderer/ports.ts'
import type { EngineScene } from './engineScene.ts'
import { createSceneTransitionDriver } from './sceneTransitionDriver.ts'
import { TransitionController } from './TransitionController.ts'
import { createTransitionGate } from './transitionGate.ts'

/** A scene that remembers what it was last told. */
function fakeScene() {
  const last = { overlay: null as unknown, mix: null as unknown, pose: null as unknown, slide: null as unknown }
  const excluded: string[][] = []
  const rendered: (readonly Layer[])[] = []
  const scene: EngineScene = {
    render: async (layers, paint) => {
      rendered.push(layers)
      await Promise.resolve()
      paint?.()
    },
    captureFrameSnapshot: (ids) => {
      excluded.push([...(ids ?? [])])
      return {} as never
    },
    setTransitionOverlay: (frame) => void (last.overlay = frame),
    setTransitionOverlayTtl: () => last.overlay !== null,
    setTransitionOverlayState: (pose) => void (last.pose = pose),
    setSlideMotion: (pose) => void (last.slide = pose),
    setTransitionMix: (mix) => void (last.mix = mix),
    liveCarryLayerIds: () => new Set(),
    beginLiveCarry: () => {},
  }
  return { scene, last, excluded, rendered }
}
const clock = () => {
  const time = { now: 1000 }
  return { time, now: () => time.now }
}
const stage = { width: 1000, height: 500 }

afterEach(() => vi.restoreAllMocks())

it('moves both pictures of a push by one stage, and mixes without a dip', () => {
  const { scene, last, excluded } = fakeScene()
  const { time, now } = clock()
  const controller = new TransitionController({ engine: scene, now })
  const excludeSnapshotLayerIds = new Set(['video'])
  controller.beginTransition({ preset: 'push-left', durationMs: 400, stage, easing: 'linear', excludeSnapshotLayerIds })
  expect(excluded).toEqual([['video']])
  controller.tick((time.now += 100))
  expect([last.mix, last.pose, last.slide]).toMatchObject([null, { dx: -250 }, { dx: 750 }])
  controller.beginTransition({ preset: 'dissolve', durationMs: 400, stage, excludeSnapshotLayerIds })
  expect(excluded).toEqual([['video'], []])
  controller.tick((time.now += 100))
  expect(last.mix).toEqual({ incoming: 0.25, outgoing: 0.75 })
  controller.tick((time.now += 300))
  expect([controller.isTransitioning(), last.overlay, last.mix, last.slide]).toEqual([false, null, null, null])
})

it('shrinks and darkens what recedes, and goes back with the direction', () => {
  const { scene, last } = fakeScene()
  const { time, now } = clock()
  const controller = new TransitionController({ engine: scene, now })
  controller.beginTransition({ preset: 'swipe', durationMs: 100, stage, direction: -1 })
  controller.step(time.now + 99.999)
  expect(last.pose).toMatchObject({
    scale: expect.closeTo(0.92, 3),
    dx: expect.closeTo(250, 1),
    dim: expect.closeTo(0.5, 3),
  })
  controller.beginTransition({ preset: 'swipe', durationMs: 100, stage, recedeDim: false })
  expect(last.pose).not.toHaveProperty('dim')
})

it('zooms on after the change up to a limit, and from there over a cleared output', () => {
  const { scene, last } = fakeScene()
  const { time, now } = clock()
  const controller = new TransitionController({ engine: scene, now })
  const zoom = { preset: 'zoom-cross', durationMs: 100, ambient: 'forward-zoom', ambientRatePerSec: 0.05 }
  controller.beginTransition(zoom)
  controller.tick((time.now += 2000))
  controller.tick((time.now += 20))
  expect(last.slide).toMatchObject({ scale: expect.closeTo(1.101, 3) })
  controller.beginTransition({ ...zoom, preset: 'cut', carryAmbientScale: true })
  expect(last.slide).toMatchObject({ scale: expect.closeTo(1.101, 3) })
  controller.tick((time.now += 60_000))
  expect(last.slide).toMatchObject({ scale: 1.15 })
  // Such a slide may stay for a whole sermon.
  const painted = controller.getRevision()
  expect(controller.tick((time.now += 20))).toBe(painted)
})

it('does not push a slide in beside an old picture that is gone', () => {
  const { scene, last } = fakeScene()
  const controller = new TransitionController({ engine: scene, now: clock().now })
  const capture = controller.prepareCapture({ preset: 'push-up', durationMs: 400, stage })
  last.overlay = null
  controller.commitClock(capture)
  expect([controller.isTransitioning(), last.slide]).toEqual([false, null])
})

const state = (slideKey: string, more: Partial<SlideRenderState> = {}) =>
  ({
    slideKey,
    layers: [],
    ...stage,
    motion: { preset: 'dissolve', durationMs: 400 },
    ...more,
  }) as unknown as SlideRenderState

it('runs one transition for each new slide, and none for a picture that was overtaken', () => {
  const { scene, last, excluded } = fakeScene()
  const engine = { ...scene, persistingMediaLayerIds: () => new Set<string>() } as unknown as RenderEngine
  const gate = createTransitionGate({ current: engine }, undefined, { now: clock().now })
  gate.onBeforeRender(state('a'))()
  gate.onBeforeRender(state('a', { layers: [{} as Layer] }))()
  expect(excluded).toHaveLength(0)
  const overtaken = gate.onBeforeRender(state('b'))
  const shown = gate.onBeforeRender(state('c'))
  overtaken()
  expect(gate.isTransitioning()).toBe(false)
  shown()
  expect([gate.isTransitioning(), last.mix]).toEqual([true, { incoming: 0, outgoing: 1 }])
})

const fakeEngine = () =>
  ({ ...fakeScene().scene, persistingMediaLayerIds: () => new Set<string>() }) as unknown as RenderEngine

const clip = (id: string, video = {}) =>
  ({
    id,
    fills: [{ id: `${id}-fill`, type: 'video', visible: true, video: { src: id, ...video } }],
  }) as unknown as Layer

it('starts the clips of a cue once, and rewinds the old ones when nobody sees them', () => {
  const calls: string[] = []
  const log = (name: string) => (id: unknown, at?: unknown) => void calls.push([name, id, at].flat().join(' ').trim())
  vi.spyOn(rendererPorts.video, 'play').mockImplementation(log('play'))
  vi.spyOn(rendererPorts.video, 'pause').mockImplementation(log('pause'))
  vi.spyOn(rendererPorts.video, 'seek').mockImplementation(log('seek'))
  vi.spyOn(rendererPorts.video, 'peekVideo').mockImplementation((id) => ({ id }) as never)
  const { time, now } = clock()
  const gate = createTransitionGate({ current: null }, undefined, { now })
  const held = clip('held', { manualStart: true, posterTime: 9, endTime: 5 })
  gate.onBeforeRender(state('a', { cueAt: 1, layers: [clip('a'), clip('both'), held] }))()
  gate.onBeforeRender(state('a', { cueAt: 1, layers: [clip('a')] }))()
  const parked = ['pause a-fill', 'pause both-fill', 'pause held-fill', 'seek held-fill 5']
  expect(calls).toEqual([...parked, 'play a-fill', 'play both-fill', 'pause held-fill', 'seek held-fill 5'])
  gate.onBeforeRender(state('b', { cueAt: 2, layers: [clip('both')] }))()
  calls.length = 0
  gate.motionTick(time.now + 500)
  expect(calls).toEqual([])
  gate.motionTick(time.now + 1500)
  expect(calls).toEqual(['pause a-fill', 'pause held-fill', 'seek held-fill 5'])

  // Another output of the same window is held, and goes on showing it.
  vi.spyOn(rendererPorts.video, 'isOnGlass').mockReturnValue(true)
  gate.onBeforeRender(state('c', { cueAt: 3 }))()
  calls.length = 0
  gate.motionTick(time.now + 1500)
  expect(calls).toEqual([])
})

it('begins a clip anew when its slide is pressed again after a clear, and none that was cleared before it came', () => {
  const calls: string[] = []
  const log = (name: string) => (id: unknown) => void calls.push(`${name} ${[id].flat().join()}`)
  for (const name of ['play', 'pause', 'seekVideosToStart'] as const)
    vi.spyOn(rendererPorts.video, name).mockImplementation(log(name))
  vi.spyOn(rendererPorts.video, 'peekVideo').mockImplementation((id) => ({ id }) as never)
  const gate = createTransitionGate({ current: fakeEngine() }, undefined, { now: clock().now })
  const pressed = (cueAt: number) => state('song:clip', { cueAt, layers: [clip('a')] })
  gate.onBeforeRender(pressed(1))()
  gate.onBeforeRender(state('song:cleared'))()
  calls.length = 0
  const late = gate.onBeforeRender(pressed(2))
  expect(calls).toEqual(['pause a-fill', 'seekVideosToStart a-fill'])
  gate.onBeforeRender(state('song:cleared'))()
  late()
  expect(calls).not.toContain('play a-fill')
})

it('leaves a background that has ended as it is behind the next words, and plays it again with its own slide', () => {
  const play = vi.spyOn(rendererPorts.video, 'play').mockReturnValue()
  vi.spyOn(rendererPorts.video, 'peekVideo').mockReturnValue({ ended: true } as HTMLVideoElement)
  const gate = createTransitionGate({ current: fakeEngine() }, undefined, { now: clock().now })
  const layers = [{ ...clip('countdown'), tier: 'background' } as Layer]
  const press = (key: string, cueAt: number, more: Partial<SlideRenderState> = {}) => {
    play.mockClear()
    gate.onBeforeRender(state(key, { cueAt, layers, ...more }))()
    return play.mock.calls.length
  }
  expect([press('own', 1), press('words', 2, { keepsBackground: true }), press('own', 3)]).toEqual([1, 0, 1])
})

it.each(['the slide was pressed twice', 'the output joined in the middle of it'])(
  'lets a moving background go on when %s',
  (reason) => {
    const calls: string[] = []
    const log = (name: string) => (id: unknown) => void calls.push(`${name} ${[id].flat().join()}`)
    for (const name of ['play', 'pause', 'seek', 'seekVideosToStart'] as const)
      vi.spyOn(rendererPorts.video, name).mockImplementation(log(name))
    vi.spyOn(rendererPorts.video, 'isFillPlaying').mockReturnValue(true)
    const elements: Record<string, object> = {}
    vi.spyOn(rendererPorts.video, 'peekVideo').mockImplementation((id) => (elements[id] ??= {}) as never)
    const gate = createTransitionGate({ current: fakeEngine() }, undefined, { now: clock().now })
    const layers = [{ ...clip('sea'), tier: 'background' }, clip('words')] as Layer[]
    const joins = reason.includes('joined')
    gate.onBeforeRender(state('a', { cueAt: 1, layers, ...(joins && { isJoined: true }) }))()
    if (joins) expect(calls).toEqual([])
    calls.length = 0
    gate.onBeforeRender(state(joins ? 'b' : 'a', { cueAt: 2, layers }))()
    expect(calls.filter((call) => call.includes('sea'))).toEqual([])
    expect(calls.includes('seekVideosToStart words-fill')).toBe(!joins)
  },
)

it('goes back to the layers before when a hand lets go too early', async () => {
  const { scene, last, rendered } = fakeScene()
  const { time, now } = clock()
  const driver = createSceneTransitionDriver({ engine: scene, stageSize: () => stage, now })
  const [before, after] = [[clip('before')], [clip('after')]]
  void driver.apply(before, 'before')
  void driver.apply(before, 'before')
  expect(rendered).toEqual([before])
  await Promise.resolve()
  expect(driver.beginManual(after, 'after', { preset: 'push-left', durationMs: 400 })).toBe(true)
  driver.setProgress(0.4)
  await vi.waitFor(() => expect(last.pose).toMatchObject({ dx: -400 }), 10_000)
  const settled = driver.settle(false)
  driver.motionTick((time.now += 1000))
  await settled
  expect([driver.signature(), rendered.at(-1), last.overlay, driver.isManual()]).toEqual([
    'before',
    before,
    null,
    false,
  ])
  driver.beginManual(after, 'after', { preset: 'push-left', durationMs: 400 })
  const ends = driver.settle(true)
  await vi.waitFor(() => expect(last.pose).toMatchObject({ dx: -0 }), 10_000)
  driver.motionTick((time.now += 1000))
  await ends
  expect([driver.signature(), driver.isTransitioning()]).toEqual(['after', false])
})

it('begins the transition even when the render fails', async () => {
  const { scene } = fakeScene()
  const onAfterRender = vi.fn()
  const driver = createSceneTransitionDriver({
    engine: { ...scene, render: () => Promise.reject(new Error('no picture')) },
    stageSize: () => stage,
    initialSignature: '',
  })
  void driver.apply([], 'next', { preset: 'dissolve', durationMs: 300 }, { onAfterRender })
  await vi.waitFor(() => expect(onAfterRender).toHaveBeenCalledOnce(), 10_000)
  expect(driver.isTransitioning()).toBe(true)
})
