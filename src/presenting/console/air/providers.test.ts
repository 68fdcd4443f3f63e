import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { findProvider, runMacro, saveMacros } from '../../../services/providers/index.ts'
import { deckOf, layerOf, screens, startConsole } from '../consoleFixture.ts'
import { ovcLoadActivePresentation } from '../deck/deck.ts'
import { ovcHoldDestination } from '../outputs/destinations.ts'
import { ovcActivateSlide } from './activation.ts'

vi.mock('../../../services/app/settingsFiles.ts', () => ({
  readSettingsFile: async () => null,
  writeSettingsFile: async () => {},
}))
const { getState, setState } = useEditorStore
const bound = (template: string, fallback?: string) =>
  layerOf('bound', {
    type: 'text',
    text: { content: '', dataBinding: { enabled: true, template, fallback } },
  } as unknown as Layer)
const shown = () => screens.get('room')!.state.liveValues?.map(({ value }) => value)
const local = (actionId: string, options = {}) => ({ providerId: 'local', actionId, options })

beforeEach(async () => {
  setState({ localTimers: [] })
  startConsole()
  const deck = deckOf({
    timer: { layers: [bound('{timer.primary.display} {timer.primary.color}')] },
    ahead: { layers: [bound('{playback.next.name}')] },
    plain: {},
  })
  await ovcLoadActivePresentation(deck, { projectId: 'p', fileId: 'deck' })
  vi.useFakeTimers({ now: new Date(2026, 0, 4, 9, 0, 0, 400) })
})
afterEach(() => void vi.useRealTimers())

it('sends each second of a timer with the same cue and layers, and none to a held output', async () => {
  getState().ltStartTimer(getState().ltAddTimer({ durationMs: 62_000 }))
  await vi.advanceTimersByTimeAsync(1100)
  await ovcActivateSlide('timer')
  const first = screens.get('room')!.state
  expect(shown()).toEqual(['01:01', '#FFFFFF'])
  await vi.advanceTimersByTimeAsync(1000)
  expect(shown()).toEqual(['01:00', '#FFB020'])
  expect({ ...screens.get('room')!.state, liveValues: 0 }).toEqual({ ...first, liveValues: 0 })
  await ovcHoldDestination('room', 'hold')
  await vi.advanceTimersByTimeAsync(65_000)
  expect(shown()).toEqual(['01:00', '#FFB020'])
  await ovcHoldDestination('room', 'release')
  expect(shown()).toEqual(['-00:05', '#FF453A'])
})

it('does no work for a timer that no output shows, and tells of the next slide', async () => {
  getState().ltStartTimer(getState().ltAddTimer())
  await ovcActivateSlide('timer')
  await ovcActivateSlide('ahead')
  expect(shown()).toEqual(['plain'])
  const [variables, { posts }] = [findProvider('timer')!.variables, screens.get('room')!]
  await vi.advanceTimersByTimeAsync(5000)
  expect([findProvider('timer')!.variables === variables, screens.get('room')!.posts]).toEqual([true, posts])
})

it('has the timer of a countdown that was made on another computer', async () => {
  const deck = deckOf({ far: { layers: [bound('{timer.far.display}', '10:00')] } }, 'other')
  await ovcLoadActivePresentation(deck, { projectId: 'p', fileId: 'other' })
  await vi.advanceTimersByTimeAsync(0)
  expect(getState().localTimers).toMatchObject([{ id: 'far', kind: 'countdown', durationMs: 600_000 }])
})

it('runs a macro in order, past a step that fails, and ends its circle', async () => {
  const told = vi.spyOn(toastService, 'error').mockImplementation(() => {})
  const timer = getState().ltAddTimer()
  const actions = [
    local('clear', { target: 'all' }),
    { providerId: 'lights', actionId: 'scene', options: {} },
    local('wait', { ms: 500 }),
    local('run_macro', { macro: 'm' }),
    local('timer', { timer, op: 'toggle' }),
  ]
  await saveMacros([{ id: 'm', name: 'Start', actions }])
  await ovcActivateSlide('plain')
  const done = runMacro('m')
  await vi.advanceTimersByTimeAsync(400)
  expect([screens.get('room')!.state.layers, getState().localTimers[0]!.startedAt]).toEqual([[], null])
  await vi.advanceTimersByTimeAsync(2000)
  await done
  expect(getState().localTimers[0]!.startedAt).not.toBeNull()
  expect(told.mock.calls).toEqual([['"lights: scene" did not run. It is not available here.']])
})
