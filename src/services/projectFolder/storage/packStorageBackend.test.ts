import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PackStorageBackend } from './packStorageBackend.ts'
import { readRecord } from './readRecord.ts'

let server: Server
let pack: PackStorageBackend
let status = 200
let received: { files: { path: string; data: string }[] }[] = []
let beforeAnswer = async () => {}
beforeEach(async () => {
  ;[status, received, beforeAnswer] = [200, [], async () => {}]
  server = createServer((request, response) => {
    let body = ''
    request.on('data', (part: Buffer) => (body += part.toString()))
    request.on('end', async () => {
      if (request.method === 'POST') {
        received.push(JSON.parse(body))
        await beforeAnswer()
        response.writeHead(status).end('{}')
      } else response.writeHead(request.url === '/pack/a.json' ? status : 404).end('{"a":1}')
    })
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  pack = new PackStorageBackend({ baseUrl: `${base}/pack/`, packName: 'p', apiBase: base, getAccessToken: () => 't' })
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => server.close())

it('sends what waits once, and keeps what was written while it was on its way', async () => {
  await pack.writeJSON('s.json', { n: 1 })
  await pack.writeJSON('s.json', { n: 2 })
  await pack.writeJSON('t.json', {})
  beforeAnswer = () => pack.writeJSON('s.json', { n: 3 })
  expect(await pack.saveAllPending()).toEqual({ success: true, savedFiles: ['s.json', 't.json'] })
  expect(pack.getPendingWritePaths()).toEqual(['s.json'])
  expect(atob(received[0]!.files[0]!.data.split(',')[1]!)).toContain('"n": 2')
  status = 500
  expect(await pack.saveAllPending()).toEqual({ success: false, savedFiles: [], error: 'Save failed: 500' })
  expect(await pack.readJSON('s.json')).toEqual({ n: 3 })
  pack.discardPendingWrites()
  expect(await pack.readJSON('s.json')).toBeNull()
})

it('tells a missing file from one that the server does not give now', async () => {
  expect((await readRecord(pack, 'none.json')).state).toBe('missing')
  status = 500
  expect((await readRecord(pack, 'a.json')).state).toBe('unreadable')
  status = 200
  expect(await pack.readJSON('a.json')).toEqual({ a: 1 })
})
