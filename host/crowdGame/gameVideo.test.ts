import { expect, it } from 'vitest'
import { screenUrlForPath } from '../../src/content/games/crowdGameUrl.ts'
import { parseFromGame } from '../../src/content/games/crowdProtocol.ts'
import { createGameVideoGovernor, normalizeGameRaster } from './gameVideo.ts'

it('makes every raster 16:9 or 9:16 within its limits', () => {
  expect(normalizeGameRaster(undefined)).toEqual({ width: 1280, height: 720 })
  expect(normalizeGameRaster({ width: 100, height: 400 }, 1920)).toEqual({ width: 540, height: 960 })
})

it('judges a window by enough of its recent frames', () => {
  let now = 0
  const judge = createGameVideoGovernor(() => now)
  expect([judge(1, 100, 50), judge(2, 200, 10)]).toEqual([null, null])
  expect(judge(1, 60, 0)).toEqual({ frames: 160, gaps: 50 })
  expect(judge.health()).toEqual({ 1: { frames: 160, gaps: 50 }, 2: { frames: 200, gaps: 10 } })
  now = 10_001
  expect(judge(1, 200, 0)).toBeNull()
})

it('takes only a game’s own folder, and only what a game may say', () => {
  expect(screenUrlForPath('https://a.example/', 'g', '/games/g/1/')).toBe(
    'https://a.example/games/g/1/game.html?view=screen',
  )
  for (const path of ['/games/h/', '/games/g/../h/', '/games/g/%2e%2E/h/'])
    expect(screenUrlForPath('', 'g', path)).toBeNull()
  const cue = { type: 'hesk-game/sfx', game: 'g', cue: 'ding' }
  expect(parseFromGame({ ...cue, more: 1 })).toEqual({ ...cue, args: [] })
  const refused = [
    undefined,
    { ...cue, args: [{}] },
    { ...cue, more: 'x'.repeat(70_000) },
    { type: 'hesk-game/command', game: 'g', id: 'go' },
  ]
  expect(refused.map(parseFromGame)).toEqual([null, null, null, null])
})
