import { resolveColorRef } from '../../fills/resolveValue.ts'
import { buildResolverContext } from '../../hooks/editorStore/resolverContext.ts'
import { loadCatalog, readLatestCatalog } from '../../hooks/packs/catalog.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { SettingsRegistry } from '../../services/app/settingsRegistry.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { queryCatalog } from '../../services/packs/catalogQuery.ts'
import { fileNameForName } from '../../services/projectFolder/fileNames.ts'
import type { ProjectAddress } from '../../services/projectFolder/library/libraryEntries.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { isRecord } from '../../model/equality.ts'
import { ProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { changeSwatches } from '../../services/projectFolder/project/swatchesFile.ts'
import { getProjectsPath } from '../../services/projectFolder/project/workspaceFolders.ts'
import { DesktopStorageBackend } from '../../services/projectFolder/storage/desktopStorageBackend.ts'
import { toSiteCatalogRow, type SiteCatalogRow } from './componentPreview.ts'
import type { BrandPalette } from './starterComponents.ts'
import { buildStarterSite } from './starterSite.ts'

const projectName = 'Site Components'

interface WebsiteSettings {
  siteComponents?: ProjectAddress & { path: string }
}
const settings = new SettingsRegistry<WebsiteSettings>({
  fileName: 'website.json',
  owner: 'siteComponents',
  createSeed: () => ({}),
  parse: (value) => (isRecord(value) ? value : null),
})

export type SiteComponentsLocation =
  | { state: 'none' }
  | { state: 'unavailable'; path: string; reason: string }
  | { state: 'ready'; path: string; name: string }

async function projectAt(path: string | undefined): Promise<SiteComponentsLocation | null> {
  if (!path) return null
  const manifest = await globalThis.desktopAPI!.project.readManifest(path).catch(() => null)
  return manifest && { state: 'ready', path, name: manifest.name }
}

/** The library knows the project also after it was renamed or moved. */
export async function locateSiteComponents(): Promise<SiteComponentsLocation> {
  const { siteComponents: pointer } = await settings.load()
  if (!pointer) return { state: 'none' }
  const listed = getLibraryService().getProjectByOrigin(pointer.origin, pointer.id)
  if (listed?.available === false)
    return { state: 'unavailable', path: listed.folderPath, reason: `${listed.folderPath} can't be reached right now.` }
  const { path } = pointer
  const reason = `Can't find "${projectName}" at ${path} — it may have moved or been deleted.`
  return (await projectAt(listed?.folderPath)) ?? (await projectAt(path)) ?? { state: 'unavailable', path, reason }
}

export const projectReaderAt = (projectPath: string) => new DesktopStorageBackend(projectPath)

export interface SiteCatalogRows {
  rows: SiteCatalogRow[]
  /** The live catalogue is out of reach, and a copy answered. */
  fromCache: boolean
}
/** Every pack, read anew. Fails when there is neither catalogue nor copy. */
export async function fetchSiteCatalogRows(): Promise<SiteCatalogRows> {
  const latest = await readLatestCatalog().catch(() => [])
  if (latest.length) return { rows: latest.map(toSiteCatalogRow), fromCache: false }
  await loadCatalog({ force: true })
  const { catalogPacks, catalogError, catalogSource } = useEditorStore.getState()
  if (catalogError && !catalogPacks.length) throw new Error(catalogError)
  return {
    rows: catalogPacks.map(toSiteCatalogRow),
    fromCache: catalogError !== null || catalogSource === 'cloudfront-snapshot',
  }
}

/** The featured packs, or all where none is featured; none while the catalogue can't be read. */
async function starterRows(fetchRows: () => Promise<SiteCatalogRows>): Promise<SiteCatalogRow[]> {
  const { rows = [] } = (await fetchRows().catch(() => null)) ?? {}
  const featured = queryCatalog(useEditorStore.getState().catalogPacks, { query: 'featured' }, Date.now())
  return featured?.length ? featured.map(toSiteCatalogRow) : rows
}

function brandPalette(): BrandPalette {
  const context = buildResolverContext(useEditorStore.getState())
  return {
    accent: resolveColorRef({ brandRole: 'colors.accent' }, '#4a9eff', context),
    shapeFill: resolveColorRef({ brandRole: 'colors.primary' }, '#1d2733', context),
  }
}

/** Makes the project with its starter designs, unless it is there. */
export async function ensureSiteComponentsProject({ fetchRows = fetchSiteCatalogRows } = {}) {
  const found = await locateSiteComponents()
  if (found.state === 'ready') return { path: found.path, created: false } as const
  // Before there is a folder: half a project would block its name.
  const { files, cardSwatch, featuredRowBaked } = await buildStarterSite(await starterRows(fetchRows), brandPalette())
  const service = new ProjectFileService()
  try {
    const path = await service.createProject(getProjectsPath(await getWorkspaceRoot()), projectName)
    for (const file of files) {
      await service.writeFile(fileNameForName(file.name), file, { newIdentity: true })
      service.addFileToManifest(fileNameForName(file.name), 'design', undefined, file.id)
    }
    await changeSwatches(service.getProjectBackend(), (all) => ({
      ...all,
      swatches: { ...all.swatches, [cardSwatch.id]: cardSwatch },
    }))
    await service.saveManifest()
    const siteComponents = { origin: 'workspace', id: service.manifest?.id ?? path, path } as const
    await settings.change((known) => ({ ...known, siteComponents }))
    await getLibraryService().indexProjectFolder(path)
    return { path, created: true, featuredRowBaked } as const
  } finally {
    service.closeProject()
  }
}
