import { expect, it } from 'vitest'
import type { PresentationSettings } from './records.ts'
import {
  advanceByItself,
  normalizePresentationSettings,
  patchPresentationSettings,
  resolveAttendeeBrowseMode,
} from './presentationSettings.ts'

it.each([
  [{ loop: true }, { mode: 'loop', loopAtEnd: true }],
  [
    { mode: 'normal', loop: true },
    { mode: 'normal', loopAtEnd: false },
  ],
  [{ mode: 'trivia', trivia: { scoring: 'flat' } }, { trivia: { scoring: 'flat', basePoints: 1000 } }],
  [{ backgroundEnabled: false }, { backgroundEnabled: false }],
] as const)('reads the settings %j', (stored, expected) => {
  expect(normalizePresentationSettings({ ...stored })).toMatchObject(expected)
})
it('leaves out settings that say nothing', () => {
  const settings = normalizePresentationSettings({ keepLiveVideoPlaying: false, layers: {} })
  expect(Object.keys(settings)).toEqual(['mode', 'autoAdvance', 'loopAtEnd'])
})

it.each([
  ['as it was before', {}, {}, false],
  ['off, though it had been so stored', { loopAtEnd: false }, {}, false],
  ['on, where a person wanted it before', { loopAtEnd: true }, {}, true],
  ['on, where a person chose it meanwhile', {}, { loopAtEnd: true }, true],
] as const)(
  'starts again after the last slide while it advances by itself, then: %s',
  (_case, stored, meanwhile, then) => {
    const turn = (settings: PresentationSettings, isOn: boolean) =>
      patchPresentationSettings(settings, advanceByItself(normalizePresentationSettings(settings), isOn, 5000))
    const running = patchPresentationSettings(turn({ ...stored }, true), { keepLiveVideoPlaying: true, ...meanwhile })
    expect(normalizePresentationSettings(running)).toMatchObject({ mode: 'loop', loopAtEnd: true })
    expect(normalizePresentationSettings(turn(running, false))).toMatchObject({ mode: 'normal', loopAtEnd: then })
  },
)

it.each([
  [{ mode: 'loop', attendeeBrowse: 'off' }, 'off'],
  [{ mode: 'loop', attendeeBrowse: 'seen' }, 'all'],
  [{ mode: 'trivia', attendeeBrowse: 'all' }, 'off'],
  [{ autoAdvance: { enabled: true, intervalMs: 1000 } }, 'all'],
  [{ attendeeBrowse: 'seen' }, 'seen'],
  [{}, 'off'],
] as const)('lets attendees of %j browse %s', (stored, expected) => {
  expect(resolveAttendeeBrowseMode(normalizePresentationSettings({ ...stored }))).toBe(expected)
})
