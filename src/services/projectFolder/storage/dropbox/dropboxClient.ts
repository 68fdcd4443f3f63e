import { parseJson } from '../readRecord.ts'
import { clearDropboxAuth, ensureDropboxToken, isDropboxConnected, readDropboxAuth } from './dropboxAuth.ts'
import { dropboxSettings } from './dropboxSettings.ts'

export interface DropboxEntry {
  '.tag': 'folder' | 'file' | (string & {})
  name: string
  path_lower: string
  [field: string]: unknown
}
export interface DropboxAccount {
  account_id: string
  email: string
  name: { display_name: string }
}

/** One authorised call; every answer but 401 is the caller's to check. */
export async function dropboxRequest(path: string, options: RequestInit = {}, content = false): Promise<Response> {
  await ensureDropboxToken()
  const token = readDropboxAuth()?.access_token
  if (!token) throw new Error('Not connected to Dropbox')
  const headers = new Headers(options.headers)
  headers.set('Authorization', `Bearer ${token}`)
  if (!content && !headers.has('Content-Type')) headers.set('Content-Type', 'application/json')
  const host = content ? dropboxSettings.contentHost : dropboxSettings.apiHost
  const answer = await fetch(`${host}/2${path}`, { ...options, headers })
  if (answer.status !== 401) return answer
  await clearDropboxAuth()
  throw new Error('Dropbox session expired. Please reconnect in Settings → Storage.')
}

/** Headers hold plain characters only. */
const headerJson = (value: unknown): string =>
  JSON.stringify(value).replace(
    /[\u007f-\uffff]/g,
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`,
  )

type FailureBody = {
  error_summary?: string
  error?: { '.tag'?: string; path?: { '.tag'?: string }; correct_offset?: number }
}
async function failureOf(answer: Response, fallback: string) {
  const text = await answer.text()
  const body = parseJson<FailureBody>(new TextEncoder().encode(text))
  return { body, message: body ? body.error_summary || fallback : text || fallback }
}
async function orFail(answer: Response, what: string): Promise<Response> {
  if (answer.ok) return answer
  throw new Error((await failureOf(answer, `Dropbox ${what} failed: ${answer.status}`)).message)
}
const call = async <T>(path: string, argument: unknown): Promise<T> => {
  const answer = await dropboxRequest(path, { method: 'POST', body: JSON.stringify(argument) })
  return (await (await orFail(answer, path)).json()) as T
}

type Revised = { rev?: string }
/** The revision names the state of the file that was read, or written. */
export async function readDropboxFile(
  path: string,
): Promise<{ bytes: Uint8Array<ArrayBuffer>; revision: string | undefined }> {
  const headers = { 'Dropbox-API-Arg': headerJson({ path }) }
  const answer = await orFail(await dropboxRequest('/files/download', { method: 'POST', headers }, true), 'download')
  const about = new TextEncoder().encode(answer.headers.get('Dropbox-API-Result') ?? '')
  return { bytes: new Uint8Array(await answer.arrayBuffer()), revision: parseJson<Revised>(about)?.rev }
}
export const downloadDropboxFile = async (path: string): Promise<Uint8Array<ArrayBuffer>> =>
  (await readDropboxFile(path)).bytes
const repeats = 3
/** A busy or unreachable service gets the same once more, after a pause. */
async function sendContent(path: string, argument: object, body: BodyInit): Promise<Response> {
  const headers = { 'Dropbox-API-Arg': headerJson(argument), 'Content-Type': 'application/octet-stream' }
  for (let [left, pause] = [repeats, dropboxSettings.retryPauseMs]; ; left--, pause *= 2) {
    const answer = await dropboxRequest(path, { method: 'POST', headers, body }, true).catch((error: unknown) => {
      // Of the network; a connection that was refused stays so.
      if (left && error instanceof TypeError) return null
      throw error
    })
    if (answer && (!left || (answer.status !== 429 && answer.status < 500))) return answer
    const asked = Number(answer?.headers.get('Retry-After')) * 1000
    await new Promise((resolve) => setTimeout(resolve, Math.max(pause, asked || 0)))
  }
}

/** Answers where the parts lie; they become a file when that is committed. */
async function sendParts(data: Blob): Promise<{ session_id: string; offset: number }> {
  const started = await orFail(await sendContent('/files/upload_session/start', { close: false }, ''), 'upload')
  const { session_id } = (await started.json()) as { session_id: string }
  for (let offset = 0; offset < data.size;) {
    const part = data.slice(offset, offset + dropboxSettings.partBytes)
    const argument = { cursor: { session_id, offset }, close: false }
    const answer = await sendContent('/files/upload_session/append_v2', argument, part)
    if (answer.ok) {
      offset += part.size
      continue
    }
    const { body, message } = await failureOf(answer, `Dropbox upload failed: ${answer.status}`)
    const arrived = body?.error?.correct_offset ?? 0
    // The part was there already: only the answer to it was lost.
    if (arrived <= offset) throw new Error(message)
    offset = arrived
  }
  return { session_id, offset: data.size }
}

/** With a revision, it fails with a "conflict" when the file has another one by now. */
export async function uploadDropboxFile(path: string, data: Blob, revision?: string): Promise<string | undefined> {
  const mode = revision ? { '.tag': 'update', update: revision } : 'overwrite'
  const commit = { path, mode, mute: true }
  const sent =
    data.size > dropboxSettings.partBytes
      ? await sendContent('/files/upload_session/finish', { cursor: await sendParts(data), commit }, '')
      : await sendContent('/files/upload', commit, data)
  const answer = await orFail(sent, 'upload')
  return parseJson<Revised>(new Uint8Array(await answer.arrayBuffer()))?.rev
}
export const deleteDropboxFile = (path: string): Promise<unknown> => call('/files/delete_v2', { path })
export const getDropboxMetadata = (path: string): Promise<DropboxEntry> => call('/files/get_metadata', { path })
export const createDropboxFolder = (path: string): Promise<unknown> =>
  call('/files/create_folder_v2', { path, autorename: false })

/** With a token that is not stored yet. */
export async function readDropboxAccount(accessToken: string): Promise<DropboxAccount> {
  const answer = await fetch(`${dropboxSettings.apiHost}/2/users/get_current_account`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${accessToken}` },
  })
  return (await (await orFail(answer, 'account')).json()) as DropboxAccount
}

type FolderPage = { entries: DropboxEntry[]; cursor: string; has_more: boolean }
/** Every entry, over all pages; empty for a folder that does not exist. */
export async function listDropboxFolder(path: string): Promise<DropboxEntry[]> {
  const entries: DropboxEntry[] = []
  let argument: object = { path: path === '/' ? '' : path, include_non_downloadable_files: false }
  for (let address = '/files/list_folder'; ; address = '/files/list_folder/continue') {
    const answer = await dropboxRequest(address, { method: 'POST', body: JSON.stringify(argument) })
    if (!answer.ok) {
      const { body, message } = await failureOf(answer, 'Failed to list folder')
      if (body?.error?.['.tag'] === 'path' && body.error.path?.['.tag'] === 'not_found') return []
      throw new Error(message)
    }
    const page = (await answer.json()) as FolderPage
    entries.push(...page.entries)
    if (!page.has_more) return entries
    argument = { cursor: page.cursor }
  }
}

const headBytes = 204_800
/** Enough of a file for a preview; null when it can't be had. */
export async function downloadDropboxFileHead(path: string, lastByte = headBytes - 1): Promise<Uint8Array | null> {
  const token = readDropboxAuth()?.access_token
  if (!token) return null
  try {
    const answer = await fetch(`${dropboxSettings.contentHost}/2/files/download`, {
      method: 'POST',
      headers: {
        Authorization: `Bearer ${token}`,
        'Dropbox-API-Arg': headerJson({ path }),
        Range: `bytes=0-${lastByte}`,
      },
    })
    return answer.ok ? new Uint8Array(await answer.arrayBuffer()) : null
  } catch {
    return null
  }
}

const thumbnailsPerCall = 25
type ThumbnailPage = { entries: { '.tag': string; thumbnail?: string; metadata?: { path_lower?: string } }[] }
/** From `path_lower` to a picture as a data URL. */
export async function getDropboxThumbnails(paths: string[], size = 'w128h128'): Promise<Map<string, string>> {
  const pictures = new Map<string, string>()
  if (!isDropboxConnected()) return pictures
  for (let at = 0; at < paths.length; at += thumbnailsPerCall) {
    const entries = paths.slice(at, at + thumbnailsPerCall).map((path) => ({ path, format: 'jpeg', size }))
    const options = {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ entries }),
    }
    const answer = await dropboxRequest('/files/get_thumbnail_batch', options, true).catch(() => null)
    const page = answer?.ok ? ((await answer.json().catch(() => null)) as ThumbnailPage | null) : null
    for (const { '.tag': tag, thumbnail, metadata } of page?.entries ?? []) {
      if (tag === 'success' && thumbnail && metadata?.path_lower) {
        pictures.set(metadata.path_lower, `data:image/jpeg;base64,${thumbnail}`)
      }
    }
  }
  return pictures
}
