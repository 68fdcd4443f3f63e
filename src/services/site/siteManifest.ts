import { contentBase } from '../app/makerServices.ts'
import { createSnapshot } from '../collab/snapshot.ts'
import { isRecord } from '../projectFolder/model/equality.ts'

/** `site.json`, the published website's table of contents, as far as the catalogue follows it. */
export interface SiteManifest {
  version: 1
  /** Relative keys hang from it. */
  base?: string
  /** By slug. `layers` is the key of a tile bundle that shows the pack. */
  packs: Record<string, { layers?: string } | undefined>
  featured: string[]
  rows: { title: string; slugs: string[] }[]
  nav?: { sections?: { id: string; label: string }[] }
}

export const siteBase = (): string => `${contentBase()}/site`
const timeLimitMs = 8000
const backoffMs = [10_000, 60_000, 300_000]

const isManifest = (body: unknown): body is SiteManifest =>
  isRecord(body) &&
  body['version'] === 1 &&
  isRecord(body['packs']) &&
  Array.isArray(body['featured']) &&
  Array.isArray(body['rows']) &&
  body['rows'].every((row) => isRecord(row) && Array.isArray(row['slugs']))

async function readSiteManifest(): Promise<SiteManifest | null> {
  const complain = (text: string) => (console.warn(`[siteManifest] site.json ${text}`), null)
  const request = { cache: 'no-cache', signal: AbortSignal.timeout(timeLimitMs) } as const
  const response = await fetch(`${siteBase()}/site.json`, request).catch(() => null)
  if (!response) return complain('request failed (network error or timeout)')
  if (!response.ok) return response.status === 404 ? null : complain(`request failed with status ${response.status}`)
  const body: unknown = await response.json().catch(() => null)
  return isManifest(body) ? body : complain('response was malformed — ignoring')
}

/** The last good one. */
export const siteManifest = createSnapshot<SiteManifest | null>(null)
let [failures, nextAllowedAt] = [0, 0]
let inFlight: Promise<SiteManifest | null> | null = null

async function readAndKeep(): Promise<SiteManifest | null> {
  const manifest = await readSiteManifest()
  failures = manifest ? 0 : failures + 1
  nextAllowedAt = manifest ? 0 : Date.now() + (backoffMs[failures - 1] ?? backoffMs.at(-1)!)
  if (manifest) siteManifest.set(manifest)
  return siteManifest.get()
}

/** One request at a time, and none for a while after a failure, unless forced. */
export async function fetchSiteManifest({ force = false } = {}): Promise<SiteManifest | null> {
  if (force) return readAndKeep()
  if (Date.now() < nextAllowedAt) return siteManifest.get()
  return (inFlight ??= readAndKeep().finally(() => (inFlight = null)))
}
