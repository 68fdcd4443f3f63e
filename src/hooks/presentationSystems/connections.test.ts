import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  readPPConnectionSettings,
  recordConnectionOutcome,
} from '../../services/presentationSystems/connectionSettings.ts'
import { useEditorStore } from '../useEditorStore.ts'

const { getState } = useEditorStore
/** The ports at which a program answers. */
let open: number[]
let asked: number

beforeEach(async () => {
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
    removeItem: (key: string) => stored.delete(key),
  })
  vi.stubGlobal('fetch', async (address: string) => {
    const { port, pathname } = new URL(address)
    asked++
    await new Promise((resolve) => setTimeout(resolve, 10))
    if (!open.includes(Number(port))) throw new TypeError('refused')
    return { ok: true, text: async () => (pathname === '/version' ? '{"host_description":"ProPresenter 7"}' : '') }
  })
  vi.spyOn(console, 'debug').mockImplementation(() => {})
  await Promise.all([getState().disconnectFromProPresenter(), getState().disconnectFromFreeShow()])
  useEditorStore.setState(useEditorStore.getInitialState())
  vi.useFakeTimers()
  open = []
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

it('finds ProPresenter, and finds it again wherever and whenever it comes back', async () => {
  open = [8080, 1026]
  void getState().discoverAndConnect()
  await pass(1)
  expect(getState()).toMatchObject({ ppStatus: 'connected', ppPort: 1026, ppVersion: 'ProPresenter 7' })
  open = []
  await pass(10)
  expect(getState()).toMatchObject({ ppStatus: 'reconnecting', ppVersion: null })
  await pass(3600)
  open = [49099]
  await pass(61)
  expect([getState().ppStatus, readPPConnectionSettings().port]).toEqual(['connected', 49099])
})

it.each<[string, () => unknown]>([
  ['the search at launch gave up', () => pass(130)],
  ['the user disconnected in the middle of it', () => getState().disconnectFromProPresenter()],
  ['the user turned it off', () => pass(1).then(() => getState().setPPAutoConnect(false))],
])('asks nobody any more after %s', async (_what, end) => {
  void getState().attemptLaunchConnect()
  await pass(0.05)
  await end()
  open = [49099]
  await pass(1)
  asked = 0
  await pass(600)
  expect([getState().ppStatus, getState().ppScanning, asked]).toEqual(['disconnected', false, 0])
})

it('leaves the search at launch off for somebody who turned it off and connects by hand', async () => {
  open = [1025]
  getState().setPPAutoConnect(false)
  void getState().connectToProPresenter()
  await pass(1)
  expect([getState().ppStatus, readPPConnectionSettings().autoConnect]).toEqual(['connected', false])
})

it('forgets a port after two failures in a row', () => {
  for (const outcome of ['connected', 'failed', 'connected', 'failed'] as const)
    recordConnectionOutcome('localhost', 50123, outcome)
  expect(readPPConnectionSettings().port).toBe(50123)
  recordConnectionOutcome('localhost', 50123, 'failed')
  expect(readPPConnectionSettings().port).toBe(1025)
})

it('shows a FreeShow that stops answering as disconnected, and leaves it so', async () => {
  open = [5506]
  void getState().discoverAndConnectFreeShow()
  await pass(25)
  expect(getState().fsStatus).toBe('connected')
  open = []
  await pass(10)
  open = [5506]
  await pass(60)
  expect(getState()).toMatchObject({ fsStatus: 'disconnected', fsVersion: null })
})
