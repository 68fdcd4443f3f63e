import { isRecord } from '../../model/equality.ts'
import { contentBase } from '../app/makerServices.ts'
import { createSnapshot } from '../collab/snapshot.ts'
import { fetchTileBundle, placeTileBundle, type TileBundle } from './tileBundle.ts'

export interface PictureKeys {
  '1x': string
  '2x'?: string
}
export interface SitePackEntry {
  /** Of everything that its pictures were made of. */
  key: string
  text: { title: string; designer?: string; tags?: string[]; href?: string }
  /** The key of a tile bundle that shows the pack. */
  layers?: string
  /** That of its featured design, where it has one. */
  design?: string
  /** Its pictures in each component, under the component's short name. */
  [component: string]: unknown
}
export interface SitePageRecord {
  route: string
  html: string
  fallback?: string
  /** The keys of the bundles that stand in it. */
  bundles?: string[]
}
/** `site.json`, the published website's table of contents. Keys hang from `base`. */
export interface SiteManifest {
  version: 1
  generatedAt: string
  tokensVersion: string
  base: string
  components: Record<string, { templateHash: string }>
  packs: Record<string, SitePackEntry | undefined>
  pages: SitePageRecord[]
  renderer?: string
  theme?: object
  featured: string[]
  rows: { title: string; slugs: string[] }[]
  nav?: { sections?: { id: string; label: string }[] }
}

/** The site is stored as a pack of this name. */
export const sitePackName = 'site'
export const siteBase = (): string => `${contentBase()}/vty-content/${sitePackName}`
export const addressOfKey = (base: string, key: string): string =>
  `${base.replace(/\/$/, '')}/${key.split('/').map(encodeURIComponent).join('/')}`

const manifestTimeLimitMs = 8000
const backoffMs = [10_000, 60_000, 300_000]
/** Longer than caches keep the manifest before. */
const holdMs = 5 * 60_000

const isManifest = (body: unknown): body is SiteManifest =>
  isRecord(body) &&
  body['version'] === 1 &&
  isRecord(body['packs']) &&
  Array.isArray(body['featured']) &&
  Array.isArray(body['rows']) &&
  body['rows'].every((row) => isRecord(row) && Array.isArray(row['slugs']))

export async function readSiteManifest(timeoutMs = manifestTimeLimitMs): Promise<SiteManifest | null> {
  const complain = (event: string, text: string) => (console.warn(`[site] ${event}: site.json ${text}`), null)
  const request = { cache: 'no-cache', signal: AbortSignal.timeout(timeoutMs) } as const
  const response = await fetch(`${siteBase()}/site.json`, request).catch(() => null)
  if (!response) return complain('manifest.error', 'request failed (network error or timeout)')
  if (response.status === 404) return null
  if (!response.ok) return complain('manifest.error', `request failed with status ${response.status}`)
  const body: unknown = await response.json().catch(() => null)
  return isManifest(body) ? body : complain('manifest.malformed', 'response was malformed — ignoring')
}

const kept = createSnapshot<SiteManifest | null>(null)
/** The last good one. */
export const heldSiteManifest = kept.get
export const subscribeSiteManifest = kept.subscribe
/** How many packs this window has just published, until the catalogue has told so. */
export const justPublishedCount = createSnapshot<number | null>(null)

interface SiteManifestState {
  failures: number
  nextAllowedAt: number
  /** Until then the manifest that this window published holds. */
  heldUntil: number
  inFlight: Promise<SiteManifest | null> | null
}
const fresh: SiteManifestState = { failures: 0, nextAllowedAt: 0, heldUntil: 0, inFlight: null }
let state = { ...fresh }
let generation = 0

async function readAndKeep(timeoutMs: number | undefined): Promise<SiteManifest | null> {
  const startedIn = generation
  const manifest = await readSiteManifest(timeoutMs)
  if (startedIn !== generation) return kept.get()
  const failures = manifest ? 0 : state.failures + 1
  state = { ...fresh, failures, nextAllowedAt: failures && Date.now() + (backoffMs[failures - 1] ?? backoffMs.at(-1)!) }
  if (manifest) kept.set(manifest)
  return kept.get()
}

/** One request at a time, and none for a while after a failure or a publish, unless forced. */
export async function fetchSiteManifest(options: { force?: boolean; timeoutMs?: number } = {}) {
  if (options.force) return readAndKeep(options.timeoutMs)
  if (Date.now() < Math.max(state.heldUntil, state.nextAllowedAt)) return kept.get()
  return (state.inFlight ??= readAndKeep(options.timeoutMs))
}

/** Readers see what was just published, while caches still serve the manifest before it. */
export function adoptLocalManifest({ localManifest }: { localManifest: SiteManifest }): void {
  generation++
  state = { ...fresh, heldUntil: Date.now() + holdMs }
  justPublishedCount.set(Object.keys(localManifest.packs).length)
  kept.set(localManifest)
}

/** Null when the published site has none for the pack. */
export async function loadPackTileBundle(manifest: SiteManifest, slug: string): Promise<TileBundle | null> {
  const key = manifest.packs[slug]?.layers
  if (typeof key !== 'string') return null
  const address = addressOfKey(manifest.base || siteBase(), key)
  const bundle = await fetchTileBundle(address)
  return bundle && placeTileBundle(bundle, address)
}
