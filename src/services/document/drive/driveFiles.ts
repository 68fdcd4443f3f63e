import { googleDriveHost } from '../../google/googleSettings.ts'
import { getAccessToken, GoogleDriveError } from '../../google/googleToken.ts'

export const googleDocType = 'application/vnd.google-apps.document'
export interface DriveDocumentBody {
  /** As Drive sent it. */
  text: string
  fileName: string
  fileId: string
  mimeType: string
  modifiedTime: string
}
export interface SavedDriveFile {
  success: true
  fileId: string
  fileName: string
  webViewLink: string
  modifiedTime: string
}

const fileAddress = (fileId: string) => `${googleDriveHost()}/drive/v3/files/${encodeURIComponent(fileId)}`

async function fetchWithDriveAuth(token: string, address: string, failure: string): Promise<Response> {
  const answer = await fetch(address, { headers: { Authorization: `Bearer ${token}` } }).catch(() => null)
  if (!answer) throw new GoogleDriveError(failure, 'NETWORK')
  if (answer.ok) return answer
  const { status } = answer
  if (status === 401) throw new GoogleDriveError('NOT_CONNECTED', 'NOT_CONNECTED', status)
  throw new GoogleDriveError(failure, status === 404 ? 'NOT_FOUND' : status === 403 ? 'FORBIDDEN' : 'NETWORK', status)
}

async function readMetadata<Fields>(fileId: string, fields: string): Promise<Fields> {
  const address = `${fileAddress(fileId)}?fields=${fields}`
  return (await (
    await fetchWithDriveAuth(await getAccessToken(), address, 'Failed to fetch file metadata')
  ).json()) as Fields
}

export async function fetchDriveDocument(fileId: string, fallbackName: string): Promise<DriveDocumentBody> {
  type Metadata = { mimeType: string; name?: string; modifiedTime: string }
  const { mimeType, name, modifiedTime } = await readMetadata<Metadata>(fileId, 'mimeType,name,modifiedTime')
  const [request, failure] =
    mimeType === googleDocType
      ? ['/export?mimeType=text/html', 'Failed to export Google Doc as HTML']
      : ['?alt=media', 'Failed to download file']
  const answer = await fetchWithDriveAuth(await getAccessToken(), fileAddress(fileId) + request, failure)
  return { text: await answer.text(), fileName: name || fallbackName, fileId, mimeType, modifiedTime }
}

export async function checkDriveDocUpToDate(fileId: string, knownTime: string | null | undefined) {
  const { modifiedTime, trashed } = await readMetadata<{ modifiedTime: string; trashed?: boolean }>(
    fileId,
    'modifiedTime,trashed',
  )
  return { upToDate: modifiedTime === knownTime, remoteModifiedTime: modifiedTime, trashed: trashed === true }
}

const boundary = '-------hesk_editor_boundary'
export async function saveDocumentToDrive(
  html: string,
  name: string,
  { fileId, parentId }: { fileId?: string | null | undefined; parentId?: string | undefined } = {},
): Promise<SavedDriveFile> {
  const metadata = { name, mimeType: googleDocType, ...(!fileId && parentId && { parents: [parentId] }) }
  const part = (type: string, text: string) => [`--${boundary}`, `Content-Type: ${type}`, '', text]
  const body = [
    ...part('application/json; charset=UTF-8', JSON.stringify(metadata)),
    // Words that spell the boundary would end the part.
    ...part('text/html', html.replaceAll(boundary, `&#45;${boundary.slice(1)}`)),
    `--${boundary}--`,
  ].join('\r\n')
  const path = `/upload/drive/v3/files${fileId ? `/${encodeURIComponent(fileId)}` : ''}`
  const answer = await fetch(
    `${googleDriveHost()}${path}?uploadType=multipart&fields=id,name,webViewLink,modifiedTime`,
    {
      method: fileId ? 'PATCH' : 'POST',
      headers: {
        Authorization: `Bearer ${await getAccessToken()}`,
        'Content-Type': `multipart/related; boundary=${boundary}`,
      },
      body,
    },
  )
  type Saved = { id: string; name: string; webViewLink?: string; modifiedTime: string; error?: { message?: string } }
  const saved = (await answer.json().catch(() => null)) as Saved | null
  if (!answer.ok || !saved) throw new Error(saved?.error?.message || 'Failed to save document')
  return {
    success: true,
    fileId: saved.id,
    fileName: saved.name,
    webViewLink: saved.webViewLink ?? '',
    modifiedTime: saved.modifiedTime,
  }
}

const statusOfCode: Record<string, string> = {
  NOT_CONNECTED: 'disconnected',
  NOT_FOUND: 'missing',
  FORBIDDEN: 'forbidden',
}
/** Undefined for a failure that says nothing about the link, such as a network that is down. */
export const linkStatusOf = (error: unknown): string | undefined =>
  error instanceof GoogleDriveError ? statusOfCode[error.code] : undefined
