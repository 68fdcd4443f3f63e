import { sessionRoomPrefix } from '../../bridge/collabRooms.ts'
import { ownOrigin } from '../shell/addressServer.ts'
import type { OriginFor } from '../shell/outsideRelay.ts'

/** Connections of own pages go through the host, which says for them where they come from. */
export const collabRelayOrigin: OriginFor = (address) => {
  const { protocol, hostname, pathname } = new URL(address)
  const isRelay = protocol === 'ws:' && hostname === '127.0.0.1' && pathname.startsWith(`/${sessionRoomPrefix}`)
  return isRelay ? ownOrigin : undefined
}
