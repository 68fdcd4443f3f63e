import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { rendererPorts } from '../../renderer/ports.ts'
import { createFramePresenter, type FramePresenterOptions } from './framePresenter.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** A page with 60 frames a second, of which only those asked for run. */
function startPage(options: Partial<FramePresenterOptions> = {}) {
  const state = { revision: 0, motion: 0, canPaint: true, isHidden: false, frames: 0, paints: [] as number[] }
  const now = () => performance.now()
  const presenter = createFramePresenter({
    present() {
      if (state.canPaint) state.paints.push(now())
      return state.canPaint
    },
    getFrameRevision: () => state.revision,
    motionTick: () => state.motion,
    isHidden: () => state.isHidden,
    now,
    requestFrame(run) {
      state.frames++
      return setTimeout(run, 1000 / 60 - (now() % (1000 / 60)) || 1000 / 60) as unknown as number
    },
    cancelFrame: (frame) => clearTimeout(frame),
    ...options,
  })
  presenter.start()
  return { state, presenter }
}

it('paints what changed, and takes no frame while nothing does', () => {
  const { state, presenter } = startPage()
  vi.advanceTimersByTime(500)
  state.frames = 0
  vi.advanceTimersByTime(5000)
  expect([state.paints.length, state.frames]).toEqual([0, 0])
  state.revision++
  vi.advanceTimersByTime(1100)
  expect(state.paints).toHaveLength(1)
  presenter.markDirty()
  vi.advanceTimersByTime(34)
  expect(state.paints).toHaveLength(2)
  presenter.stop()
  state.frames = 0
  presenter.markDirty()
  vi.advanceTimersByTime(5000)
  expect([state.paints.length, state.frames]).toEqual([2, 0])
})

it('holds a slower rate, but for what moves', () => {
  const { state } = startPage({ targetFps: 20 })
  const run = (change: () => void) => {
    state.paints = []
    for (let frame = 0; frame < 60; frame++) {
      change()
      vi.advanceTimersByTime(1000 / 60)
    }
    return state.paints.length
  }
  expect(run(() => state.revision++)).toBeLessThanOrEqual(20)
  expect(run(() => state.motion++)).toBeGreaterThan(50)
})

it('tries again until a change is painted, and tells how long it waited', () => {
  const record = vi.spyOn(rendererPorts.health, 'record')
  const { state, presenter } = startPage()
  state.canPaint = false
  presenter.markDirty()
  vi.advanceTimersByTime(300)
  state.canPaint = true
  vi.advanceTimersByTime(40)
  expect(state.paints).toHaveLength(1)
  expect(record).toHaveBeenCalledExactlyOnceWith('present.stall', { gapMs: expect.closeTo(300, -2) })
})

it('paints a heartbeat for whoever captures the window, hidden or not', () => {
  const { state } = startPage({ alwaysPresent: true, isHidden: () => true })
  vi.advanceTimersByTime(5100)
  expect(state.paints.length).toBeGreaterThanOrEqual(5)
  expect(state.paints.length).toBeLessThanOrEqual(6)
})

it('leaves the pace to an output card that keeps up, and takes it back when the card falls silent', () => {
  const times: number[] = []
  const backgrounds = { tick: (time: number) => times.push(time), getRevision: () => times.length }
  const { state, presenter } = startPage({
    alwaysPresent: true,
    targetFps: 50,
    generativeAnimator: () => backgrounds as never,
  })
  const tickFor = (count: number, everyMs: number) => {
    for (let tick = 0; tick < count; tick++) {
      vi.advanceTimersByTime(everyMs)
      presenter.externalTick()
    }
    return presenter.readTickDiagnostics()
  }
  expect(tickFor(20, 100)).toMatchObject({ accepted: 0, rejected: 20 })
  tickFor(100, 20)
  state.paints.length = times.length = 0
  const { presents } = tickFor(10, 20)
  expect([presents.map(({ outcome }) => outcome), state.paints.length]).toEqual([Array(10).fill('presented'), 10])
  expect(times.at(-1)! - times[0]!).toBeCloseTo(0.18, 2)
  expect(presenter.readTickDiagnostics().presents).toEqual([])
  vi.advanceTimersByTime(1100)
  expect([state.paints.length > 60, presenter.getDiag().externalDriving]).toEqual([true, false])
})
