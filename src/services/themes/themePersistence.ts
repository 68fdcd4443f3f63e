import { importRoleDefinitions } from '../projectFolder/library/roles/rolesRegistry.ts'
import type { RoleRecord } from '../projectFolder/library/roles/roleRecords.ts'
import { isRecord } from '../../model/equality.ts'
import type { ProjectManifest } from '../../model/records.ts'
import { projectPorts } from '../projectFolder/project/projectPorts.ts'
import { getProjectsPath, hostFs, isOnDisk, readHostRecord } from '../projectFolder/project/workspaceFolders.ts'
import { listDownloadedPacks, listThemeProjects, loadPackRegistry } from '../projectFolder/project/workspaceListings.ts'
import { loadThemeDesignations, renameThemeDesignation, type ThemeDesignation } from './themeDesignationRegistry.ts'
import type { Theme, ThemeCover, ThemeProjectFields } from './themeRecords.ts'

const filled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''
const timeOf = (text: unknown): number => Date.parse(String(text)) || Date.now()

function readCover(value: unknown): ThemeCover | null {
  if (!isRecord(value)) return null
  const { kind, slideId, fileId, assetHash, src } = value
  if (kind === 'slide' && filled(slideId)) return { kind, slideId, ...(filled(fileId) && { fileId }) }
  if (kind !== 'image' || !(filled(assetHash) || filled(src))) return null
  return { kind, ...(filled(assetHash) && { assetHash }), ...(filled(src) && { src }) }
}

function resolveName(path: string, manifest: ProjectManifest & ThemeProjectFields, listed: string, given?: string) {
  const own = filled(manifest.name) ? manifest.name : ''
  if (manifest.packNameOverride === true && own) return own
  if (filled(given) && given !== manifest.name) return given
  const folder = /.*\/Downloads\/([^/]+)/.exec(path.replaceAll('\\', '/'))?.[1]
  const catalogued = folder && projectPorts.catalogueNameForPack(folder)
  return (filled(catalogued) && catalogued !== folder ? catalogued : own) || listed
}

/** The theme that a project folder holds; null when it is none, or can't be read. */
export async function readThemeFromFolder(path: string, listedName: string, givenName?: string): Promise<Theme | null> {
  const manifest = await readHostRecord<ProjectManifest & ThemeProjectFields>(`${path}/project.hesk`)
  if (!manifest?.id || manifest.themeExcluded) return null
  const { foundationalKey, brand, groupTemplates, roleDefinitions } = manifest
  if (Array.isArray(roleDefinitions)) {
    // The theme can be used before its roles are known.
    void importRoleDefinitions(roleDefinitions as RoleRecord[]).catch(() => {})
  }
  const cover = readCover(manifest.cover)
  return {
    id: manifest.id,
    name: resolveName(path, manifest, listedName, givenName),
    projectPath: path,
    source: manifest.themeSource || 'user',
    ...(cover && { cover }),
    ...(manifest.themeReadOnly === true && { readOnly: true }),
    ...(foundationalKey && { foundationalKey }),
    ...(isRecord(brand) && { brand }),
    ...(isRecord(groupTemplates) && { groupTemplates }),
    createdAt: timeOf(manifest.createdAt),
    updatedAt: timeOf(manifest.updatedAt),
  }
}

/** One after the other, so that a large workspace doesn't keep the disk from the slides. */
async function readEach<T>(items: readonly T[], read: (item: T) => Promise<Theme | null>): Promise<Theme[]> {
  const themes: Theme[] = []
  for (const item of items) {
    const theme = await read(item).catch(() => null)
    if (theme) themes.push(theme)
  }
  return themes
}

async function loadDownloadedThemes(workspacePath: string): Promise<Theme[]> {
  const [packs, registry] = await Promise.all([
    listDownloadedPacks(workspacePath).catch(() => []),
    loadPackRegistry(workspacePath).catch(() => ({ packs: {} as Record<string, { hydration: string }> })),
  ])
  return readEach(packs, async ({ path, name, designCount }) => {
    const folder = path.slice(path.lastIndexOf('/') + 1)
    const isWhole = !Object.hasOwn(registry.packs, folder) || registry.packs[folder]!.hydration === 'full'
    if (!designCount || !isWhole || !(await isOnDisk(`${path}/files`))) return null
    const theme = await readThemeFromFolder(path, name)
    return theme && { ...theme, source: 'download' }
  })
}

/** The workspace's own projects move with it, and lie elsewhere on another computer that shares it. */
async function findDesignated(workspacePath: string, designation: ThemeDesignation): Promise<ThemeDesignation> {
  const { projectPath } = designation
  const folder = /[\\/]Projects[\\/]([^\\/]+)$/.exec(projectPath)?.[1]
  const here = `${getProjectsPath(workspacePath)}/${folder}`
  if (!folder || (await isOnDisk(projectPath)) || !(await isOnDisk(here))) return designation
  await renameThemeDesignation(workspacePath, projectPath, here)
  return { ...designation, projectPath: here }
}

async function readDesignated({ projectPath, name, designatedAt }: ThemeDesignation): Promise<Theme> {
  const theme = await readThemeFromFolder(projectPath, name, name)
  if (theme) return { ...theme, designated: true }
  const at = timeOf(designatedAt)
  const id = `missing:${projectPath}`
  return { id, name, projectPath, source: 'user', designated: true, missing: true, createdAt: at, updatedAt: at }
}

/** Every theme of a workspace: its theme projects, the downloaded packs, and the projects marked as themes. Never fails. */
export async function loadThemes(workspacePath: string | null | undefined): Promise<Theme[]> {
  if (!workspacePath || !hostFs()) return []
  const folders = await listThemeProjects(workspacePath).catch(() => [])
  const own = await readEach(folders, ({ path, name }) => readThemeFromFolder(path, name))
  const downloaded = await loadDownloadedThemes(workspacePath)
  const { designations } = await loadThemeDesignations(workspacePath)
  const designated = await readEach(designations, async (each) =>
    readDesignated(await findDesignated(workspacePath, each).catch(() => each)),
  )
  const byId = new Map<string, Theme>()
  for (const theme of [...own, ...downloaded, ...designated]) if (!byId.has(theme.id)) byId.set(theme.id, theme)
  return [...byId.values()]
}
