import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { HeskFile } from '../../model/records.ts'
import { toastService } from '../../services/app/toastService.ts'
import { ovcActivateSlide } from '../console/air/activation.ts'
import { ovcRunClear } from '../console/air/clears.ts'
import { deckOf, layersOn, startConsole } from '../console/consoleFixture.ts'
import { ovcLoadActivePresentation } from '../console/deck/deck.ts'
import { consolePorts } from '../console/ports.ts'
import { joinTimeline } from './joinTimeline.ts'
import { tlPlay, tlStop, tlTogglePlay } from './livePlayback.ts'
import { tlArmRecording, tlStopRecording } from './recording.ts'
import { tlSaveRecording } from './saveTiming.ts'

const { getState, setState } = useEditorStore
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const after = async (ms: number) => (await pass(ms), layersOn('room')![0] ?? 'nothing')
let disk: HeskFile
let undo = () => {}

beforeEach(async () => {
  vi.restoreAllMocks()
  startConsole()
  joinTimeline()
  tlStop()
  disk = deckOf({ a: {}, b: {}, c: {}, d: {} })
  const heskfile = { read: async () => disk, write: async (_path: string, file: HeskFile) => void (disk = file) }
  vi.stubGlobal('desktopAPI', { ...globalThis.desktopAPI, heskfile })
  vi.spyOn(toastService, 'successWithAction').mockImplementation((_text, { onClick }) => void (undo = onClick))
  await ovcLoadActivePresentation(disk, { filePath: '/p/files/deck.hesk' })
  vi.useFakeTimers({ now: Date.now() + 60_000 })
  tlArmRecording()
  for (const step of ['a', 'b', 'clear', 'c']) {
    await (step === 'clear' ? ovcRunClear('all') : ovcActivateSlide(step))
    await pass(2000)
  }
  tlStopRecording()
  await tlSaveRecording('deck')
})
afterEach(() => void vi.useRealTimers())

it('repeats a take in time, also past its clear while another presentation is looked at', async () => {
  expect([disk.timeline!.cues.map(({ slideId }) => slideId), disk.timeline!.clearCues!.length]).toEqual([
    ['a', 'b', 'c'],
    1,
  ])
  tlPlay()
  expect([await after(1900), await after(200)]).toEqual(['a-words', 'b-words'])
  await ovcLoadActivePresentation(deckOf({ x: {} }, 'other'))
  expect([await after(2000), await after(2000)]).toEqual(['nothing', 'c-words'])
  await pass(2100)
  expect(getState().tlTransport).toMatchObject({ playing: false, message: null })
})

it('follows a click by hand, and waits after one that it does not know or a clear', async () => {
  tlPlay()
  await pass(300)
  await ovcActivateSlide('b')
  expect([await after(1800), await after(200)]).toEqual(['b-words', 'nothing'])
  await ovcActivateSlide('d')
  expect([await after(9000), getState().tlTransport!.message]).toEqual(['d-words', "d isn't in the recording"])
  tlTogglePlay()
  await ovcRunClear('slide')
  expect([await after(9000), getState().tlTransport!.message]).toEqual(['nothing', 'Paused — Clear'])
})

it('takes a saved timing back', async () => {
  undo()
  await pass(10)
  tlPlay()
  expect([disk.timeline, getState().tlTransport]).toEqual([undefined, null])
})

it("pauses the host's show from a machine that only watches", () => {
  const relay = vi.spyOn(consolePorts, 'relay').mockReturnValue(true)
  setState({ tlMirror: { transport: { playing: true, playheadMs: 0, at: 0 } } })
  tlTogglePlay()
  setState({ tlMirror: null })
  expect(relay.mock.calls).toEqual([[{ id: 'ov_transport', args: { action: 'pause' } }]])
})
