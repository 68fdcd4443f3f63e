import { afterEach, expect, it, vi } from 'vitest'
import { initialAudienceSession } from '../../hooks/editorStore/audienceSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { deckOf, layerOf, startConsole } from '../../presenting/console/consoleFixture.ts'
import { ovcActivateSlide, ovcLoadActivePresentation } from '../../presenting/console/index.ts'
import { toastService } from '../../services/app/toastService.ts'
import { startLiveSession } from '../../../tests/services/audience/liveSession.ts'
import { ovSetBroadcasting } from '../session/lifecycle.ts'
import { ovTriggerTriviaPoll } from './trivia.ts'

const { getState, setState } = useEditorStore
afterEach(() => {
  setState({ ...initialAudienceSession(), ovSession: null, ovStatus: 'idle', ovToken: null })
  vi.unstubAllGlobals()
})

async function loadQuestion() {
  startConsole()
  const service = await startLiveSession()
  const answer = (choice: string) =>
    layerOf(choice, { parentId: 'group', action: { actionId: 'vote', options: { choice } } } as never)
  const group = layerOf('group', { type: 'group', group: { trivia: { mode: 'poll', correctOptionId: 'a' } } } as never)
  await ovcLoadActivePresentation(deckOf({ question: { layers: [group, answer('a'), answer('b')] } }))
  const press = async () => {
    await ovcActivateSlide('question')
    ovTriggerTriviaPoll(getState().ovcLiveSlide)
  }
  return { service, press }
}

it('asks a question that did not reach the phones when its slide is pressed again', async () => {
  const { service, press } = await loadQuestion()
  const told = vi.spyOn(toastService, 'error')
  service.trouble.failing.set(/POST .*\/polls$/, 503)
  await press()
  await vi.waitFor(() => expect(told).toHaveBeenCalledWith(expect.stringContaining('Press its slide again')))
  service.trouble.failing.clear()
  await press()
  await vi.waitFor(() => expect(service.session().polls).toHaveLength(1))
})

it('asks a question that came on while the phones were paused once they follow again', async () => {
  const { service, press } = await loadQuestion()
  globalThis.desktopAPI!.getDocumentsPath = async () => '/home'
  await ovSetBroadcasting(false)
  await press()
  expect(getState().ovActivePollId).toBeNull()
  await ovSetBroadcasting(true)
  await vi.waitFor(() => expect(service.session().polls).toHaveLength(1))
})
