import { afterEach, expect, it, vi } from 'vitest'
import { initialAudienceSession } from '../../hooks/editorStore/audienceSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { deckOf, startConsole } from '../../presenting/console/consoleFixture.ts'
import { ovcActivateSlide, ovcLoadActivePresentation } from '../../presenting/console/index.ts'
import { toastService } from '../../services/app/toastService.ts'
import { startLiveSession } from '../../../tests/services/audience/liveSession.ts'
import { advanceSessionToSlide } from './broadcast.ts'
import { startSessionServices, stopSessionServices } from './connection.ts'
import { changeMediaUpload } from './liveMedia.ts'

const { getState, setState } = useEditorStore
afterEach(() => {
  stopSessionServices()
  setState({ ...initialAudienceSession(), ovSession: null, ovStatus: 'idle', ovToken: null })
  vi.unstubAllGlobals()
})

class SilentSocket {
  close() {}
}

it('says that the session was ended from elsewhere', async () => {
  startConsole()
  vi.stubGlobal('WebSocket', SilentSocket)
  const [service, told, onEnded] = [await startLiveSession(), vi.spyOn(toastService, 'warning'), vi.fn()]
  service.session().record.status = 'ended'
  startSessionServices(getState().ovSession!.id, onEnded)
  await vi.waitFor(() => expect(onEnded).toHaveBeenCalled())
  expect(told).toHaveBeenCalledWith(expect.stringContaining('ended elsewhere'), expect.anything())
})

it('sends pictures again that a lost connection kept back', async () => {
  startConsole()
  vi.stubGlobal('WebSocket', SilentSocket)
  const service = await startLiveSession()
  await ovcLoadActivePresentation(deckOf({ one: {} }))
  await ovcActivateSlide('one')
  await advanceSessionToSlide(getState().ovcLiveSlide!, {})
  const state = () => getState().ovMediaUpload.state
  await vi.waitFor(() => expect(state()).toBe('ready'))
  service.trouble.failing.set(/GET .*\/stats$/, 503)
  startSessionServices(getState().ovSession!.id, () => {})
  await vi.waitFor(() => expect(service.callsTo(`/sessions/${getState().ovSession!.id}/stats`)).not.toHaveLength(0))
  changeMediaUpload({ state: 'error' })
  service.trouble.failing.clear()
  await vi.waitFor(() => expect(state()).toBe('ready'))
})
