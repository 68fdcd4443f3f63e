import type { Socket } from 'node:net'
import { expect, it, onTestFinished, vi } from 'vitest'
import { WebSocket } from 'ws'
import { ownOrigin, startAddressServer } from './addressServer.ts'
import { createPageLinks } from './pageLinks.ts'

it('drops a page that sends more than a message may hold, and nothing else', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const server = await startAddressServer(() => ({ status: 404 }))
  const links = createPageLinks(server)
  onTestFinished(() => server.end())
  const { name, value } = server.cookie
  const open = async (word: string) => {
    links.expect(word, { connected() {} })
    const headers = { cookie: `${name}=${value}` }
    const page = new WebSocket(`ws://127.0.0.1:${server.port}/@link/${word}`, { origin: ownOrigin, headers })
    const closed = new Promise<number>((resolve) => page.once('close', resolve))
    await new Promise((resolve) => page.once('open', resolve))
    return { page, closed }
  }
  const { page, closed } = await open('large')
  // The head of a binary message of 1.25 GB.
  const socket = (page as unknown as { _socket: Socket })._socket
  socket.write(Buffer.from([0x82, 0xff, 0, 0, 0, 0, 0x50, 0, 0, 0, 0, 0, 0, 0]))
  expect(await closed).toBe(1009)
  const next = await open('next')
  expect(next.page.readyState).toBe(WebSocket.OPEN)
  next.page.terminate()
})

it('ends though a page left before its socket was answered', async () => {
  const server = await startAddressServer(() => ({ status: 404 }))
  const asked = new Promise<void>((resolve) => server.acceptSockets('/slow/', () => resolve()))
  const headers = { cookie: `${server.cookie.name}=${server.cookie.value}` }
  const page = new WebSocket(`ws://127.0.0.1:${server.port}/slow/`, { origin: ownOrigin, headers })
  page.on('error', () => {})
  await asked
  page.terminate()
  await server.end()
}, 10_000)
