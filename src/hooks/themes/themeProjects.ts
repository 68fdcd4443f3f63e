import { hasHost } from '../../services/app/hasHost.ts'
import { contentSiteBase } from '../../services/app/makerServices.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import type { Size } from '../../layers/mask.ts'
import { deleteProjectFolder, initLibraryFolder } from '../../services/projectFolder/project/libraryFolderService.ts'
import { projectPorts } from '../../services/projectFolder/project/projectPorts.ts'
import { getThemesPath } from '../../services/projectFolder/project/workspaceFolders.ts'
import { storeSlideToHeskSlide } from '../../model/slideConversion.ts'
import { loadProjectSlides, appendSlideToProjectFile } from '../../services/projectFolder/project/folderReaders.ts'
import { broadcastMaskRole } from '../../services/themes/broadcastMasks.ts'
import {
  designateProjectAsTheme,
  renameThemeDesignation,
  undesignateProject,
} from '../../services/themes/themeDesignationRegistry.ts'
import { copyAssetsForSlides } from '../../services/themes/themeAssets.ts'
import {
  createEmptyThemeProject,
  createTheme,
  excludeProjectFromThemes,
  loadThemeSwatches,
  renameThemeProject,
} from '../../services/themes/themeProjectService.ts'
import type { Theme } from '../../services/themes/themeRecords.ts'
import { withOwnSwatches } from '../../services/themes/themeSwatches.ts'
import type { EditorGet, EditorSet } from '../editorStore/state.ts'
import { resolveCurrentProjectPath } from './currentProject.ts'
import { generateThemePreviews } from './templatePictures.ts'

/** The workspace's folder, complete, also before the person has chosen one. */
export async function themeWorkspace(): Promise<string> {
  if (!hasHost())
    throw new Error(
      `The theme library lives in the desktop app — get it at ${contentSiteBase()} to save and manage themes.`,
    )
  const root = await getWorkspaceRoot()
  if (!root) throw new Error('Workspace folder is not configured. Open Settings → Storage → Workspace Folder first.')
  await initLibraryFolder(root)
  return root
}

export async function newTheme(get: EditorGet, name: string, options: { size?: Size; role?: string }) {
  console.log('[themes:new] start', { name, ...options })
  const folder = getThemesPath(await themeWorkspace())
  const created = await createEmptyThemeProject(folder, name, options)
  const theme = get().addTheme({ id: created.themeId, name: created.name, projectPath: created.projectPath })
  return { themeId: theme.id, projectPath: theme.projectPath }
}

/** A theme of its own with the templates of another. */
export async function createThemeFromBase(
  get: EditorGet,
  { baseThemeId, roles, name }: { baseThemeId: string; roles?: readonly string[]; name: string },
): Promise<string> {
  const base = get().getThemeById(baseThemeId)
  if (!base) throw new Error(`createThemeFromBaseAction: base theme not found (${baseThemeId})`)
  if (!base.projectPath) throw new Error(`createThemeFromBaseAction: base theme has no projectPath (${baseThemeId})`)
  const { projectPath: baseThemeProjectPath, brand: baseBrand } = base
  const folder = getThemesPath(await themeWorkspace())
  const [slides, swatches] = await Promise.all([
    loadProjectSlides(baseThemeProjectPath),
    loadThemeSwatches(baseThemeProjectPath).catch(() => ({})),
  ])
  const wanted = roles ? slides.filter(({ designRole }) => designRole && roles.includes(designRole)) : slides
  const own = withOwnSwatches(
    wanted.map((slide) => storeSlideToHeskSlide(slide)),
    swatches,
  )
  const created = await createTheme(folder, {
    name,
    slides: own.value,
    ...(baseBrand && { brand: structuredClone(baseBrand) }),
    swatches: own.swatches,
  })
  await copyAssetsForSlides(baseThemeProjectPath, created.projectPath, wanted)
  generateThemePreviews(created.projectPath).catch((error: unknown) =>
    console.warn('[themeProjectService] createTheme: generateThemePreviews failed', error),
  )
  return get().addTheme({
    id: created.themeId,
    name,
    projectPath: created.projectPath,
    ...(baseBrand && { brand: baseBrand }),
  }).id
}

/** Marks the open project as a theme. Answers its id; null when there is nothing to save. */
export async function saveCurrentDesignAsTheme(get: EditorGet, name: string): Promise<string | null> {
  if (!get().slides.length) return null
  const workspace = await themeWorkspace()
  const projectPath = resolveCurrentProjectPath(get())
  if (!projectPath) throw new Error('Save the project before saving it as a theme.')
  await designateProjectAsTheme(workspace, projectPath, name.trim() || 'Untitled Theme')
  await get().loadThemesFromStorage(workspace)
  return get().themes.find((theme) => theme.projectPath === projectPath)?.id ?? null
}

/** False when the new name could not be stored; the list keeps it until it is read again. */
export async function renameTheme(get: EditorGet, themeId: string, given: string): Promise<boolean> {
  const theme = get().getThemeById(themeId)
  const name = given.trim()
  if (!theme || !name) return false
  get().updateTheme(themeId, { name })
  if (!theme.projectPath || theme.missing) return true
  if (!theme.designated) return renameThemeProject(theme.projectPath, name)
  try {
    await renameThemeDesignation(await themeWorkspace(), theme.projectPath, theme.projectPath, name)
    return true
  } catch (error) {
    console.error('[themes] renameThemeDesignation failed', error)
    return false
  }
}

/** Only a theme that was made as one loses its folder: packs and projects stay where they are. */
async function removeFromDisk({ source, designated, projectPath }: Theme): Promise<void> {
  if (!projectPath) return
  if (source === 'download' && !designated) {
    if (!(await excludeProjectFromThemes(projectPath))) throw new Error('The pack could not be changed.')
  } else if (designated) await undesignateProject(await themeWorkspace(), projectPath)
  else {
    // Open in the editor, its next save would bring the folder back.
    await projectPorts.whileReleased(projectPath, async () => {
      await deleteProjectFolder(projectPath)
      return null
    })
  }
}
export async function deleteTheme(set: EditorSet, get: EditorGet, themeId: string): Promise<boolean> {
  const theme = get().getThemeById(themeId)
  if (!theme) return false
  if (theme.readOnly) {
    console.warn(`[themes] deleteTheme refused: "${theme.name}" is read-only`)
    return false
  }
  await removeFromDisk(theme)
  set((state) => ({
    themes: state.themes.filter(({ id }) => id !== themeId),
    recentThemeIds: state.recentThemeIds.filter((id) => id !== themeId),
    ...(state.activeThemeId === themeId && { activeThemeId: null }),
  }))
  return true
}

export async function saveSlideAsBroadcastMask(get: EditorGet, slideId: string): Promise<string | null> {
  if (get().activeSlideId === slideId) get().saveCurrentLayersToVariant()
  const path = get().getActiveTheme()?.projectPath
  if (!path) {
    console.warn('[themes] saveSlideAsBroadcastMask: no active theme with projectPath')
    return null
  }
  const slide = get().slides.find(({ id }) => id === slideId)
  if (!slide) {
    console.warn('[themes] saveSlideAsBroadcastMask: slide not found', slideId)
    return null
  }
  const source = resolveCurrentProjectPath(get())
  if (source) await copyAssetsForSlides(source, path, [slide])
  return appendSlideToProjectFile(path, slide, broadcastMaskRole)
}
