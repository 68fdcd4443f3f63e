import { afterEach, expect, it, vi } from 'vitest'
import { GameHostBridge } from './GameHostBridge.ts'

afterEach(() => void vi.useRealTimers())

it('brings the phones up to date after the connection was lost', async () => {
  vi.useFakeTimers()
  const taken: object[] = []
  let isDown = true
  const bridge = new GameHostBridge({
    gameId: 'wheel',
    settings: {},
    watchesStart: false,
    toScreen: () => {},
    relay: {
      epoch: 7,
      async send(what, body) {
        if (isDown) throw new Error('Network: Orvane could not be reached')
        taken.push({ what, ...body })
      },
    },
    onNews: () => {},
    onSound: () => {},
    onRelayError: () => isDown,
  })
  const tell = (type: string, fields: object) =>
    bridge.fromScreen({ type: `hesk-game/${type}`, game: 'wheel', ...fields })
  tell('state', { accepting: false, rev: 1, state: 'lobby' })
  await vi.advanceTimersByTimeAsync(1000)
  tell('state', { accepting: true, rev: 2, state: 'spin' })
  await vi.advanceTimersByTimeAsync(5000)
  isDown = false
  await vi.advanceTimersByTimeAsync(5000)
  expect(taken).toEqual([{ what: 'state', epoch: 7, accepting: true, state: 'spin' }])
})
