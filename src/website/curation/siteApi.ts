import { isRecord } from '../../model/equality.ts'
import { backendBase, getValidBearerToken } from '../../services/account/index.ts'
import { bearerHeader, firstText, postJson, readRecord } from '../../services/account/jsonAnswers.ts'
import type { LiveState } from './liveState.ts'
import type { SiteCuration } from './records.ts'

/** Its message is for the person. */
export class SiteApiError extends Error {
  constructor(
    message: string,
    /** 0: the server is out of reach. */
    readonly status: number,
    readonly fields: Record<string, string> = {},
  ) {
    super(message)
  }
  /** Somebody else has published since `basedOn`. */
  get isConflict(): boolean {
    return this.status === 409
  }
}

export interface SiteBuild {
  buildId: string
  status: 'building' | 'failed' | 'live' | 'superseded' | 'preview' | (string & {})
  preview?: boolean
  by: string
  at: string
  /** The catalogue data behind it were more than 48 hours old. */
  stale?: boolean
  error?: string
}
export interface LiveAnswer {
  live?: Record<string, unknown> | null
  lastChange?: { by?: string; at?: string } | null
}
interface SiteApiSettings {
  apiBase?: string
  getToken?: () => Promise<string | null> | string | null
  fetchImpl?: typeof fetch
}
interface Env {
  env: string
}

export function createSiteApi({ apiBase, getToken = getValidBearerToken, fetchImpl }: SiteApiSettings = {}) {
  async function request<Answer>(method: string, path: string, body?: object): Promise<Answer> {
    const token = await getToken()
    if (!token) throw new SiteApiError('Sign in to publish the website.', 401)
    const sent = { ...(body ? postJson(body, token) : { headers: bearerHeader(token) }), method }
    const response = await (fetchImpl ?? fetch)(`${apiBase ?? backendBase()}/api/site/${path}`, sent).catch(() => null)
    if (!response) throw new SiteApiError("Couldn't reach the server. Check your connection and try again.", 0)
    const answer = await readRecord(response)
    if (response.ok) return answer as Answer
    const { error, warnings, fields } = answer
    const sentences = [
      firstText(error) ?? `The server answered ${response.status}.`,
      ...(Array.isArray(warnings) ? (warnings as string[]) : []),
    ]
    throw new SiteApiError(
      sentences.join(' '),
      response.status,
      isRecord(fields) ? (fields as Record<string, string>) : {},
    )
  }
  return {
    currentLive: ({ env }: Env) => request<LiveAnswer>('GET', `live?env=${env}`),
    saveLive: (body: Env & { live: LiveState }) => request<LiveAnswer>('PUT', 'live', body),
    publish: (body: Env & { curation: SiteCuration; basedOn: string | null; preview?: boolean }) =>
      request<{ buildId: string; curationVersionId: string }>('POST', 'publish', {
        ...body,
        preview: body.preview === true,
      }),
    builds: async ({ env }: Env) => (await request<{ builds?: SiteBuild[] }>('GET', `builds?env=${env}`)).builds ?? [],
    rollback: (body: Env & { buildId: string }) => request<object>('POST', 'rollback', body),
    currentCuration: ({ env }: Env) =>
      request<{ curation?: unknown; versionId?: string | null }>('GET', `curation?env=${env}`),
  }
}
export const siteApi = createSiteApi()
