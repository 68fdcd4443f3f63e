import { bearerHeader } from '../account/jsonAnswers.ts'
import { errorText } from '../app/errorText.ts'
import { isRecord } from '../../model/equality.ts'
import { packsBase } from './packAddresses.ts'

export interface CatalogPack {
  slug: string
  id?: string | number
  name: string
  description?: string
  thumbnailUrl: string
  categoryIds: number[]
  /** The place of its category among the shelves. */
  categoryOrder?: number
  /** Such as "motions", "graphics", "designs". */
  contentHints: string[]
  publishedAt?: string
  updatedAt?: string
  formats?: string[]
  featured?: boolean
  /** The words on its slides: a text, a list of texts, or such by format. */
  textIndex?: unknown
  downloads7d?: number
  trending?: number
}
type CatalogSource = 'wordpress' | 'cloudfront-snapshot'
export interface CatalogResult {
  packs: CatalogPack[]
  /** No fresh read: whoever has a list keeps it. */
  fromCache: boolean
  source: CatalogSource | null
}
interface ReadOptions {
  force?: boolean
  timeoutMs?: number
}

const CATALOG_BACKOFF_MS = [5_000, 30_000, 120_000, 600_000]
const CATALOG_SNAPSHOT_TIMEOUT_MS = 4_000
const reuseMs = 1_800_000

export const packVersionStamp = (pack: CatalogPack | undefined): string | undefined =>
  pack?.updatedAt || pack?.publishedAt || undefined

/** Screens count on the lists and the name; everything else is carried along as it came. */
function packsOf(body: unknown): CatalogPack[] | null {
  const list: unknown = isRecord(body) ? body['packs'] : body
  if (!Array.isArray(list)) return null
  const listOf = <T>(value: T[]) => (Array.isArray(value) ? value : [])
  return list
    .filter((pack): pack is CatalogPack => isRecord(pack) && typeof pack['slug'] === 'string')
    .map((pack) => ({
      ...pack,
      name: String(pack.name || pack.slug),
      categoryIds: listOf(pack.categoryIds),
      contentHints: listOf(pack.contentHints),
    }))
}
const limitedTo = (ms: number | undefined) => (ms === undefined ? null : AbortSignal.timeout(ms))

/** Null when it is missing, unreadable or late. */
async function fetchCatalogSnapshot(timeoutMs = CATALOG_SNAPSHOT_TIMEOUT_MS): Promise<CatalogPack[] | null> {
  try {
    const response = await fetch(`${packsBase()}/catalog.json`, { signal: limitedTo(timeoutMs) })
    return response.ok ? packsOf(await response.json()) : null
  } catch {
    return null
  }
}

/** The list of published packs: from the content site, or from its copy beside the packs. */
export function createCatalogClient(report: (event: string, fields?: object) => void) {
  let known: CatalogPack[] = []
  let [failures, nextAllowedAt] = [0, 0]
  let inFlight: Promise<CatalogPack[]> | null = null
  let lastSource: CatalogSource | null = null

  async function fetchCatalogFromSite(
    base: string,
    token: string | null,
    { force: bustEdgeCache, timeoutMs }: ReadOptions,
  ) {
    const url = `${base.replace(/\/$/, '')}/wp-json/vty/v1/catalog${bustEdgeCache ? `?_=${Date.now()}` : ''}`
    const request = { signal: limitedTo(timeoutMs), cache: bustEdgeCache ? 'no-store' : 'default' } as const
    const ask = (shown: string | null) =>
      fetch(url, { ...request, headers: { 'Content-Type': 'application/json', ...bearerHeader(shown) } })
    const first = await ask(token)
    // The list is open to everybody, also to somebody whose token is refused.
    const response = token && (first.status === 401 || first.status === 403) ? await ask(null) : first
    if (!response.ok) throw new Error(`Failed to fetch catalog: ${response.status} ${response.statusText}`)
    const packs = packsOf(await response.json()) ?? []
    report('catalog.source', { source: 'wordpress', url, count: packs.length })
    return packs
  }

  async function readAndCount(base: string, token: string | null, options: ReadOptions): Promise<CatalogPack[]> {
    const startedAt = Date.now()
    report('fetch.start', { force: Boolean(options.force) })
    try {
      known = await fetchCatalogFromSite(base, token, options)
      failures = nextAllowedAt = 0
      report('fetch.done', { ms: Date.now() - startedAt, count: known.length })
      return known
    } catch (error) {
      const backoffMs = CATALOG_BACKOFF_MS[failures++] ?? CATALOG_BACKOFF_MS.at(-1)!
      nextAllowedAt = Date.now() + backoffMs
      report('fetch.error', { ms: Date.now() - startedAt, failures, backoffMs, message: errorText(error) })
      throw error
    }
  }
  const fetchCatalogWithBackoff = (base: string, token: string | null, options: ReadOptions) =>
    options.force
      ? readAndCount(base, token, options)
      : (inFlight ??= readAndCount(base, token, options).finally(() => (inFlight = null)))

  async function fromSnapshot(): Promise<CatalogResult> {
    const packs = await fetchCatalogSnapshot()
    report(packs ? 'snapshot.hit' : 'snapshot.miss', packs ? { count: packs.length } : {})
    return { packs: packs ?? [], fromCache: true, source: packs && 'cloudfront-snapshot' }
  }

  /** Spares a site that fails; `force` always reaches it. */
  async function fetchCatalogGuarded(
    base: string,
    token: string | null,
    options: ReadOptions & { hasLocalCache?: boolean } = {},
  ): Promise<CatalogResult> {
    const { force, hasLocalCache } = options
    if (!force && Date.now() < nextAllowedAt) {
      report('breaker.open', { failures, retryInMs: nextAllowedAt - Date.now() })
      if (known.length) return { packs: known, fromCache: true, source: 'wordpress' }
      return hasLocalCache ? { packs: [], fromCache: true, source: null } : fromSnapshot()
    }
    const copy = force || known.length || hasLocalCache || inFlight ? null : await fromSnapshot()
    const read = fetchCatalogWithBackoff(base, token, options)
    if (!copy?.source) return { packs: await read, fromCache: false, source: 'wordpress' }
    read.catch(() => {})
    return copy
  }

  /** For screens. `fetchedAt` is the time of the caller's last fresh read. */
  async function fetchPackCatalog(
    base: string,
    token: string | null,
    fetchedAt: number | null,
    { timeoutMs }: { timeoutMs: number },
  ): Promise<CatalogResult> {
    if (fetchedAt !== null && Date.now() - fetchedAt < reuseMs)
      return { packs: [], fromCache: true, source: lastSource }
    const deadline = Date.now() + timeoutMs
    const copy = await fetchCatalogSnapshot(Math.min(CATALOG_SNAPSHOT_TIMEOUT_MS, Math.floor(timeoutMs / 2)))
    const packs = copy ?? (await fetchCatalogFromSite(base, token, { timeoutMs: Math.max(0, deadline - Date.now()) }))
    lastSource = copy ? 'cloudfront-snapshot' : 'wordpress'
    return { packs, fromCache: false, source: lastSource }
  }

  return { fetchCatalogGuarded, fetchPackCatalog }
}

/** Where the window's reads are noted; nothing depends on it. */
export const catalogDiagnostics = { catalogEvent: (_event: string, _fields?: object): void => {} }
export const { fetchCatalogGuarded, fetchPackCatalog } = createCatalogClient((event, fields) =>
  catalogDiagnostics.catalogEvent(event, fields),
)
