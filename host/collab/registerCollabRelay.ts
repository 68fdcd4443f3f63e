import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import { ownOrigin } from '../shell/addressServer.ts'
import { createCollabRelay } from './relay.ts'

export function registerCollabRelay({ router, atShutdown }: Host): void {
  const relay = createCollabRelay({ origin: ownOrigin })
  const { collab } = desktopApi
  router.handle(collab.start, async (_from, roomId) => ({ port: await relay.start(), roomId, token: relay.token }))
  router.handle(collab.status, () => relay.status())
  router.handle(collab.stop, async () => {
    await relay.stop()
    return { ok: true as const }
  })
  atShutdown('collab relay', () => relay.stop())
}
