import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { videoManager } from '../../../renderer/video/VideoManager.ts'
import { ovcActivateSlide } from './activation.ts'
import { startAutoAdvance } from './autoAdvance.ts'
import { planAutoAdvance } from './AutoAdvanceTimer.ts'
import { ovcClearSlide } from './clears.ts'
import { deckOf, layerOf, startConsole } from '../consoleFixture.ts'
import { ovcLoadActivePresentation } from '../deck/deck.ts'
import { advancePresentationTimers } from './presentationTimers.ts'

vi.mock('../program/liveOutput.ts', () => ({ ensureLiveOutputRenderer: async () => {} }))

const clip = (id: string, video: object) =>
  layerOf(id, { fills: [{ id: `${id}-fill`, type: 'video', visible: true, video }] as never })
const live = () => useEditorStore.getState().ovcLiveSlide?.slideId

beforeEach(() => void vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

it('runs a loop by itself: over overlays and lost clips, at each slide its own time, and until it is cleared', async () => {
  startConsole()
  let end = (_fillId: string) => {}
  vi.spyOn(videoManager, 'onEnded').mockImplementation((listener) => {
    end = listener
    return () => {}
  })
  startAutoAdvance()
  const deck = deckOf({
    one: {},
    two: { displayDurationMs: 500 },
    song: { tier: 'overlay' },
    film: { layers: [clip('film', { playbackMode: 'once' })], autoAdvance: { mode: 'afterVideo' } },
  })
  const presentationSettings = { mode: 'loop' as const, autoAdvance: { enabled: true, intervalMs: 2000 } }
  await ovcLoadActivePresentation({ ...deck, presentationSettings })
  const peekVideo = vi.spyOn(videoManager, 'peekVideo').mockReturnValue({} as HTMLVideoElement)
  await ovcActivateSlide('one')
  expect(useEditorStore.getState().ovcAutoAdvanceNextAt).toBe(Date.now() + 2000)
  await vi.advanceTimersByTimeAsync(2100)
  expect(live()).toBe('two')
  await vi.advanceTimersByTimeAsync(500)
  expect([live(), useEditorStore.getState().ovcAutoAdvanceNextAt]).toEqual(['film', null])
  await vi.advanceTimersByTimeAsync(60_000)
  end('another')
  expect(live()).toBe('film')
  end('film-fill')
  await vi.advanceTimersByTimeAsync(0)
  expect(live()).toBe('one')
  await ovcActivateSlide('film')
  peekVideo.mockReturnValue(null)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(live()).toBe('one')
  await ovcClearSlide()
  await vi.advanceTimersByTimeAsync(60_000)
  expect([live(), useEditorStore.getState().ovcAutoAdvanceNextAt]).toEqual([undefined, null])
})

it.each([
  [
    { currentIndex: 4, loopAtEnd: true },
    { action: 'advance', nextIndex: 0, delayMs: 8000 },
  ],
  [{ currentIndex: 4 }, { action: 'stop', nextIndex: 4, delayMs: 8000 }],
  [{ currentDwellMs: 500 }, { action: 'advance', nextIndex: 1, delayMs: 500 }],
  [{ slideCount: 1 }, null],
  [{ intervalMs: 0 }, null],
])('plans the next slide of %j', (more, plan) => {
  const input = { enabled: true, intervalMs: 8000, loopAtEnd: false, slideCount: 5, currentIndex: 0 }
  expect(planAutoAdvance({ ...input, ...more })).toEqual(plan)
})

it('keeps how long each item ran, and starts the clock of the new one', () => {
  const timers = { liveItemId: 'a', startedAt: 1000, frozen: { b: 70 }, triggerOrder: ['b', 'a'] }
  expect(advancePresentationTimers(timers, 'a', 6000)).toBe(null)
  const next = { liveItemId: 'b', startedAt: 6000, frozen: { a: 5000 }, triggerOrder: ['b', 'a'] }
  expect(advancePresentationTimers(timers, 'b', 6000)).toEqual(next)
})
