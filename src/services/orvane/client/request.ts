import { putWithProgress } from '../../app/putWithProgress.ts'
import { readRecord } from '../../account/jsonAnswers.ts'
import type { CoOpControl, CoOperatorIdentity } from './records.ts'

/** How the service is reached. `refresh` answers a new token after the service refused this one. */
export interface ServiceAccess {
  baseUrl: string
  token?: string | null
  refresh?: () => Promise<string | null | undefined>
}

export class OrvaneApiError extends Error {
  readonly status: number
  readonly body: Record<string, unknown> | undefined
  constructor(status: number, message: string, body?: Record<string, unknown>) {
    super(message)
    this.name = 'OrvaneApiError'
    this.status = status
    this.body = body
  }
}
/** 0 when the service did not answer at all. */
export const statusOf = (error: unknown): number => (error instanceof OrvaneApiError ? error.status : 0)

export const FOLLOWER_NEVER_PUBLISHES = 'follower-never-publishes'
export const serviceLimits = { callMs: 10_000, largeCallMs: 20_000 }

const identities = new Map<string, CoOperatorIdentity>()
const joinedAsViewer = new Set<string>()
export function setCoOperatorIdentity(sessionId: string, identity: CoOperatorIdentity | null): void {
  if (identity) identities.set(sessionId, identity)
  else identities.delete(sessionId)
}
export function setJoinedViewer(sessionId: string, isViewer: boolean): void {
  if (isViewer) joinedAsViewer.add(sessionId)
  else joinedAsViewer.delete(sessionId)
}

type RefusalHandler = (refusal: { error: string; control: CoOpControl | null }) => void
const controlRefusals = new Set(['not-driver', 'not-host', 'control-locked'])
let handleRefusal: RefusalHandler = () => {}
export const onCoOperatorRefusal = (handler: RefusalHandler): void => void (handleRefusal = handler)

function identityHeaders(sessionId: string | undefined): Record<string, string> {
  const identity = identities.get(sessionId ?? '')
  if (!identity) return {}
  return {
    'X-Controller-Id': identity.controllerId,
    // Headers take Latin letters only.
    'X-Controller-Name': encodeURIComponent(identity.name),
    ...(identity.publisherKey && { 'X-Publisher-Key': identity.publisherKey }),
  }
}

export interface RequestOptions {
  body?: unknown
  sessionId?: string | undefined
  /** It changes what phones and screens show: only the host may. */
  publishes?: boolean
  limitMs?: number
}

async function send(method: string, url: string, token: string | null | undefined, options: RequestOptions) {
  const { body, sessionId, limitMs = serviceLimits.callMs } = options
  const headers = {
    ...identityHeaders(sessionId),
    ...(body !== undefined && { 'Content-Type': 'application/json' }),
    ...(token && { Authorization: `Bearer ${token}` }),
  }
  const sent = body === undefined ? {} : { body: JSON.stringify(body) }
  try {
    return await fetch(url, { method, headers, ...sent, cache: 'no-store', signal: AbortSignal.timeout(limitMs) })
  } catch (error) {
    const isLate = error instanceof Error && error.name === 'TimeoutError'
    throw new Error(`Network: Orvane ${isLate ? 'did not answer in time' : 'could not be reached'}`, { cause: error })
  }
}

export async function request<Answer = void>(
  { baseUrl, token, refresh }: ServiceAccess,
  method: string,
  path: string,
  options: RequestOptions = {},
): Promise<Answer> {
  if (options.publishes && joinedAsViewer.has(options.sessionId ?? ''))
    throw new OrvaneApiError(409, FOLLOWER_NEVER_PUBLISHES)
  const url = `${baseUrl}${path}`
  let response = await send(method, url, token, options)
  const fresh = response.status === 401 && token ? await refresh?.() : null
  if (fresh) response = await send(method, url, fresh, options)
  if (response.ok) return (response.status === 204 ? undefined : await response.json()) as Answer
  const body = await readRecord(response)
  const message = typeof body['error'] === 'string' ? body['error'] : `${method} ${url} → ${response.status}`
  if (response.status === 409 && controlRefusals.has(message))
    handleRefusal({ error: message, control: (body['control'] as CoOpControl | undefined) ?? null })
  throw new OrvaneApiError(response.status, message, body)
}

/** A path with its ids percent-encoded. */
export const at = (parts: TemplateStringsArray, ...ids: string[]): string =>
  String.raw({ raw: parts }, ...ids.map(encodeURIComponent))

/** The service, and one of its sessions. */
export interface SessionAccess extends ServiceAccess {
  sessionId: string
}
/** A request below the session's own address. */
export const inSession = <Answer = void>(
  access: SessionAccess,
  method: string,
  path: string,
  body?: unknown,
  options: RequestOptions = {},
): Promise<Answer> =>
  request(access, method, at`/sessions/${access.sessionId}` + path, { body, sessionId: access.sessionId, ...options })

/** To the storage itself, which takes no token. */
export async function putToPresignedUrl(
  url: string,
  blob: Blob,
  onProgress?: (sent: number, total: number) => void,
  headers: Record<string, string> = { 'Content-Type': blob.type || 'application/octet-stream' },
): Promise<void> {
  const status = await putWithProgress(url, blob, { headers, onProgress })
  if (!status) throw new Error('network error during upload')
  if (status >= 300) throw new OrvaneApiError(status, `upload failed with status ${status}`)
}
