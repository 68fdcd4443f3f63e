import type { Swatch } from '../../fills/swatchRef.ts'
import { createDefaultSlideForRole } from '../../content/layouts/defaultRoleLayouts.ts'
import type { Size } from '../../layers/mask.ts'
import { foldName, freeName, toProjectFolderName } from '../projectFolder/fileNames.ts'
import { buildRoleDefinitions } from '../projectFolder/library/roles/rolesRegistry.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import { createEmptyPresentationManifest } from '../../model/fileBuilders.ts'
import { formatForCanvasSize } from '../../model/formatOfSize.ts'
import type { HeskFile, HeskSlide } from '../../model/records.ts'
import { buildProjectManifest, seedProjectFolder } from '../projectFolder/project/projectLayout.ts'
import { withKeyLock } from '../projectFolder/project/projectPathLock.ts'
import { changeSwatches, UnreadableFileError } from '../projectFolder/project/swatchesFile.ts'
import { hostFs, listFolder } from '../projectFolder/project/workspaceFolders.ts'
import { readRecord } from '../projectFolder/storage/readRecord.ts'
import {
  digestThemeSlides,
  digestThemeStyle,
  fileFormats,
  invalidateThemeProjectCache,
  styleDigestKey,
  templatesFile,
  themeFolder,
  themeManifests,
  updateThemeContentRevision,
  type ThemeManifest,
} from './themeContent.ts'
import type { GroupTemplates, Theme, ThemeBrand, ThemeCover, ThemeProjectFields } from './themeRecords.ts'

export * from './themeContent.ts'

export interface CreatedTheme {
  themeId: string
  projectPath: string
  name: string
}
export interface ThemeCreationSpec {
  name: string
  slides: HeskSlide[]
  source?: string
  readOnly?: boolean
  foundationalKey?: string
  foundationalVersion?: number
  brand?: ThemeBrand
  swatches?: Swatch[]
}
export interface ReseedResult {
  preservedEdits: boolean
  /** Templates of the user that stayed as they were. */
  kept: number
  added: number
}

function needHost(operation: string): void {
  if (!hostFs()) throw new Error(`${operation} needs the desktop app: themes are folders on the disk.`)
}
const templatesPath = `files/${templatesFile}`
const byId = (swatches: readonly Swatch[]) => Object.fromEntries(swatches.map((swatch) => [swatch.id, swatch]))
const filledFields = <T extends object>(fields: T): Partial<T> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Partial<T>
const filledMap = <T extends object>(map: T | undefined) => (map && Object.keys(map).length ? map : undefined)

function templatesWith(slides: HeskSlide[], base?: HeskFile | null, size: Size = DEFAULT_CANVAS_SIZE): HeskFile {
  const file = base ?? createEmptyPresentationManifest('Templates', size)
  const marked = { isTemplate: true, updatedAt: new Date().toISOString() }
  return { ...file, slides, ...fileFormats(slides), ...marked } as HeskFile
}
const definitionsOf = (slides: readonly HeskSlide[]) => {
  const definitions = buildRoleDefinitions(slides)
  return definitions.length ? definitions : undefined
}

/** The manifest comes last: until then the folder is no theme. */
async function writeNewTheme(
  themesFolderPath: string,
  spec: ThemeCreationSpec,
  more: ThemeProjectFields & { size?: Size } = {},
): Promise<CreatedTheme> {
  const { name, slides, swatches = [] } = spec
  return withKeyLock(`themes of ${themesFolderPath}`, async () => {
    const taken = (await listFolder(themesFolderPath)).map((entry) => entry.name)
    const folderName = freeName(toProjectFolderName(name), taken)
    const projectPath = `${themesFolderPath}/${folderName}`
    const backend = themeFolder(projectPath)
    const { size, ...fields } = more
    const manifest: ThemeManifest = {
      ...buildProjectManifest(name, {
        folderName,
        role: 'theme',
        files: [{ filename: templatesFile, type: 'presentation', order: 0 }],
      }),
      ...filledFields({
        themeSource: spec.source,
        themeReadOnly: spec.readOnly || undefined,
        foundationalKey: spec.foundationalKey,
        foundationalVersion: spec.foundationalVersion,
        brand: spec.brand,
        roleDefinitions: definitionsOf(slides),
        ...fields,
      }),
    }
    updateThemeContentRevision(manifest, {
      [templatesFile]: digestThemeSlides(slides),
      [styleDigestKey]: digestThemeStyle(spec.brand, swatches),
    })
    await backend.writeJSON(templatesPath, templatesWith(slides, null, size))
    await seedProjectFolder(backend, { manifest, folderName })
    if (swatches.length) await changeSwatches(backend, (file) => ({ ...file, swatches: byId(swatches) }))
    return { themeId: manifest.id, projectPath, name }
  })
}

/** A theme with one template to begin with. */
export async function createEmptyThemeProject(
  themesFolder: string,
  name: string,
  { size = DEFAULT_CANVAS_SIZE, role = 'generic' }: { size?: Size; role?: string } = {},
): Promise<CreatedTheme> {
  console.log('[themeProjectService] createEmptyThemeProject:', { themesFolder, name, size, role })
  needHost('createEmptyThemeProject')
  const slide = createDefaultSlideForRole(role, size, { formatId: formatForCanvasSize(size).id })
  return writeNewTheme(themesFolder, { name, slides: [{ ...slide, name: `${slide.name} Template` }] }, { size })
}

export async function createTheme(themesFolder: string, spec: ThemeCreationSpec): Promise<CreatedTheme> {
  needHost('createTheme')
  return writeNewTheme(themesFolder, spec)
}

/** A slide of a group becomes that group's template. */
export async function saveThemeFromSlides(
  themesFolder: string,
  name: string,
  slides: HeskSlide[],
): Promise<CreatedTheme & { groupTemplates?: GroupTemplates }> {
  needHost('saveThemeFromSlides')
  const created = await writeNewTheme(themesFolder, { name, slides })
  const groupTemplates = filledMap(
    Object.fromEntries(
      slides.flatMap(({ id, groupId }) =>
        groupId ? [[groupId, { projectId: created.themeId, fileId: '', slideId: id }]] : [],
      ),
    ),
  )
  if (!groupTemplates) return created
  await persistGroupTemplatesOnProject(created.projectPath, groupTemplates)
  return { ...created, groupTemplates }
}

/** One template for each design role and name; what the user has stays as it is. */
function mergePreservingEdits(existing: readonly HeskSlide[], built: readonly HeskSlide[]) {
  const keyOf = ({ designRole = '', name }: HeskSlide) => `${designRole} ${foldName(name)}`
  const known = new Set(existing.map(keyOf))
  const added = built.filter((slide) => !known.has(keyOf(slide)))
  const order = Math.max(-1, ...existing.map((slide) => slide.order || 0)) + 1
  return [...existing, ...added.map((slide, at) => ({ ...slide, order: order + at }))]
}

/** Brings a built-in theme to the program's newer version. One that the user changed only gains what it lacks. */
export async function reseedFoundationalTheme(
  projectPath: string,
  spec: ThemeCreationSpec & { foundationalVersion: number },
): Promise<ReseedResult> {
  needHost('reseedFoundationalTheme')
  const manifests = themeManifests(projectPath)
  const found = (await manifests.read()) as ThemeManifest | null
  if (!found) throw new Error(`reseedFoundationalTheme: no manifest at ${projectPath}`)
  const backend = themeFolder(projectPath)
  const stored = found.themeUserModified ? await readRecord<HeskFile>(backend, templatesPath) : null
  const existing = stored?.state === 'ok' ? (stored.value.slides ?? []) : []
  if (stored && !existing.length) {
    const notice =
      '[themeProjectService] reseedFoundationalTheme: leaving edited theme untouched — its Templates.hesk could not be read:'
    console.warn(notice, projectPath)
    return { preservedEdits: true, kept: 0, added: 0 }
  }
  const slides = stored ? mergePreservingEdits(existing, spec.slides) : spec.slides
  await backend.writeJSON(templatesPath, templatesWith(slides, stored?.state === 'ok' ? stored.value : null))
  const given = byId(spec.swatches ?? [])
  const { swatches } = await changeSwatches(backend, (file) => ({
    ...file,
    swatches: stored ? { ...given, ...file.swatches } : given,
  }))
  await manifests.change((manifest: ThemeManifest) => {
    manifest.foundationalVersion = spec.foundationalVersion
    if (!stored) Object.assign(manifest, { name: spec.name }, spec.brand && { brand: spec.brand })
    updateThemeContentRevision(manifest, {
      [templatesFile]: digestThemeSlides(slides),
      [styleDigestKey]: digestThemeStyle(manifest.brand, Object.values(swatches ?? {})),
    })
  })
  invalidateThemeProjectCache(projectPath)
  const kept = existing.length
  return { preservedEdits: stored !== null, kept, added: stored ? slides.length - kept : 0 }
}

/** As they are stored, to be changed and written back. The slides of the theme's other files are not among them. */
export async function readThemeTemplates(projectPath: string): Promise<HeskSlide[]> {
  const stored = await readRecord<HeskFile>(themeFolder(projectPath), templatesPath)
  if (stored.state !== 'ok' || !Array.isArray(stored.value.slides)) throw new UnreadableFileError(templatesFile)
  return stored.value.slides
}

/** Replaces a theme's templates, text settings and the swatches given; its other swatches stay. */
export async function writeThemeTemplatesAndBrand(
  projectPath: string,
  slides: HeskSlide[],
  brand: ThemeBrand | undefined,
  swatches: Swatch[] = [],
): Promise<void> {
  needHost('writeThemeTemplatesAndBrand')
  const manifests = themeManifests(projectPath)
  if (!(await manifests.read())) throw new Error(`writeThemeTemplatesAndBrand: no manifest at ${projectPath}`)
  const backend = themeFolder(projectPath)
  const stored = await readRecord<HeskFile>(backend, templatesPath)
  if (stored.state === 'unreadable') throw new UnreadableFileError(templatesFile)
  const file = stored.state === 'ok' ? { ...stored.value, slides } : templatesWith(slides)
  await backend.writeJSON(templatesPath, { ...file, isTemplate: true, updatedAt: new Date().toISOString() })
  const written = await changeSwatches(backend, (found) => {
    const kept = Object.values(found.swatches ?? {}).filter(({ id }) => !swatches.some((one) => one.id === id))
    return { ...found, swatches: byId([...kept, ...swatches]) }
  })
  await manifests.change((manifest: ThemeManifest) => {
    Object.assign(manifest, { brand, roleDefinitions: definitionsOf(slides) })
    if (manifest.foundationalKey) manifest.themeUserModified = true
    updateThemeContentRevision(manifest, {
      [templatesFile]: digestThemeSlides(slides),
      [styleDigestKey]: digestThemeStyle(brand, Object.values(written.swatches ?? {})),
    })
  })
  invalidateThemeProjectCache(projectPath)
}

/** False when the manifest can't be read or written. A field without a value goes. */
async function changeFields(operation: string, projectPath: string, fields: ThemeProjectFields & { name?: string }) {
  if (!hostFs()) return false
  try {
    await themeManifests(projectPath).change((manifest) => void Object.assign(manifest, fields))
  } catch (error) {
    console.warn(`[themeProjectService] ${operation}: readManifest failed`, error)
    return false
  }
  invalidateThemeProjectCache(projectPath)
  return true
}
export const persistGroupTemplatesOnProject = (projectPath: string, map?: GroupTemplates): Promise<boolean> =>
  changeFields('persistGroupTemplatesOnProject', projectPath, { groupTemplates: filledMap(map) })
export const persistThemeGroupTemplates = async (
  theme: Pick<Theme, 'projectPath' | 'groupTemplates'>,
): Promise<boolean> =>
  theme.projectPath !== '' && persistGroupTemplatesOnProject(theme.projectPath, theme.groupTemplates)
export const persistThemeCoverOnProject = (projectPath: string, cover: ThemeCover | null): Promise<boolean> =>
  changeFields('persistThemeCoverOnProject', projectPath, { cover: cover ?? undefined })
export const excludeProjectFromThemes = (projectPath: string): Promise<boolean> =>
  changeFields('excludeProjectFromThemes', projectPath, { themeExcluded: true })
/** The folder keeps its name. */
export const renameThemeProject = (projectPath: string, name: string): Promise<boolean> =>
  changeFields('renameThemeProject', projectPath, {
    name,
    ...(projectPath.replaceAll('\\', '/').includes('/Downloads/') && { packNameOverride: true }),
  })
/** So that another workspace learns the roles of the theme's slides. */
export const persistRoleDefinitionsOnProject = (projectPath: string, definitions: unknown[]): Promise<boolean> =>
  changeFields('persistRoleDefinitionsOnProject', projectPath, {
    roleDefinitions: definitions.length ? definitions : undefined,
  })
