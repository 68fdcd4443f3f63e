import { setTimeout as wait } from 'node:timers/promises'
import { WebSocketServer, type WebSocket } from 'ws'
import type { AddressServer } from './addressServer.ts'

/** The largest message between a page and the host; a whole picture or font must fit. */
const maxMessageBytes = 1024 ** 3
const identifyWithinMs = 10_000

export interface PageIdentity {
  /** Called once the page's own socket is there. */
  connected(link: PageSocket): void
}
export interface PageSocket {
  /** The parts make one message. None is copied. */
  send(parts: Uint8Array[]): boolean
  /** Everything sent so far has left the program. */
  isFree(): boolean
  onData(receive: (data: Uint8Array) => void): void
  close(): void
}

const wrap = (socket: WebSocket): PageSocket => ({
  send(parts) {
    if (socket.readyState !== socket.OPEN) return false
    for (const [index, part] of parts.entries()) socket.send(part, { binary: true, fin: index === parts.length - 1 })
    return true
  },
  isFree: () => socket.bufferedAmount === 0,
  onData(receive) {
    socket.on('message', (data: Buffer) => receive(data))
  },
  close: () => socket.terminate(),
})

/**
 * Gives every own page its socket. The page names a word that it made up over the browser's control pipe,
 * which tells who it is, and opens its socket with the same word.
 */
export function createPageLinks(server: AddressServer) {
  const sockets = new WebSocketServer({ noServer: true, maxPayload: maxMessageBytes })
  const expected = new Map<string, PageIdentity>()
  const awaited = new Map<string, (identity: PageIdentity) => void>()

  server.acceptSockets('/@link/', async (request, socket, head, word) => {
    const identity =
      expected.get(word) ??
      (await Promise.race([
        new Promise<PageIdentity>((resolve) => awaited.set(word, resolve)),
        wait(identifyWithinMs, null, { ref: false }),
      ]))
    expected.delete(word)
    awaited.delete(word)
    if (!identity) socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
    else
      sockets.handleUpgrade(request, socket, head, (open) => {
        // Without a listener, one message that is too large would end the whole program.
        open.on('error', (error) => console.error('[shell] A page lost its link:', error.message))
        identity.connected(wrap(open))
      })
  })

  return {
    expect(word: string, identity: PageIdentity): void {
      const waiting = awaited.get(word)
      if (waiting) waiting(identity)
      else expected.set(word, identity)
    },
    end: () => sockets.close(),
  }
}
export type PageLinks = ReturnType<typeof createPageLinks>
