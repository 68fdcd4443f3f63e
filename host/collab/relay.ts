import { randomBytes, timingSafeEqual } from 'node:crypto'
import { createServer, type IncomingMessage, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { WebSocketServer, type WebSocket } from 'ws'
import { listenFrom, stopListening } from '../net/listenFrom.ts'
import type { RelayRoom } from './relayRoom.ts'

const relayTiming = { pingMs: 30_000 }
const defaultPort = 45_710

export interface CollabRelayStatus {
  running: boolean
  port: number | null
  rooms: { roomId: string; clients: number }[]
}

/** Ends connections that died without saying so. */
function watchPeer(peer: WebSocket): void {
  let isAlive = true
  peer.on('pong', () => (isAlive = true))
  const timer = setInterval(() => {
    if (!isAlive) return peer.terminate()
    isAlive = false
    peer.ping()
  }, relayTiming.pingMs)
  peer.on('close', () => clearInterval(timer))
  peer.on('error', () => peer.terminate())
}

/**
 * Passes the edits of co-edited documents between the windows of this program. Its port is open to every program and
 * page on this machine, so it admits only who knows the token of this launch and comes from the program's own pages.
 */
export function createCollabRelay({ origin, firstPort = defaultPort }: { origin: string; firstPort?: number }) {
  const token = randomBytes(32).toString('base64url')
  const rooms = new Map<string, RelayRoom>()
  let running: Promise<{ server: Server; sockets: WebSocketServer }> | null = null
  let port: number | null = null

  const mayEnter = (request: IncomingMessage, given: string | null) => {
    const [known, shown] = [Buffer.from(token), Buffer.from(given ?? '')]
    return request.headers.origin === origin && known.length === shown.length && timingSafeEqual(known, shown)
  }
  const open = async () => {
    // Most sessions never edit together: the program's start doesn't wait for this.
    const { createRelayRoom } = await import('./relayRoom.ts')
    const roomOf = (roomId: string) => {
      const room = rooms.get(roomId) ?? createRelayRoom()
      rooms.set(roomId, room)
      return room
    }
    const server = await listenFrom(firstPort, () =>
      createServer((_request, response) => response.writeHead(426).end()),
    )
    const sockets = new WebSocketServer({ noServer: true, maxPayload: 0 })
    server.on('upgrade', (request, socket, head) => {
      socket.on('error', () => socket.destroy())
      const refuse = () => socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
      // Any web page can ask for "//": an error thrown here would end the whole program.
      if (!URL.canParse(request.url ?? '', 'http://relay')) return refuse()
      const { pathname, searchParams } = new URL(request.url ?? '', 'http://relay')
      if (!mayEnter(request, searchParams.get('token'))) return refuse()
      sockets.handleUpgrade(request, socket, head, (peer) => {
        peer.binaryType = 'arraybuffer'
        watchPeer(peer)
        const admission = { edition: searchParams.get('edition'), decides: searchParams.get('role') === 'host' }
        roomOf(pathname.slice(1) || 'default').join(peer, admission)
      })
    })
    port = (server.address() as AddressInfo).port
    return { server, sockets }
  }

  return {
    token,
    async start(): Promise<number> {
      running ??= open().catch((error: unknown) => {
        running = null
        throw error
      })
      await running
      return port!
    },
    status: (): CollabRelayStatus => ({
      running: port !== null,
      port,
      rooms: [...rooms].map(([roomId, { clients }]) => ({ roomId, clients })),
    }),
    async stop(): Promise<void> {
      const ending = running
      if (!ending) return
      const { server, sockets } = await ending
      running = port = null
      for (const room of rooms.values()) room.end()
      rooms.clear()
      sockets.close()
      await stopListening(server)
    },
  }
}
export type CollabRelay = ReturnType<typeof createCollabRelay>
