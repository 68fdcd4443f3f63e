import { getValidBearerToken } from '../../services/account/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import { contentSiteBase } from '../../services/app/makerServices.ts'
import { onWorkspaceRootChanged } from '../../services/app/workspaceRoot.ts'
import { fetchCatalogGuarded, fetchPackCatalog, type CatalogPack } from '../../services/packs/catalogClient.ts'
import { rebuildInstalledPacks } from '../../services/packs/installedPacks.ts'
import { joinProjectPorts } from '../../services/projectFolder/project/projectPorts.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { getActiveSessionRecorder } from '../../services/app/userActions.ts'

const catalogTimeLimitMs = 15_000
const { getState, setState } = useEditorStore

/** For a recording of a slow home screen. */
const emitTiming = (name: string, args: object) => getActiveSessionRecorder()?.push({ type: 'action', name, args })

async function readCatalog(force: boolean): Promise<void> {
  const startedAt = performance.now()
  const ms = () => Math.round(performance.now() - startedAt)
  emitTiming('fetch.start', { hasCache: getState().catalogPacks.length > 0, force })
  setState({ catalogLoading: true, catalogError: null })
  try {
    const fetchedAt = force ? null : getState().catalogFetchedAt
    const token = await getValidBearerToken()
    const answer = await fetchPackCatalog(contentSiteBase(), token, fetchedAt, { timeoutMs: catalogTimeLimitMs })
    if (!answer.fromCache) getState().setCatalogPacks(answer.packs)
    if (answer.source) setState({ catalogSource: answer.source })
    const { fromCache, source } = answer
    emitTiming('fetch.done', { ms: ms(), fromCache, source, count: getState().catalogPacks.length })
  } catch (error) {
    const message = errorText(error, 'Failed to load catalog')
    console.warn('[RecentPacksWidget] catalog fetch failed', error)
    emitTiming((error as Error | null)?.name === 'TimeoutError' ? 'fetch.timeout' : 'fetch.error', {
      ms: ms(),
      message,
    })
    getState().setCatalogError(message)
  } finally {
    getState().setCatalogLoading(false)
  }
}

let loading: Promise<void> | null = null
/** Into the store, a failure too. A recent list is kept, and a second call joins the first. */
export const loadCatalog = ({ force = false } = {}): Promise<void> =>
  (loading ??= readCatalog(force).finally(() => (loading = null)))

/** From the site itself: its copy may lag behind. */
export async function readLatestCatalog(): Promise<CatalogPack[]> {
  const options = { force: true, timeoutMs: catalogTimeLimitMs }
  const { packs } = await fetchCatalogGuarded(contentSiteBase(), await getValidBearerToken(), options)
  if (packs.length) getState().setCatalogPacks(packs)
  return packs
}

export const findCatalogPack = (slug: string): CatalogPack | undefined =>
  getState().catalogPacks.find((pack) => pack.slug === slug)

joinProjectPorts({ catalogueNameForPack: (slug) => findCatalogPack(slug)?.name ?? null })

/** Whoever shows what is installed calls it first. */
export const refreshInstalledPacks = async (): Promise<void> =>
  getState().setInstalledPacks(await rebuildInstalledPacks())
onWorkspaceRootChanged(
  () =>
    void refreshInstalledPacks().catch((error: unknown) =>
      console.warn('[packs] the downloads of the workspace could not be read', error),
    ),
)
