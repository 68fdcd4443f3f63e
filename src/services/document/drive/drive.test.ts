import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { _resetCache, setConfigPath } from '../../app/config.ts'
import { readSettingsFile, settingsPathOf, writeSettingsFile } from '../../app/settingsFiles.ts'
import { notifyWorkspaceRootChanged } from '../../app/workspaceRoot.ts'
import { googleSettings } from '../../google/googleSettings.ts'
import { storeGoogleDriveToken } from '../../google/googleToken.ts'
import { FakeHostFiles } from '../../projectFolder/storage/fakeHostFiles.ts'
import { loadDocLinks, setDocLinkStatus, upsertDocLink } from './docLinks.ts'
import { fetchDriveDocument, googleDocType, linkStatusOf, saveDocumentToDrive } from './driveFiles.ts'

let server: Server
let calls: { route: string; body: string }[]
let answer: { status: number; body: object }

beforeEach(async () => {
  const secrets = { read: async () => ({}), write: async () => {} }
  vi.stubGlobal('desktopAPI', {
    isDesktopHost: true,
    fs: new FakeHostFiles().fs,
    secrets,
    getDocumentsPath: async () => '/d',
  })
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
  _resetCache()
  setConfigPath('/w')
  notifyWorkspaceRootChanged()
  await storeGoogleDriveToken({ access_token: 'key', expires_at: Infinity, email: '', name: '' })
  calls = []
  server = createServer(async (request, response) => {
    calls.push({ route: `${request.method} ${request.url}`, body: await text(request) })
    response.writeHead(answer.status).end(JSON.stringify(answer.body))
  }).listen(0, '127.0.0.1')
  await new Promise((resolve) => server.once('listening', resolve))
  googleSettings.apiHost = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterEach(() => {
  server.close()
  vi.unstubAllGlobals()
})

it.each([
  [googleDocType, '/export?mimeType=text/html'],
  ['text/plain', '?alt=media'],
])('reads a file of the type %s', async (mimeType, request) => {
  answer = { status: 200, body: { mimeType, modifiedTime: 't' } }
  expect(await fetchDriveDocument('a/../b', 'Notes')).toMatchObject({ fileName: 'Notes', modifiedTime: 't' })
  expect(calls[1]!.route).toBe(`GET /drive/v3/files/a%2F..%2Fb${request}`)
})

it.each([
  [401, 'disconnected'],
  [403, 'forbidden'],
  [404, 'missing'],
  [500, undefined],
])('takes the answer %i for a link that is %s', async (status, linkStatus) => {
  answer = { status, body: {} }
  expect(await fetchDriveDocument('a', '').then(() => 'read', linkStatusOf)).toBe(linkStatus)
})

it('saves a new document into its folder and a known one over itself, and tells Drive’s reason when it fails', async () => {
  answer = { status: 200, body: { id: 'a', name: 'Notes' } }
  await saveDocumentToDrive('<p>Hi</p>', 'Notes', { parentId: 'folder' })
  await saveDocumentToDrive('<p>Hi</p>', 'Notes', { fileId: 'a', parentId: 'folder' })
  expect(calls.map(({ route, body }) => [route.split('?')[0], body.includes('"parents":["folder"]')])).toEqual([
    ['POST /upload/drive/v3/files', true],
    ['PATCH /upload/drive/v3/files/a', false],
  ])
  expect(calls[0]!.body).toMatch(/text\/html\r\n\r\n<p>Hi<\/p>\r\n-{9}hesk_editor_boundary--$/)
  answer = { status: 403, body: { error: { message: 'Storage is full' } } }
  await expect(saveDocumentToDrive('', 'Notes')).rejects.toThrow('Storage is full')
})

it('keeps one link for each file, loses none of two that are made at once, and leaves what else the list holds', async () => {
  await writeSettingsFile('docLinks.json', { version: 7, links: [] })
  const link = (externalId: string, more = {}) =>
    upsertDocLink({ provider: 'google-drive', externalId, title: 'Old', ...more })
  const [{ id }] = await Promise.all([link('a', { mimeType: 'text/html' }), link('b')])
  await setDocLinkStatus(id, 'disconnected')
  expect(await link('a', { title: 'New' })).toMatchObject({
    id,
    title: 'New',
    mimeType: 'text/html',
    status: 'disconnected',
  })
  expect((await link('a', { verifiedLive: true })).status).toBe('ok')
  const stored: unknown = JSON.parse(new TextDecoder().decode((await readSettingsFile('docLinks.json'))!))
  expect(stored).toEqual({ version: 7, links: await loadDocLinks() })
  expect(await loadDocLinks()).toHaveLength(2)
})

it('keeps the links that another window added', async () => {
  const mine = await upsertDocLink({ provider: 'google-drive', externalId: 'a', title: 'Mine' })
  const theirs = { ...mine, id: 'other', externalId: 'b', title: 'Theirs' }
  await writeSettingsFile('docLinks.json', { links: [mine, theirs] })
  await upsertDocLink({ provider: 'google-drive', externalId: 'c', title: 'Next' })
  expect((await loadDocLinks()).map(({ externalId }) => externalId)).toEqual(['a', 'b', 'c'])
})

it('replaces no list of links that can’t be read, and takes it up once it can', async () => {
  const link = await upsertDocLink({ provider: 'google-drive', externalId: 'a', title: 'Mine' })
  notifyWorkspaceRootChanged()
  const path = await settingsPathOf('docLinks.json')
  const whole = (await readSettingsFile('docLinks.json'))!
  const half = whole.slice(0, 40)
  await globalThis.desktopAPI!.fs.writeFile(path, half)
  expect(await loadDocLinks()).toEqual([])
  await expect(upsertDocLink({ provider: 'google-drive', externalId: 'b', title: 'Next' })).rejects.toThrow(path)
  expect(await readSettingsFile('docLinks.json')).toEqual(half)
  await globalThis.desktopAPI!.fs.writeFile(path, whole)
  expect(await loadDocLinks()).toEqual([link])
})
