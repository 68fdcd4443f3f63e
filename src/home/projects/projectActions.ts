import { errorText } from '../../services/app/errorText.ts'
import { openProjectAtPath } from '../../projects/files/openProject.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { toastService } from '../../services/app/toastService.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { getProjectListing } from '../../services/projectFolder/library/projectListing.ts'
import type { ProjectSummary } from '../../services/projectFolder/project/projectSummary.ts'
import { renameProjectFolder } from '../../services/projectFolder/project/renameProjectFolder.ts'

export const newestFirst = (projects: readonly ProjectSummary[]): ProjectSummary[] =>
  projects.toSorted((a, b) => b.lastModified - a.lastModified)

/** Leads to the file that was edited last, unless the screen is to stay. */
export async function openProject(
  { name, path, available }: ProjectSummary,
  { keepsScreen = false } = {},
): Promise<boolean> {
  try {
    if (available !== false) return await openProjectAtPath(path, { suppressEditorMode: keepsScreen })
    toastService.warning(`"${name}" can't be reached right now.`)
  } catch (error) {
    toastService.error(`Could not open "${name}": ${errorText(error)}`)
  }
  return false
}
/** Opens it, and shows what it holds. */
export async function showProject(project: ProjectSummary): Promise<void> {
  const state = useEditorStore.getState()
  const { name, path } = project
  if (path !== state.currentProjectPath && !(await openProject(project, { keepsScreen: true }))) return
  state.setEditorMode('projects')
  state.setViewingProject({ name, path })
}
export async function makeTheme({ name, path }: ProjectSummary): Promise<void> {
  try {
    const { themeOfProject } = await import('../../themes/index.ts')
    if (!(await themeOfProject(path))) throw new Error('It could not be read as a theme.')
    toastService.success(`"${name}" is now among your themes.`)
  } catch (error) {
    toastService.error(`Could not use "${name}" as a theme: ${errorText(error)}`)
  }
}
export async function renameProject({ path }: ProjectSummary, name: string): Promise<void> {
  try {
    await renameProjectFolder(await getWorkspaceRoot(), path, name)
  } catch (error) {
    toastService.error(errorText(error))
  }
  await getProjectListing().refresh()
}
export async function deleteProject(project: ProjectSummary): Promise<void> {
  const isSure = await confirmService.confirm({
    title: `Delete "${project.name}"?`,
    body: 'The project with all its files and media is deleted from this computer. This cannot be undone.',
    confirmLabel: 'Delete',
    confirmColor: 'error',
  })
  if (!isSure) return
  try {
    await getProjectListing().deleteProject(project)
  } catch (error) {
    return toastService.error(`Could not delete "${project.name}": ${errorText(error)}`)
  }
  const state = useEditorStore.getState()
  const served = state.themes.find(({ designated, projectPath }) => designated && projectPath === project.path)
  if (served)
    await state
      .deleteTheme(served.id)
      .catch((error: unknown) => console.warn('[themes] A deleted project stays listed:', error))
}
export async function showInFolder({ path }: ProjectSummary): Promise<void> {
  try {
    await globalThis.desktopAPI?.showItemInFolder(path)
  } catch {
    toastService.error('This computer has no program that shows folders.')
  }
}

export async function removePack({ path, name }: ProjectSummary): Promise<void> {
  const { confirmAndRemovePack } = await import('../../hooks/packs/packHydration.ts')
  await confirmAndRemovePack(path.slice(path.lastIndexOf('/') + 1), name)
  await getProjectListing().refresh()
}
