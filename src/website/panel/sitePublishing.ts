import { create } from 'zustand'
import { loadGoogleFontServableCheck } from '../../exports/tiles/index.ts'
import { buildResolverContext } from '../../hooks/editorStore/resolverContext.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { useStaffStatus } from '../../hooks/useStaffStatus.ts'
import { errorText } from '../../services/app/errorText.ts'
import { buildSiteThemeTokens } from '../../services/brands/siteThemeTokens.ts'
import { adoptLocalManifest } from '../../services/site/siteManifest.ts'
import { sweepSite, type SweepResult } from '../../services/site/siteStorage.ts'
import rendererJs from '../../services/site/tileRenderer.ts?script=HeskTileRenderer'
import { locateSiteComponents, type SiteComponentsLocation } from '../components/siteComponentsProject.ts'
import { publishSite, refusedPublish, type PublishProgress, type PublishResult } from '../publish/publishSite.ts'

export type PublishMode = 'dry' | 'publish' | 'rebuild'
interface SitePublishing {
  location: SiteComponentsLocation | null
  running: PublishMode | null
  progress: PublishProgress | null
  last: { result: PublishResult; dryRun: boolean } | null
  sweep: SweepResult | 'running' | null
}

/** Outside the panel: a run goes on when the settings are closed, and no second one may start beside it. */
export const useSitePublishing = create<SitePublishing>()(() => ({
  location: null,
  running: null,
  progress: null,
  last: null,
  sweep: null,
}))
const { setState, getState } = useSitePublishing

export async function refreshSiteLocation(): Promise<SiteComponentsLocation> {
  await useEditorStore.getState().flushAutoSaveNow()
  const location = await locateSiteComponents()
  setState({ location })
  return location
}

export async function sweepOlderFiles(keys: readonly string[]): Promise<void> {
  setState({ sweep: 'running' })
  setState({ sweep: await sweepSite(keys) })
}

async function publishFrom(componentsProjectPath: string, mode: PublishMode): Promise<PublishResult> {
  const resolverCtx = buildResolverContext(useEditorStore.getState())
  const { activeBrandId, brandSnapshots } = useEditorStore.getState()
  const brand = brandSnapshots.find(({ brandId }) => brandId === activeBrandId)
  const isGoogleFont = await loadGoogleFontServableCheck()
  const theme = buildSiteThemeTokens(brand?.brandMeta?.kit, brand?.swatches, { isGoogleFont })
  const onProgress = (progress: PublishProgress) => setState({ progress })
  return publishSite({
    componentsProjectPath,
    theme,
    rendererJs,
    dryRun: mode === 'dry',
    rebuildAll: mode === 'rebuild',
    resolverCtx,
    onProgress,
  })
}

export async function runSitePublish(mode: PublishMode): Promise<void> {
  if (getState().running) return
  setState({ running: mode, progress: null, last: null, sweep: null })
  const dryRun = mode === 'dry'
  try {
    const location = await refreshSiteLocation()
    if (location.state !== 'ready') return
    const result = await publishFrom(location.path, mode)
    setState({ last: { result, dryRun } })
    if (result.manifest) adoptLocalManifest({ localManifest: result.manifest })
    if (result.supersededS3Keys.length && useStaffStatus.getState().status === 'staff')
      await sweepOlderFiles(result.supersededS3Keys)
  } catch (error) {
    console.error('[SitePanel] publish failed', error)
    setState({ last: { result: refusedPublish([`Publish stopped — ${errorText(error)}`]), dryRun } })
  } finally {
    setState({ running: null, progress: null })
  }
}
