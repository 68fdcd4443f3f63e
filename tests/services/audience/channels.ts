import type { Server } from 'node:http'
import { WebSocketServer, type WebSocket } from 'ws'

interface Connection {
  socket: WebSocket
  token: string
  channels: Set<string>
}
interface Command {
  id?: number
  connect?: { token?: string }
  subscribe?: { channel: string }
  unsubscribe?: { channel: string }
  publish?: { channel: string; data: object }
  history?: { channel: string; limit?: number; reverse?: boolean }
}
const TOKEN_EXPIRED = { code: 109, message: 'token expired' }
const PING_SECONDS = 10

/** The realtime side of the service: as much of its protocol as the real client speaks. */
export function startChannels(server: Server, isValid: (token: string) => boolean) {
  const connections = new Set<Connection>()
  const histories = new Map<string, object[]>()
  const push = ({ socket }: Connection, body: object) => socket.send(JSON.stringify({ push: body }))

  function publish(channel: string, data: object): void {
    if (channel.startsWith('chat')) histories.set(channel, [...(histories.get(channel) ?? []), data])
    for (const connection of connections)
      if (connection.channels.has(channel)) push(connection, { channel, pub: { data } })
  }

  function answer(
    connection: Connection,
    { connect, subscribe, unsubscribe, history, publish: sent }: Command,
  ): object {
    if (connect) {
      connection.token = connect.token ?? ''
      return isValid(connection.token)
        ? { connect: { client: crypto.randomUUID(), ping: PING_SECONDS, pong: true } }
        : { error: TOKEN_EXPIRED }
    }
    if (subscribe) connection.channels.add(subscribe.channel)
    if (unsubscribe) connection.channels.delete(unsubscribe.channel)
    if (sent) publish(sent.channel, sent.data)
    if (!history) return subscribe ? { subscribe: {} } : unsubscribe ? { unsubscribe: {} } : { publish: {} }
    const all = histories.get(history.channel) ?? []
    return {
      history: {
        publications: (history.reverse ? all.toReversed() : all).slice(0, history.limit).map((data) => ({ data })),
      },
    }
  }

  new WebSocketServer({ server, path: '/connection/websocket' }).on('connection', (socket) => {
    const connection = { socket, token: '', channels: new Set<string>() }
    const ping = setInterval(() => socket.send('{}'), PING_SECONDS * 1000)
    connections.add(connection)
    socket.on('error', () => {})
    socket.on('close', () => {
      clearInterval(ping)
      connections.delete(connection)
    })
    socket.on('message', (frame: Buffer) => {
      const commands = frame
        .toString()
        .split('\n')
        .filter(Boolean)
        .map((line) => JSON.parse(line) as Command)
      for (const command of commands)
        if (command.id) socket.send(JSON.stringify({ id: command.id, ...answer(connection, command) }))
    })
  })

  return {
    publish,
    /** A subscription that the service makes for a client. */
    subscribeFor(token: string, channel: string): void {
      for (const connection of connections) {
        if (connection.token !== token || connection.channels.has(channel)) continue
        connection.channels.add(channel)
        push(connection, { channel, subscribe: {} })
      }
    },
    listenerCount: (channel: string) => [...connections].filter(({ channels }) => channels.has(channel)).length,
    dropAll: () => connections.forEach(({ socket }) => socket.terminate()),
  }
}
export type Channels = ReturnType<typeof startChannels>
