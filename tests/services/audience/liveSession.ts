import { account, startAudienceService } from './index.ts'
import { useEditorStore } from '../../../src/hooks/useEditorStore.ts'
import { createSession, loginWithWordPress, setCoOperatorIdentity } from '../../../src/services/orvane/client/index.ts'

/** The stand-in service with a session that runs, hosted by this window. */
export async function startLiveSession() {
  const service = await startAudienceService()
  const { token } = await loginWithWordPress(service.address, account.token)
  const chat = { enabled: true, mode: 'open', filter: 'off' } as const
  const ovSession = await createSession({ baseUrl: service.address, token }, 'Sunday', chat)
  const { publisherKey } = service.session()
  setCoOperatorIdentity(ovSession.id, { controllerId: 'desk', name: 'Desk', publisherKey })
  const session = { ovSession, ovStatus: 'live', ovBroadcasting: true } as const
  useEditorStore.setState({ ovBaseUrl: service.address, ovToken: token, ...session })
  return service
}
