import { getValidBearerToken } from '../../services/account/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import { contentSiteBase } from '../../services/app/makerServices.ts'
import { fetchPackCatalog, type CatalogPack } from '../../services/packs/catalogClient.ts'
import { rebuildInstalledPacks } from '../../services/packs/installedPacks.ts'
import { joinProjectPorts } from '../../services/projectFolder/project/projectPorts.ts'
import { useEditorStore } from '../useEditorStore.ts'

export const catalogTimeLimitMs = 15_000
const { getState, setState } = useEditorStore

async function readCatalog(force: boolean): Promise<void> {
  setState({ catalogLoading: true, catalogError: null })
  try {
    const fetchedAt = force ? null : getState().catalogFetchedAt
    const token = await getValidBearerToken()
    const answer = await fetchPackCatalog(contentSiteBase(), token, fetchedAt, { timeoutMs: catalogTimeLimitMs })
    if (!answer.fromCache) getState().setCatalogPacks(answer.packs)
    if (answer.source) setState({ catalogSource: answer.source })
  } catch (error) {
    setState({ catalogError: errorText(error, 'Failed to load catalog') })
  } finally {
    setState({ catalogLoading: false })
  }
}

let loading: Promise<void> | null = null
/** Into the store, a failure too. A recent list is kept, and a second call joins the first. */
export const loadCatalog = ({ force = false } = {}): Promise<void> =>
  (loading ??= readCatalog(force).finally(() => (loading = null)))

export const findCatalogPack = (slug: string): CatalogPack | undefined =>
  getState().catalogPacks.find((pack) => pack.slug === slug)

joinProjectPorts({ catalogueNameForPack: (slug) => findCatalogPack(slug)?.name ?? null })

/** Whoever shows what is installed calls it first. */
export const refreshInstalledPacks = async (): Promise<void> =>
  getState().setInstalledPacks(await rebuildInstalledPacks())
