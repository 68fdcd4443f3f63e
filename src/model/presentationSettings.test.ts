import { expect, it } from 'vitest'
import { normalizePresentationSettings, resolveAttendeeBrowseMode } from './presentationSettings.ts'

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
  [{ mode: 'loop', attendeeBrowse: 'off' }, 'off'],
  [{ mode: 'loop', attendeeBrowse: 'seen' }, 'all'],
  [{ mode: 'trivia', attendeeBrowse: 'all' }, 'off'],
  [{ autoAdvance: { enabled: true, intervalMs: 1000 } }, 'all'],
  [{ attendeeBrowse: 'seen' }, 'seen'],
  [{}, 'off'],
] as const)('lets attendees of %j browse %s', (stored, expected) => {
  expect(resolveAttendeeBrowseMode(normalizePresentationSettings({ ...stored }))).toBe(expected)
})
