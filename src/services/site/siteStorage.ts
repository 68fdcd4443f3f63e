import { backendBase, getValidBearerToken } from '../account/index.ts'
import { firstText, postJson, readRecord } from '../account/jsonAnswers.ts'
import { errorText } from '../app/errorText.ts'
import { isRecord } from '../../model/equality.ts'
import { requestUploadAddresses } from '../packs/submission/presign.ts'
import { sitePackName } from './siteManifest.ts'

export interface UploadEntry {
  /** From the site's root. */
  path: string
  bytes: Uint8Array
  contentType: string
  cacheControl: string
  /** In the order in which they go up: what a file names is there before it. */
  group: 'picture' | 'bundle' | 'renderer' | 'page' | 'manifest'
}
interface Backend {
  apiBase?: string
  token?: string
}

async function presign(entries: readonly UploadEntry[], backend: Backend): Promise<Record<string, unknown>> {
  const token = backend.token ?? (await getValidBearerToken())
  if (!token) throw new Error('Sign in to publish the site.')
  const files = entries.map(({ path, contentType, cacheControl }) => ({ path, contentType, cacheControl }))
  const response = await requestUploadAddresses({ packName: sitePackName, files }, { ...backend, token })
  const { error, presignedUrls } = await readRecord(response)
  if (!response.ok) throw new Error(`Presign refused: ${firstText(error) ?? `the server answered ${response.status}.`}`)
  if (!isRecord(presignedUrls)) throw new Error('Presign refused: the response was malformed.')
  return presignedUrls
}

async function put({ path, bytes, contentType, cacheControl }: UploadEntry, address: string | undefined) {
  if (!address) throw new Error(`Presign refused: no upload URL for ${path}.`)
  const headers = { 'Content-Type': contentType, 'Cache-Control': cacheControl }
  const response = await fetch(address, { method: 'PUT', headers, body: bytes as BodyInit })
  if (response.ok) return
  const said = /<Message>(.*?)<\/Message>/s.exec(await response.text().catch(() => ''))?.[1]
  throw new Error(`S3 refused ${path}: ${said ?? `status ${response.status}`}`)
}

export const createSiteUploader = (backend: Backend = {}) => ({
  /** One after the other, and none after one that failed. */
  async upload(entries: readonly UploadEntry[], onStored: (count: number) => void = () => {}): Promise<void> {
    if (!entries.length) return
    const addresses = await presign(entries, backend)
    for (const [index, entry] of entries.entries()) {
      await put(entry, firstText(addresses[entry.path]))
      onStored(index + 1)
    }
  },
})

export interface SweepResult {
  ok: boolean
  deleted: number
  /** Kept, as something still names them. */
  refused: string[]
  invalidationId: string | null
  error?: string
  /** It takes a staff account. */
  isForbidden?: boolean
}

/** Has the backend delete older files of the site. Never fails. */
export async function sweepSite(
  keys: readonly string[],
  { apiBase = backendBase(), token }: Backend = {},
): Promise<SweepResult> {
  const nothing = { deleted: 0, refused: [], invalidationId: null }
  if (!keys.length) return { ok: true, ...nothing }
  try {
    const bearer = token ?? (await getValidBearerToken())
    if (!bearer) return { ok: false, ...nothing, error: 'Sign in to sweep the site.' }
    const response = await fetch(`${apiBase}/api/site/sweep`, postJson({ keys }, bearer))
    const { error, deleted, refused, invalidationId } = await readRecord(response)
    const { ok, status } = response
    if (!ok)
      return {
        ok,
        ...nothing,
        error: firstText(error) ?? `The server answered ${status}.`,
        isForbidden: status === 403,
      }
    return {
      ok,
      deleted: Number(deleted) || 0,
      refused: Array.isArray(refused) ? refused : [],
      invalidationId: firstText(invalidationId) ?? null,
    }
  } catch (error) {
    return { ok: false, ...nothing, error: errorText(error) }
  }
}
