import {
  MAX_ORG_RESOLVE_ITEMS,
  putToPresignedUrl,
  requestContentUploadUrl,
  requestSessionUploadUrl,
  resolveOrgAssets,
  statusOf,
  type ResolveAnswer,
  type ServiceAccess,
  type UploadRequest,
  type UploadTicket,
  type VerifiedItem,
} from '../client/index.ts'

type Progress = (sent: number, total: number) => void
export interface UploadRoutes {
  /** Which service it is: one that fails is left alone for a while. */
  server: string
  resolve: (items: VerifiedItem[]) => Promise<(ResolveAnswer | undefined)[]>
  perItemRequestUpload: (request: UploadRequest) => Promise<UploadTicket>
  legacyRequestUpload: (request: UploadRequest) => Promise<UploadTicket>
  put: typeof putToPresignedUrl
}
export interface Uploader {
  /** Asks for many at once what `upload` would ask one by one. Never fails. */
  prefetchUploads(requests: readonly UploadRequest[]): Promise<unknown>
  /** Answers the public address. The bytes are only read and sent when the service lacks them. */
  upload(request: UploadRequest, read: () => Blob | Promise<Blob>, onProgress?: Progress): Promise<string>
}

const tuning = { coolDownMs: 30_000, answerLifeMs: 60_000, attempts: 3, retryDelayMs: 500 }
const failedAt = new Map<string, number>()
const verifiedObjects = new Map<string, VerifiedItem>()
/** What the service is known to hold at this address. */
export const verifiedObjectOf = (url: string): VerifiedItem | undefined => verifiedObjects.get(url)

const itemOf = ({ contentHash, ...rest }: UploadRequest): VerifiedItem => ({ sha256: contentHash, ...rest })
const keyOf = ({ contentHash, ext }: UploadRequest) => `${contentHash}.${ext}`

export function createVerifiedUploader(routes: UploadRoutes): Uploader {
  const answers = new Map<string, { at: number; answer: ResolveAnswer | undefined }>()
  /** By the address to which the bytes of a verified upload go. */
  const pending = new Map<string, { request: UploadRequest; publicUrl: string; headers: ResolveAnswer['headers'] }>()
  const isFresh = (request: UploadRequest) => Date.now() - (answers.get(keyOf(request))?.at ?? 0) < tuning.answerLifeMs

  async function resolveBatch(requests: readonly UploadRequest[]): Promise<boolean> {
    if (Date.now() - (failedAt.get(routes.server) ?? 0) < tuning.coolDownMs) return false
    const asked = [...new Map(requests.filter((one) => !isFresh(one)).map((one) => [keyOf(one), one])).values()]
    try {
      while (asked.length) {
        const batch = asked.splice(0, MAX_ORG_RESOLVE_ITEMS)
        const results = await routes.resolve(batch.map(itemOf))
        batch.forEach((request, index) => answers.set(keyOf(request), { at: Date.now(), answer: results[index] }))
      }
      return true
    } catch (error) {
      if (statusOf(error) >= 500 || statusOf(error) === 404) failedAt.set(routes.server, Date.now())
      return false
    }
  }

  async function requestUpload(request: UploadRequest): Promise<UploadTicket> {
    if (!isFresh(request) && !(await resolveBatch([request]))) return routes.legacyRequestUpload(request)
    const { status, publicUrl, uploadUrl, headers } = answers.get(keyOf(request))?.answer ?? {}
    if (!publicUrl || status === 'rejected') return routes.perItemRequestUpload(request)
    if (status === 'present' || !uploadUrl) {
      verifiedObjects.set(publicUrl, itemOf(request))
      return { publicUrl, alreadyExists: true }
    }
    answers.delete(keyOf(request))
    pending.set(uploadUrl, { request, publicUrl, headers })
    return { publicUrl, uploadUrl, alreadyExists: false }
  }

  async function putBytes(uploadUrl: string, blob: Blob, onProgress: Progress | undefined): Promise<void> {
    const { request, publicUrl, headers } = pending.get(uploadUrl) ?? {}
    pending.delete(uploadUrl)
    try {
      await routes.put(uploadUrl, blob, onProgress, headers)
      if (request) verifiedObjects.set(publicUrl!, itemOf(request))
    } catch (error) {
      if (!request || ![400, 403].includes(statusOf(error))) throw error
      const ticket = await routes.perItemRequestUpload(request)
      if (ticket.publicUrl !== publicUrl)
        throw new Error('verified upload refused and the per-item route names a different object', { cause: error })
      if (ticket.uploadUrl && !ticket.alreadyExists) await routes.put(ticket.uploadUrl, blob, onProgress)
    }
  }

  async function upload(...[request, read, onProgress]: Parameters<Uploader['upload']>): Promise<string> {
    const { publicUrl, uploadUrl, alreadyExists } = await requestUpload(request)
    if (uploadUrl && !alreadyExists) await putBytes(uploadUrl, await read(), onProgress)
    return publicUrl
  }

  return {
    prefetchUploads: resolveBatch,
    async upload(...given) {
      for (let attempt = 1; ; attempt++) {
        try {
          return await upload(...given)
        } catch (error) {
          if (attempt === tuning.attempts) throw error
          await new Promise((resolve) => setTimeout(resolve, tuning.retryDelayMs))
        }
      }
    },
  }
}

/** `access` is asked at every call: an upload outlasts a token. */
export const uploaderFor = (access: () => ServiceAccess, sessionId?: string): Uploader =>
  createVerifiedUploader({
    server: access().baseUrl,
    resolve: (items) => resolveOrgAssets(access(), items),
    perItemRequestUpload: (request) => requestContentUploadUrl(access(), request),
    legacyRequestUpload: (request) =>
      sessionId
        ? requestSessionUploadUrl({ ...access(), sessionId }, request)
        : requestContentUploadUrl(access(), request),
    put: putToPresignedUrl,
  })

/** By the platform, which does it beside the page's own work. */
export async function hashOfBytes(bytes: BufferSource): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('')
}
export const describeUpload = async (blob: Blob, ext: string): Promise<UploadRequest> => ({
  contentHash: await hashOfBytes(await blob.arrayBuffer()),
  ext,
  contentType: blob.type,
  byteSize: blob.size,
})
export const uploadBlob = async (uploader: Uploader, blob: Blob, ext: string): Promise<string> =>
  uploader.upload(await describeUpload(blob, ext), () => blob)
