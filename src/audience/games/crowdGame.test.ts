import { afterEach, expect, it, vi } from 'vitest'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { cgClose, cgHandleReconnect, cgHandleSessionEnd, cgOpen, useCrowdGame } from './crowdGame.ts'

afterEach(() => {
  useEditorStore.setState({ ovStatus: 'idle' })
  cgClose()
  vi.unstubAllGlobals()
})

it('opens a game for the phones also when their session begins while its window is opening, and outlasts the session', async () => {
  const windows: (() => void)[] = []
  const listen = () => () => {}
  const crowdGame = {
    resolve: () => Promise.resolve(null),
    open: () => new Promise((opened) => windows.push(() => opened({ ok: true, liveSource: null }))),
    close: () => Promise.resolve(),
    toScreen: listen,
    onFromScreen: listen,
    onReady: listen,
    onClosed: listen,
  }
  vi.stubGlobal('desktopAPI', { crowdGame })
  vi.stubGlobal('fetch', () => Promise.resolve(Response.json({ game: { epoch: 7 }, roster: [] })))
  cgOpen({ gameId: 'wheel', settings: {}, slideId: 'slide' })
  await vi.waitFor(() => expect(windows).toHaveLength(1))
  const ovSession = { id: 's1', shortCode: 'ABC', status: 'live', ownerId: 'me', createdAt: 0 } as const
  useEditorStore.setState({ ovStatus: 'live', ovSession, ovToken: 'token' })
  cgHandleReconnect()
  windows[0]!()
  await vi.waitFor(() => expect(windows).toHaveLength(2))
  windows[1]!()
  await vi.waitFor(() => expect(useCrowdGame.getState()).toMatchObject({ cgStatus: 'live', cgNote: '' }))

  useEditorStore.setState({ ovStatus: 'idle' })
  cgHandleSessionEnd()
  expect(useCrowdGame.getState()).toMatchObject({ cgStatus: 'screen-only', activeCrowdGame: { gameId: 'wheel' } })
  useEditorStore.setState({ ovStatus: 'live' })
  cgHandleReconnect()
  expect(useCrowdGame.getState()).toMatchObject({ cgStatus: 'live', cgNote: '' })
})
