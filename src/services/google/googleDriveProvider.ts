import { googleDriveHost } from './googleSettings.ts'
import { getAccessToken, readGoogleDriveToken } from './googleToken.ts'

export interface CloudItem {
  id: string
  name: string
  type: 'folder' | 'file'
  mimeType?: string
  modifiedTime?: string
  /** Bytes. */
  size?: number
  thumbnailUrl?: string
}
/** What file browsers ask of a place in the cloud. */
export interface CloudStorageProvider {
  providerId: string
  displayName: string
  rootFolder: { id: string; name: string }
  isConnected(): boolean
  listFolder(folder?: { id: string } | null): Promise<CloudItem[]>
  createFolder(name: string, parent?: { id: string } | null): Promise<CloudItem>
  /** From an item's id to a local address, which the caller gives back. */
  fetchThumbnails(items: readonly CloudItem[]): Promise<Map<string, string>>
  search(text: string): Promise<CloudItem[]>
  /** The start of a file up to this byte; null when it can't be had. */
  downloadRange(fileId: string, lastByte: number): Promise<Uint8Array | null>
}

const folderType = 'application/vnd.google-apps.folder'
const thumbnailWorkers = 5
type DriveFile = { id: string; name: string; thumbnailLink?: string } & Partial<Record<string, string>>

/** A text inside a search of Google's; an open quote in it would change what is searched for. */
const quoted = (text: string) => `'${text.replace(/[\\']/g, '\\$&')}'`
const toCloudItem = ({ id, name, mimeType, modifiedTime, size, thumbnailLink }: DriveFile): CloudItem => ({
  id,
  name,
  type: mimeType === folderType ? 'folder' : 'file',
  ...(mimeType && { mimeType }),
  ...(modifiedTime && { modifiedTime }),
  ...(size && { size: Number(size) }),
  ...(thumbnailLink && { thumbnailUrl: thumbnailLink }),
})

async function request(path: string, options: RequestInit = {}): Promise<Response> {
  const headers = new Headers(options.headers)
  headers.set('Authorization', `Bearer ${await getAccessToken()}`)
  return fetch(`${googleDriveHost()}/drive/v3/files${path}`, { ...options, headers })
}
export async function readOrFail<T>(answer: Response, failure: string): Promise<T> {
  const body = (await answer.json().catch(() => null)) as (T & { error?: { message?: string } }) | null
  if (answer.ok && body) return body
  throw new Error(body?.error?.message || failure)
}
async function list(condition: string, pageSize: number, failure: string): Promise<CloudItem[]> {
  const query = new URLSearchParams({
    q: `${condition} and trashed=false`,
    fields: 'files(id,name,mimeType,modifiedTime,size,thumbnailLink)',
    orderBy: 'folder,name',
    pageSize: String(pageSize),
  })
  const { files = [] } = await readOrFail<{ files?: DriveFile[] }>(await request(`?${query.toString()}`), failure)
  return files.map(toCloudItem)
}

async function fetchThumbnail(address: string, token: string): Promise<string | null> {
  const url = new URL(address)
  url.searchParams.set('access_token', token)
  const answer = await fetch(url)
  return answer.ok ? URL.createObjectURL(await answer.blob()) : null
}

export const googleDriveProvider: CloudStorageProvider = {
  providerId: 'gdrive',
  displayName: 'Google Drive',
  rootFolder: { id: 'root', name: 'My Drive' },
  isConnected: () => Boolean(readGoogleDriveToken()?.access_token),
  listFolder: (folder) => list(`${quoted(folder?.id || 'root')} in parents`, 200, 'Failed to list folder'),
  search: (text) => list(`name contains ${quoted(text)}`, 50, 'Search failed'),
  async createFolder(name, parent) {
    const answer = await request('', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ name, mimeType: folderType, parents: [parent?.id || 'root'] }),
    })
    const made = await readOrFail<DriveFile>(answer, 'Failed to create folder')
    return { id: made.id, name: made.name, type: 'folder' }
  },
  async fetchThumbnails(items) {
    const pictures = new Map<string, string>()
    const token = await getAccessToken().catch(() => null)
    const waiting = token ? items.filter(({ thumbnailUrl }) => thumbnailUrl) : []
    const work = async () => {
      for (let item = waiting.shift(); item; item = waiting.shift()) {
        const picture = await fetchThumbnail(item.thumbnailUrl!, token!).catch(() => null)
        if (picture) pictures.set(item.id, picture)
      }
    }
    await Promise.all(Array.from({ length: thumbnailWorkers }, work))
    return pictures
  },
  async downloadRange(fileId, lastByte) {
    try {
      const headers = { Range: `bytes=0-${lastByte}` }
      const answer = await request(`/${encodeURIComponent(fileId)}?alt=media`, { headers })
      return answer.ok ? new Uint8Array(await answer.arrayBuffer()) : null
    } catch {
      return null
    }
  },
}

export async function downloadDriveFile(fileId: string): Promise<Uint8Array<ArrayBuffer>> {
  const answer = await request(`/${encodeURIComponent(fileId)}?alt=media`)
  if (!answer.ok) throw new Error(`Google Drive download failed: ${answer.status}`)
  return new Uint8Array(await answer.arrayBuffer())
}
