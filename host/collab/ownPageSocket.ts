import { WebSocket } from 'ws'
import { ownOrigin } from '../shell/addressServer.ts'

/** In tests: connects as the program's pages do. */
export class OwnPageSocket extends WebSocket {
  constructor(address: string | URL) {
    super(address, { origin: ownOrigin })
  }
}
