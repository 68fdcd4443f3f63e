import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { connectGoogleDrive, disconnectGoogleDrive, finishGoogleSignIn } from './connectGoogleDrive.ts'
import { googleDriveProvider } from './googleDriveProvider.ts'
import { googleSettings } from './googleSettings.ts'
import {
  checkGoogleDriveConnection,
  clearGoogleDriveToken,
  getAccessToken,
  isGoogleDriveConnected,
  readGoogleDriveToken,
  storeGoogleDriveToken,
} from './googleToken.ts'
import { loadDocLinks, upsertDocLink } from '../document/drive/docLinks.ts'
import { makerSettings } from '../app/makerServices.ts'

type Call = { path: string; query: URLSearchParams; body: string; token: string }
const defaults = { ...googleSettings }
let server: Server
let calls: Call[] = []
let answers: Record<string, (call: Call) => { status?: number; body?: unknown }> = {}
const local = new Map<string, string>()

beforeEach(async () => {
  server = createServer((request, response) => {
    const parts: Buffer[] = []
    request.on('data', (part: Buffer) => parts.push(part))
    request.on('end', () => {
      const { pathname: path, searchParams: query } = new URL(request.url!, 'http://x')
      const token = request.headers.authorization?.replace('Bearer ', '') ?? ''
      const call = { path, query, body: Buffer.concat(parts).toString(), token }
      calls.push(call)
      const { status = 200, body = {} } = answers[path]?.(call) ?? { status: 500 }
      response.writeHead(status).end(JSON.stringify(body))
    })
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  const host = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const ownAddresses = { apiHost: host, revokeUrl: `${host}/revoke` }
  Object.assign(googleSettings, ownAddresses, { closedCheckMs: 5 })
  Object.assign(makerSettings, { GOOGLE_CLIENT_ID: 'id', GOOGLE_TOKEN_ADDRESS: `${host}/token` })
  ;[calls, answers] = [[], {}]
  local.clear()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => local.get(key) ?? null,
    setItem: (key: string, value: string) => void local.set(key, value),
    removeItem: (key: string) => void local.delete(key),
  })
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(async () => {
  server.close()
  await clearGoogleDriveToken()
  vi.unstubAllGlobals()
  Object.assign(googleSettings, defaults)
})

const account = { email: 'a@b.c', name: 'Ann' }
const connected = (leftSeconds: number, more: object = { refresh_token: 'r' }) =>
  storeGoogleDriveToken({ access_token: 'old', expires_at: Date.now() + leftSeconds * 1000, ...account, ...more })

it.each([
  { left: 62, status: 200, token: 'old' },
  { left: 59, status: 200, token: 'new' },
  { left: 59, status: 400, code: 'NOT_CONNECTED' },
  { left: 59, status: 0, code: 'NETWORK' },
])('with $left s left and a refresh answered $status yields $token$code', async ({ left, status, token, code }) => {
  await connected(left)
  answers['/token'] = () => ({ status, body: { access_token: 'new' } })
  if (!status) makerSettings.GOOGLE_TOKEN_ADDRESS = 'http://127.0.0.1:1/'
  if (code) await expect(getAccessToken()).rejects.toMatchObject({ code })
  else expect([await getAccessToken(), await getAccessToken()]).toEqual([token, token])
  expect(readGoogleDriveToken()).toMatchObject({ refresh_token: 'r', ...account })
  expect(calls).toHaveLength(token === 'old' || !status ? 0 : 1)
})

it('stays disconnected when that happens during a refresh', async () => {
  await connected(0)
  const asked = getAccessToken()
  await clearGoogleDriveToken()
  answers['/token'] = () => ({ body: { access_token: 'new' } })
  await expect(asked).rejects.toMatchObject({ code: 'NOT_CONNECTED' })
  expect([readGoogleDriveToken(), isGoogleDriveConnected()]).toEqual([null, false])
})

it('connects in a window of its own, once for each verifier', async () => {
  const popup = { closed: false }
  let address = ''
  const place = { screenX: 0, screenY: 0, outerWidth: 1000, outerHeight: 900 }
  const open = (url: string) => ((address = url), popup)
  for (const [name, value] of Object.entries({ ...place, open })) vi.stubGlobal(name, value)
  const outcome = connectGoogleDrive()
  await vi.waitFor(() => expect(address).toContain('code_challenge_method=S256'))
  answers['/token'] = () => ({ body: { access_token: 'new', refresh_token: 'r' } })
  answers['/oauth2/v2/userinfo'] = () => ({ body: { email: 'a@b.c' } })
  const query = new URLSearchParams({ code: 'c' })
  expect([await finishGoogleSignIn(query), await finishGoogleSignIn(query)]).toEqual([true, false])
  expect(await outcome).toBe(true)
  expect(readGoogleDriveToken()).toMatchObject({ access_token: 'new', email: 'a@b.c', name: 'a@b.c' })

  await clearGoogleDriveToken()
  popup.closed = true
  expect(await connectGoogleDrive()).toBe(false)
})

it('tells a sign-in that was given up from one that failed', async () => {
  const secrets = { read: async () => ({}), write: async () => {} }
  const hostAnswering = (error: string) =>
    vi.stubGlobal('desktopAPI', {
      isDesktopHost: true,
      secrets,
      oauth: { start: async () => ({ success: false, error }) },
    })
  hostAnswering('Authorization cancelled')
  expect(await connectGoogleDrive()).toBe(false)
  hostAnswering('Token exchange failed')
  await expect(connectGoogleDrive()).rejects.toThrow('Token exchange failed')
})

it('disconnects the account and the documents that lived there', async () => {
  for (const provider of ['google-drive', 'other']) await upsertDocLink({ provider, externalId: '1', title: 'Notes' })
  await connected(1000)
  expect([await checkGoogleDriveConnection(), await getAccessToken()]).toEqual([true, 'old'])
  await disconnectGoogleDrive()
  const statuses = (await loadDocLinks()).map(({ status }) => status)
  expect([statuses, isGoogleDriveConnected()]).toEqual([['disconnected', 'ok'], false])
  await expect(getAccessToken()).rejects.toMatchObject({ code: 'NOT_CONNECTED' })
})

it('searches for what was typed, and for nothing else', async () => {
  await connected(1000)
  answers['/drive/v3/files'] = ({ query }) => {
    const files = [{ id: 'f', name: query.get('q'), mimeType: 'application/vnd.google-apps.folder' }]
    return { body: { files } }
  }
  expect(await googleDriveProvider.search("it's \\")).toMatchObject([
    { name: String.raw`name contains 'it\'s \\' and trashed=false`, type: 'folder' },
  ])
  answers['/drive/v3/files'] = () => ({ status: 403, body: { error: { message: 'No right' } } })
  await expect(googleDriveProvider.listFolder()).rejects.toThrow('No right')
})
