import { create } from 'zustand'
import { isRecord } from '../../model/equality.ts'
import { errorText } from '../../services/app/errorText.ts'
import { siteEnvironment } from '../../services/app/makerServices.ts'
import { toastService } from '../../services/app/toastService.ts'
import { homeScope } from './curationEdits.ts'
import { readCuration } from './readCuration.ts'
import type { SiteCuration, SiteData } from './records.ts'
import { siteApi, SiteApiError, type SiteBuild } from './siteApi.ts'
import { defaultCuration, fetchSiteData } from './siteData.ts'

export const websiteTiming = { startLimitMs: 20_000, pollMs: 2000, followLimitMs: 300_000 }

export interface WebsiteJob {
  kind: 'preview' | 'publish' | 'rollback'
  phase: 'starting' | 'building' | 'done' | 'failed' | 'timeout'
  buildId: string | null
  message: string | null
}
interface WebsiteState {
  load: 'idle' | 'loading' | 'ready' | 'unreachable' | 'failed'
  siteData: SiteData | null
  published: SiteCuration | null
  publishedVersion: string | null
  publishedIsDefault: boolean
  /** What the panes edit. */
  draft: SiteCuration | null
  warnings: string[]
  selection: { scope: string; rowId: string | null }
  /** The published version that the draft started from. */
  basedOn: string | null
  job: WebsiteJob | null
  conflict: boolean
  builds: SiteBuild[]
  historyError: string | null
  staleData: boolean
}

const atHome = { scope: homeScope, rowId: null }
const idle: WebsiteState = {
  load: 'idle',
  siteData: null,
  published: null,
  publishedVersion: null,
  publishedIsDefault: true,
  draft: null,
  warnings: [],
  selection: atHome,
  basedOn: null,
  job: null,
  conflict: false,
  builds: [],
  historyError: null,
  staleData: false,
}
export const useWebsiteStore = create<WebsiteState>()(() => idle)
const { getState, setState } = useWebsiteStore
const env = () => ({ env: siteEnvironment() })

export const normalizeCuration = (curation: unknown, siteData: SiteData) =>
  readCuration(curation, defaultCuration(siteData))
export const isJobRunning = (job: WebsiteJob | null): boolean => job?.phase === 'starting' || job?.phase === 'building'

const draftKey = () => `hesk-website-draft-${siteEnvironment()}`
/** With the version that it started from: else a draft of last week would overwrite what a colleague has published. */
function saveLocalDraft(draft: SiteCuration | null): void {
  try {
    if (draft) localStorage.setItem(draftKey(), JSON.stringify({ draft, basedOn: getState().basedOn }))
    else localStorage.removeItem(draftKey())
  } catch (error) {
    toastService.warning(`Your edits of the website can't be kept over a restart: ${errorText(error)}`)
  }
}
function loadLocalDraft(): { draft: unknown; basedOn: string | null } | null {
  try {
    const kept: unknown = JSON.parse(localStorage.getItem(draftKey()) ?? 'null')
    return isRecord(kept)
      ? { draft: kept['draft'], basedOn: typeof kept['basedOn'] === 'string' ? kept['basedOn'] : null }
      : null
  } catch {
    return null
  }
}

/** Before anything was published, the site shows what its data give. */
const resolvePublishedCuration = (siteData: SiteData, published: unknown): SiteCuration =>
  published == null ? defaultCuration(siteData) : normalizeCuration(published, siteData).curation
const withDraft = (draft: SiteCuration, siteData = getState().siteData!) => ({
  draft,
  warnings: normalizeCuration(draft, siteData).warnings,
})
const asPublished = (
  { curation, versionId = null }: Awaited<ReturnType<typeof siteApi.currentCuration>>,
  siteData: SiteData,
) => ({
  published: resolvePublishedCuration(siteData, curation),
  publishedVersion: versionId,
  publishedIsDefault: curation == null,
  basedOn: versionId,
})

export async function bootstrap(): Promise<void> {
  if (getState().load === 'loading') return
  setState({ load: 'loading' })
  let timer: ReturnType<typeof setTimeout> | undefined
  const late = new Promise<[]>((resolve) => (timer = setTimeout(resolve, websiteTiming.startLimitMs, [])))
  try {
    const [siteData, current] = await Promise.race([
      Promise.all([fetchSiteData(), siteApi.currentCuration(env())]),
      late,
    ])
    if (!siteData || !current) return setState({ load: 'unreachable' })
    const read = asPublished(current, siteData)
    const kept = loadLocalDraft()
    const draft = kept ? normalizeCuration(kept.draft, siteData).curation : read.published
    setState({
      load: 'ready',
      siteData,
      ...read,
      ...(kept && { basedOn: kept.basedOn }),
      ...withDraft(draft, siteData),
    })
  } catch (error) {
    setState({ load: error instanceof SiteApiError && error.status === 0 ? 'unreachable' : 'failed' })
  } finally {
    clearTimeout(timer)
  }
}

export function edit(change: (curation: SiteCuration) => SiteCuration): void {
  const { draft, siteData } = getState()
  if (!draft || !siteData) return
  setState(withDraft(change(draft)))
  saveLocalDraft(getState().draft)
}

export function resetToPublished(): void {
  const { published, publishedVersion: basedOn, siteData } = getState()
  if (!published || !siteData) return
  saveLocalDraft(null)
  setState({ ...withDraft(published), basedOn, selection: atHome })
}

export const select = (scope: string, rowId: string | null = null): void => setState({ selection: { scope, rowId } })
export const dismissJob = (): void => setState({ job: null })

export async function reloadPublished({ replaceDraft = false } = {}): Promise<boolean> {
  const { siteData } = getState()
  if (!siteData) return false
  setState({ ...asPublished(await siteApi.currentCuration(env()), siteData), conflict: false })
  if (replaceDraft || !getState().draft) resetToPublished()
  else saveLocalDraft(getState().draft)
  return true
}

async function readBuilds(): Promise<SiteBuild[]> {
  const builds = await siteApi.builds(env())
  setState({ builds, historyError: null, staleData: builds[0]?.stale === true })
  return builds
}
export const refreshBuilds = (): Promise<unknown> =>
  readBuilds().catch((error: unknown) => setState({ historyError: errorText(error) }))

async function pollBuild(buildId: string, kind: WebsiteJob['kind']): Promise<void> {
  const job: WebsiteJob = { kind, phase: 'building', buildId, message: null }
  const end = (phase: WebsiteJob['phase'], message: string | null = null) => {
    if (getState().job === job) setState({ job: { ...job, phase, message } })
  }
  setState({ job })
  for (const until = Date.now() + websiteTiming.followLimitMs; Date.now() < until;) {
    await new Promise((resolve) => setTimeout(resolve, websiteTiming.pollMs))
    if (getState().job !== job) return
    const build = (await readBuilds().catch(() => [])).find((one) => one.buildId === buildId)
    if (build?.status === 'failed') return end('failed', build.error || 'The build failed.')
    if (build && build.status !== 'building') return end('done')
  }
  end('timeout', 'This is taking longer than expected. It may still finish — check History in a minute.')
}

export async function publish(preview: boolean): Promise<void> {
  const { draft, siteData, job, basedOn } = getState()
  if (!draft || !siteData || isJobRunning(job)) return
  const { curation } = normalizeCuration(draft, siteData)
  const kind = preview ? 'preview' : 'publish'
  setState({ job: { kind, phase: 'starting', buildId: null, message: null }, conflict: false })
  try {
    const { buildId, curationVersionId } = await siteApi.publish({ ...env(), curation, basedOn, preview })
    if (!preview) {
      const published = { published: curation, publishedVersion: curationVersionId, publishedIsDefault: false }
      setState({ ...published, basedOn: curationVersionId })
      // What was edited while the call was on its way is still unpublished.
      saveLocalDraft(getState().draft === draft ? null : getState().draft)
    }
    await pollBuild(buildId, kind)
  } catch (error) {
    if (error instanceof SiteApiError && error.isConflict) setState({ job: null, conflict: true })
    else setState({ job: { kind, phase: 'failed', buildId: null, message: errorText(error) } })
  }
}

export async function rollback(buildId: string): Promise<void> {
  if (isJobRunning(getState().job)) return
  const job: WebsiteJob = { kind: 'rollback', phase: 'starting', buildId, message: null }
  setState({ job, conflict: false })
  try {
    await siteApi.rollback({ ...env(), buildId })
    await reloadPublished({ replaceDraft: true })
    await pollBuild(buildId, 'rollback')
  } catch (error) {
    setState({ job: { ...job, phase: 'failed', message: errorText(error) } })
  }
}
