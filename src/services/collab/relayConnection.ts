import { WebsocketProvider } from 'y-websocket'
import type * as Y from 'yjs'

let relayToken = ''
/** Told by the host when it starts the relay; without it the relay admits nobody. */
export const rememberRelayToken = (token: string): void => void (relayToken = token)

export interface RoomOptions {
  /** Which copy of the document this is; the relay never merges two. */
  edition?: string
  /** The host's copy takes the place of any other. */
  decides?: boolean
}
export function connectToRoom(port: number, room: string, doc: Y.Doc, options: RoomOptions = {}): WebsocketProvider {
  const provider = new WebsocketProvider(`ws://127.0.0.1:${port}`, room, doc, {
    params: roomParameters(options),
    // A second road between the windows would keep them in step while the relay is away, and hide that it is.
    disableBc: true,
  })
  // The others forgot this peer when its connection broke, and would take its unchanged state for an old one.
  provider.on('status', ({ status }) => {
    const { awareness } = provider
    if (status === 'connected') awareness.setLocalState(awareness.getLocalState())
  })
  return provider
}
export const roomParameters = ({ edition, decides }: RoomOptions): Record<string, string> => ({
  token: relayToken,
  ...(edition && { edition }),
  ...(decides && { role: 'host' }),
})

export function firstSync(provider: WebsocketProvider): Promise<void> {
  if (provider.synced) return Promise.resolve()
  return new Promise((resolve) => {
    const check = (isSynced: boolean) => {
      if (!isSynced) return
      provider.off('sync', check)
      resolve()
    }
    provider.on('sync', check)
  })
}
