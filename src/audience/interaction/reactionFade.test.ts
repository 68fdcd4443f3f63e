import { afterEach, expect, it, vi } from 'vitest'
import { deckOf, screens, startConsole } from '../../presenting/console/consoleFixture.ts'
import { ovcLoadActivePresentation, ovcToggleOverlay } from '../../presenting/console/index.ts'
import { REACTION_OVERLAY_ID } from '../../presenting/console/forAudience/index.ts'
import { isReactionShown, ovcNoteReaction } from './reactionFade.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('fades a reaction out before it is gone, and begins anew with the next one', async () => {
  startConsole()
  vi.useFakeTimers()
  await ovcLoadActivePresentation(deckOf({ [REACTION_OVERLAY_ID]: { tier: 'overlay' } }))
  await ovcToggleOverlay(REACTION_OVERLAY_ID)
  const fading = () => screens.get('room')!.state.overlayLeave?.entries.map(({ slideId }) => slideId)
  const isGone = vi.fn()
  ovcNoteReaction(isGone)
  await vi.advanceTimersByTimeAsync(3100)
  expect([fading(), isReactionShown()]).toEqual([[REACTION_OVERLAY_ID], true])
  ovcNoteReaction(isGone)
  await vi.advanceTimersByTimeAsync(2900)
  expect([fading(), isGone.mock.calls.length]).toEqual([undefined, 0])
  await vi.advanceTimersByTimeAsync(1000)
  expect([fading(), isReactionShown(), isGone.mock.calls.length]).toEqual([undefined, false, 1])
})
