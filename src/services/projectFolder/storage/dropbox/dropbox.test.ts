/*
 * Tests storage, client and sign-in against a local HTTP server that plays Dropbox. The server
 * notes each request in `calls` and answers with the function that `answers` holds for its path,
 * while the map `files` serves as the remote folder. Before each test the settings are pointed at
 * the server and an account is connected; afterwards the settings are restored and the account is
 * cleared.
 */
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { toastService } from '../../../app/toastService.ts'
import { getManifestStore, manifestPlace } from '../../project/manifestStore.ts'
import { createWebProjectApi } from '../webProjectApi.ts'
import { buildDropboxAuthUrl, completeDropboxOAuth, connectDropbox, finishDropboxSignIn } from './connectDropbox.ts'
import { clearDropboxAuth, nowSeconds, readDropboxAuth, saveDropboxAuth } from './dropboxAuth.ts'
import { getDropboxThumbnails, listDropboxFolder } from './dropboxClient.ts'
import { DropboxStorageBackend, listDropboxProjectManifests } from './DropboxStorageBackend.ts'
import { dropboxSettings } from './dropboxSettings.ts'

type Answer = { status?: number; body?: unknown; headers?: Record<string, string> }
type Call = {
  path: string
  token: string
  body: string
  argument: {
    path?: string
    mode?: string | { update: string }
    cursor?: { session_id: string; offset: number }
    commit?: { path: string }
  }
}
/**
 * A copy made before any test changes the shared settings object, from which they are restored.
 */
const defaults = { ...dropboxSettings }
const files = new Map<string, string>()
let server: Server
let calls: Call[] = []
let answers: Record<string, (call: Call) => Answer> = {}
/**
 * Dropbox answers a missing path with 409, the status it also uses for conflicts, so only the
 * summary tells the two apart.
 */
const notFound = {
  status: 409,
  body: { error_summary: 'path/not_found/..', error: { '.tag': 'path', path: { '.tag': 'not_found' } } },
}

/**
 * Each test gets a copy, so an answer it replaces doesn't reach the next test. The upload returns
 * an empty object, and thus no revision, because `set` gives back the map, which is truthy.
 */
const standard: typeof answers = {
  '/2/users/get_current_account': () => ({ body: { account_id: 'a', email: 'e', name: { display_name: 'n' } } }),
  '/2/files/download': ({ argument }) => (files.has(argument.path!) ? { body: files.get(argument.path!) } : notFound),
  '/2/files/upload': ({ argument, body }) => ({ body: files.set(argument.path!, body) && {} }),
  '/2/files/get_metadata': ({ body }) =>
    files.has((JSON.parse(body) as { path: string }).path) ? { body: {} } : notFound,
  '/2/files/list_folder': () => notFound,
  '/2/files/create_folder_v2': () => ({ status: 409, body: { error_summary: 'path/conflict/folder/' } }),
}

beforeEach(async () => {
  server = createServer((request, response) => {
    const parts: Buffer[] = []
    request.on('data', (part: Buffer) => parts.push(part))
    request.on('end', () => {
      // Uploads and downloads carry their argument in this header; other calls carry it in the
      // body and get an empty object here.
      const argument = JSON.parse((request.headers['dropbox-api-arg'] as string) ?? '{}') as Call['argument']
      const token = request.headers.authorization?.replace('Bearer ', '') ?? ''
      const call = { path: request.url!, token, body: Buffer.concat(parts).toString(), argument }
      calls.push(call)
      // A path without an answer gives 500, so a request that a test didn't foresee shows up as a
      // failure.
      const { status = 200, body = {}, headers } = answers[call.path]?.(call) ?? { status: 500 }
      response.writeHead(status, headers).end(typeof body === 'string' ? body : JSON.stringify(body))
    })
  }).listen(0, '127.0.0.1')
  // The system picks the free port, which is known only once the server listens.
  await new Promise((resolve) => server.once('listening', resolve))
  const host = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  Object.assign(dropboxSettings, { apiHost: host, contentHost: host, tokenUrl: `${host}/token`, appKey: 'key' })
  ;[calls, answers] = [[], { ...standard }]
  files.clear()
  for (const name of ['error', 'warn'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  // Declared further down, which works because the hook runs after the whole module has been
  // loaded.
  await connected()
})
afterEach(async () => {
  server.close()
  vi.unstubAllGlobals()
  Object.assign(dropboxSettings, defaults)
  await clearDropboxAuth()
})
const account = { account_id: 'a', account_email: 'e', account_name: 'n' }
const connected = (more: object = {}) => saveDropboxAuth({ access_token: 'old', ...account, ...more })

// A token with 400 seconds left is used as it is, while one with 200 left is refreshed first. A
// refresh that fails with 500 leaves the old token in use; one refused with 401 ends the
// connection.
it.each([
  { left: 400, status: 200, token: 'old', asked: false },
  { left: 200, status: 200, token: 'new', asked: true },
  { left: 200, status: 500, token: 'old', asked: true },
  { left: 200, status: 401, token: null, asked: true },
])('with $left s left and a refresh answered $status goes on with $token', async ({ left, status, token, asked }) => {
  await connected({ expires_at: nowSeconds() + left, refresh_token: 'r' })
  answers['/token'] = () => ({ status, body: { access_token: 'new', expires_in: 100 } })
  // Two listings at once have to share a single refresh, hence the count of one token request
  // below.
  const listing = Promise.all([listDropboxFolder('/'), listDropboxFolder('/')])
  if (token) await listing
  else await expect(listing).rejects.toThrow('Not connected to Dropbox')
  expect(calls.filter((call) => call.path === '/token')).toHaveLength(asked ? 1 : 0)
  expect(readDropboxAuth()?.access_token ?? null).toBe(token)
  // The stored token alone would not prove that the request used it.
  if (token) expect(calls.at(-1)!.token).toBe(token)
})

it('reads every page of a folder and forgets a refused connection', async () => {
  const page = (name: string, has_more: boolean) => ({
    body: { entries: [{ name, '.tag': 'file' }], cursor: name, has_more },
  })
  answers['/2/files/list_folder'] = () => page('1', true)
  // Each page's cursor is its own name: "1" leads to page 2 with more to come, and "2" to page 3,
  // the last.
  answers['/2/files/list_folder/continue'] = ({ body }) => (body.includes('"1"') ? page('2', true) : page('3', false))
  expect((await listDropboxFolder('/x')).map((entry) => entry.name)).toEqual(['1', '2', '3'])
  answers['/2/files/get_thumbnail_batch'] = () => ({ body: { entries: [] } })
  // Dropbox takes at most 25 thumbnails in a batch, so 60 paths need three requests, such as 25,
  // 25 and 10.
  await getDropboxThumbnails(Array.from({ length: 60 }, String))
  expect(calls.filter((call) => call.path.includes('thumbnail'))).toHaveLength(3)
  // This connection has no refresh token, so a 401 has to fail the call and clear the stored
  // account.
  answers['/2/files/list_folder'] = () => ({ status: 401 })
  await expect(listDropboxFolder('/x')).rejects.toThrow('Dropbox session expired')
  expect(readDropboxAuth()).toBeNull()
})

it('keeps a project folder, with names in any script', async () => {
  // The slash at the end must not double in the path, and the accented name has to survive its way
  // through an HTTP header.
  const backend = new DropboxStorageBackend('/Apps/')
  await backend.writeJSON('été/project.hesk', { id: 'p', updatedAt: '2' })
  expect([...files.keys()]).toEqual(['/Apps/été/project.hesk'])
  // A new back end has an empty cache, so this read has to reach the server. The leading slash of
  // the path makes no difference.
  const fresh = new DropboxStorageBackend('/Apps')
  expect(await fresh.readJSON('/été/project.hesk')).toMatchObject({ id: 'p' })
  expect([await fresh.readFile('no'), await fresh.fileExists('no'), await fresh.listDirectory('no')]).toEqual([
    null,
    false,
    [],
  ])
  // The standard answer is a conflict, as for a folder that exists, and has to count as success.
  await fresh.createDirectory('été')
  // A server error doesn't show that the file is missing, so the question must fail instead of
  // giving false.
  answers['/2/files/get_metadata'] = () => ({ status: 500 })
  await expect(fresh.fileExists('no')).rejects.toThrow()

  const folder = (name: string) => ({ name, '.tag': 'folder', path_lower: `/Apps/${name}` })
  answers['/2/files/list_folder'] = () => ({
    body: { entries: [folder('été'), folder('empty'), folder('b')], has_more: false },
  })
  // The person renamed its folder.
  files.set('/Apps/b/project.hesk', '{"id":"b","slug":"old","updatedAt":"3"}')
  // `empty` has no manifest and is left out. `b` comes first as its date "3" is later than "2",
  // and its slug is the folder's name, not the "old" of the manifest.
  expect(await listDropboxProjectManifests('/Apps')).toMatchObject([
    { id: 'b', slug: 'b' },
    { id: 'p', slug: 'été' },
  ])
})

it("never writes over another computer's edit", async () => {
  // The length of the content serves as its revision, so an edit is noticed only if it changes the
  // length; the texts below are chosen for that.
  const revisionOf = (path: string) => String(files.get(path)?.length)
  answers['/2/files/download'] = (call) => ({
    ...standard['/2/files/download']!(call),
    headers: { 'Dropbox-API-Result': JSON.stringify({ rev: revisionOf(call.argument.path!) }) },
  })
  answers['/2/files/upload'] = ({ argument: { path, mode }, body }) => {
    // An upload that names a revision is refused unless it is the current one; a plain mode writes
    // over whatever is there.
    if (typeof mode === 'object' && mode.update !== revisionOf(path!))
      return { status: 409, body: { error_summary: 'path/conflict/file/..' } }
    files.set(path!, body)
    return { body: { rev: revisionOf(path!) } }
  }
  answers['/2/files/delete_v2'] = ({ body }) => ({ body: files.delete((JSON.parse(body) as { path: string }).path) })
  // Each has its own cache and revisions over the same server, like two computers with one
  // account.
  const [here, there] = [new DropboxStorageBackend('/Apps'), new DropboxStorageBackend('/Apps')]
  await here.writeJSON('project.hesk', { id: 'p', name: 'Easter' })
  await getManifestStore(manifestPlace(there)).change((manifest) => ({ ...manifest, description: 'theirs' }))
  // `here` last saw the manifest before the other edit. Both fields can survive only if this
  // change is applied to the newer manifest and not to the cached one.
  await getManifestStore(manifestPlace(here)).change((manifest) => ({ ...manifest, name: 'Christmas' }))
  expect(JSON.parse(files.get('/Apps/project.hesk')!)).toMatchObject({ name: 'Christmas', description: 'theirs' })

  // A new api for each save, so nothing held in an api object carries over; cache and revisions
  // live in the back end.
  const save = (backend: DropboxStorageBackend, name: string) =>
    createWebProjectApi(backend).heskfile.write('files/a.hesk', { name })
  await save(here, 'first')
  await save(here, 'second')
  await save(there, 'theirs, longer')
  // `here` still names the revision of "second". After the refusal it has forgotten that revision,
  // so the same save goes through when repeated.
  await expect(save(here, 'third')).rejects.toThrow('changed on another computer')
  await save(here, 'third')
  expect(files.get('/Apps/files/a.hesk')).toContain('third')
  const versions = () => [...files].filter(([path]) => path.includes('.hesk-versions')).join()
  // The text that was written over has to be found among the kept versions.
  expect(versions()).toContain('theirs, longer')
  // Read meanwhile by somebody who doesn't write it.
  there.clearCache()
  await there.readFile('files/a.hesk')
  await save(there, 'theirs, quickly after')
  here.clearCache()
  await here.readFile('files/a.hesk')
  // The read has just brought the revision up to date, so no conflict warns of the other's text.
  // Only the foreign mark tells that it should be kept as a version, however recent the last one
  // is.
  await save(here, 'fourth')
  expect(versions()).toContain('theirs, quickly after')
})

it('sends a film in parts, and a part again that failed or whose answer was lost', async () => {
  // The 14 bytes of the text are cut into parts of 4, 4, 4 and 2, and the short pause keeps the
  // retries quick.
  Object.assign(dropboxSettings, { partBytes: 4, retryPauseMs: 1 })
  const troubles = ['refused', 'answer lost']
  let arrived = ''
  answers['/2/files/upload_session/start'] = () => ({ body: { session_id: 's' } })
  answers['/2/files/upload_session/append_v2'] = ({ argument: { cursor }, body }) => {
    // The first part arrives untroubled. The second is refused with 503 before it is stored; sent
    // again, it is stored, but the answer is 502. The third try then names offset 4 while 8 bytes
    // are there, and the client has to learn from `correct_offset` that the part arrived.
    const trouble = arrived.length >= 4 ? troubles.shift() : undefined
    if (trouble === 'refused') return { status: 503 }
    if (cursor!.session_id !== 's' || cursor!.offset !== arrived.length) {
      const error = { '.tag': 'incorrect_offset', correct_offset: arrived.length }
      return { status: 409, body: { error_summary: 'incorrect_offset/..', error } }
    }
    arrived += body
    return trouble ? { status: 502 } : { body: 'null' }
  }
  answers['/2/files/upload_session/finish'] = ({ argument: { cursor, commit } }) => {
    // Finishing works only with the full length, so a lost or doubled part would fail here.
    if (cursor!.offset !== arrived.length) return { status: 409 }
    files.set(commit!.path, arrived)
    return { body: { rev: '1' } }
  }
  await new DropboxStorageBackend('/Apps').writeFile('assets/film.mp4', new TextEncoder().encode('the whole film'))
  // The empty list proves that both troubles did occur.
  expect([files.get('/Apps/assets/film.mp4'), troubles]).toEqual(['the whole film', []])

  // This 409 is no wrong offset, so it has to reach the caller. Nine bytes are more than one part,
  // which sends the file through a session.
  answers['/2/files/upload_session/append_v2'] = () => ({
    status: 409,
    body: { error_summary: 'not_found/..', error: { '.tag': 'not_found' } },
  })
  await expect(new DropboxStorageBackend('/Apps').writeFile('b.mp4', new Uint8Array(9))).rejects.toThrow('not_found')
})

it('finishes a sign-in only for the state and verifier that it started with', async () => {
  const session = new Map<string, string>()
  // A map in place of the browser's storage, so the test can look at the keys left over; an absent
  // key gives null as it does there.
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => session.get(key) ?? null,
    setItem: (key: string, value: string) => void session.set(key, value),
    removeItem: (key: string) => void session.delete(key),
  })
  await clearDropboxAuth()
  // No sign-in has been started, so even an empty state must not pass.
  expect(await completeDropboxOAuth('code', '')).toBe(false)
  const query = new URL(await buildDropboxAuthUrl()).searchParams
  expect(await completeDropboxOAuth('code', 'other')).toBe(false)
  // A wrong state has to be turned down before the code is sent to anyone.
  expect(calls).toEqual([])
  answers['/token'] = () => ({ body: { access_token: 'new', refresh_token: 'r', expires_in: 100 } })
  expect(await completeDropboxOAuth('code', query.get('state')!)).toBe(true)
  expect(readDropboxAuth()).toMatchObject({ access_token: 'new', refresh_token: 'r', account_name: 'n' })
  // State and verifier are both used up after a success.
  expect([...session.keys()]).toEqual([])

  const heard: unknown[] = []
  // Listens under the name that the waiting window uses. A channel object doesn't hear what it
  // sends itself, but the report comes from another one.
  const channel = new BroadcastChannel('dropbox_auth')
  channel.onmessage = ({ data }) => void heard.push(data)
  const state = new URL(await buildDropboxAuthUrl()).searchParams.get('state')!
  // The foreign state goes first and must stay unreported; only the second call may put a message
  // on the channel.
  for (const asked of ['other', state])
    expect(await finishDropboxSignIn(new URLSearchParams({ error: 'access_denied', state: asked }))).toBe(false)
  // Messages arrive later than the call that sends them, so the test waits. The exact list also
  // shows that there was just one.
  await vi.waitFor(() => expect(heard).toEqual([{ success: false }]), 10_000)
  channel.close()
})

it('connects through the host and stays silent when the user cancels', async () => {
  const toast = vi.spyOn(toastService, 'error')
  const stored: object[] = []
  // Stands for the host's store, which already holds another entry; what is written to it is
  // collected.
  const secrets = { read: async () => ({ auth: 1 }), write: async (data: object) => void stored.push(data) }
  const hostAnswering = (answer: object) =>
    vi.stubGlobal('desktopAPI', { isDesktopHost: true, secrets, oauth: { start: async () => answer } })
  hostAnswering({ success: false, error: 'Authorization cancelled' })
  expect([await connectDropbox(), toast.mock.calls.length]).toEqual([false, 0])
  hostAnswering({ success: false, error: 'offline' })
  // The list holds only this message, so the cancelled attempt before it added none.
  expect([await connectDropbox(), toast.mock.calls]).toEqual([false, [['Dropbox connect failed: offline']]])
  hostAnswering({ success: true, tokens: { access_token: 'host', expires_in: 10 } })
  expect(await connectDropbox()).toBe(true)
  // One write in all, made by the successful attempt, and the entry that was there before has to
  // be kept beside the new one.
  expect(stored).toEqual([{ auth: 1, dropbox: expect.objectContaining({ access_token: 'host' }) as unknown }])
})
