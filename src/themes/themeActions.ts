import { errorText } from '../services/app/errorText.ts'
import { editTheme } from '../projects/files/openProject.ts'
import { refreshThemes } from '../hooks/themes/followThemes.ts'
import { themeWorkspace } from '../hooks/themes/themeProjects.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { confirmService } from '../services/app/confirmService.ts'
import { toastService } from '../services/app/toastService.ts'
import { getProjectListing } from '../services/projectFolder/library/projectListing.ts'
import { designateProjectAsTheme } from '../services/themes/themeDesignationRegistry.ts'
import type { TemplateRef, Theme } from '../services/themes/themeRecords.ts'
import type { CreateThemeRequest } from './CreateThemeDialog.tsx'
import { themesPanel } from './panel/panelState.ts'
import { themeDialogs, type ThemeDialog } from './themeDialogs.ts'

const get = useEditorStore.getState

/** Says what went wrong in one sentence, and goes on failing for a dialog that must stay open. */
export async function told<T>(what: string, work: () => Promise<T>): Promise<T> {
  try {
    return await work()
  } catch (error) {
    console.error(`[themes] ${what}`, error)
    toastService.error(`${what} ${errorText(error)}`)
    throw error
  }
}

/** With the list as the disk has it now: themes come and go outside the program too. */
export function openThemeDialog(dialog: ThemeDialog): void {
  themeDialogs.open(dialog)
  if (dialog.kind !== 'role') refreshOrTell()
}
export function refreshOrTell(): void {
  refreshThemes().catch((error: unknown) => toastService.error(errorText(error)))
}

export const editThemeInDesigner = async (themeId: string): Promise<void> => {
  themeDialogs.close()
  themesPanel.close()
  await editTheme(get, themeId)
}
export const createTheme = ({ name, size, role }: CreateThemeRequest): Promise<void> =>
  told('The theme could not be created.', async () => {
    const { themeId } = await get().newThemeAndOpen(name, { size, role })
    // The open project goes on with it; then the theme itself is opened to be designed.
    get().setActiveTheme(themeId)
    await editTheme(get, themeId)
    themesPanel.close()
  })

export async function themeOfProject(path: string): Promise<string | null> {
  const { projects, libraryProjects } = getProjectListing().getState()
  const project = [...projects, ...libraryProjects].find((one) => one.path === path)
  const workspace = await themeWorkspace()
  await designateProjectAsTheme(workspace, path, project?.name ?? path.slice(path.lastIndexOf('/') + 1))
  await get().loadThemesFromStorage(workspace)
  return get().themes.find(({ projectPath }) => projectPath === path)?.id ?? null
}

/** Makes it the theme of the open project, then offers to restyle the file that is shown. */
export const switchTheme = (id: string, fileId?: string): Promise<void> =>
  told('The theme could not be changed.', async () => {
    const themeId = get().getThemeById(id) ? id : await themeOfProject(id)
    if (!themeId) return
    get().setActiveTheme(themeId)
    if (fileId) await get().applyThemeToPresentationFile(fileId, { confirm: true })
    else if (get().slides.length) await get().requestThemeApplyToFile({ confirm: true })
  }).catch(() => {})

/** True when it was done. */
export const takeTemplate = (template: TemplateRef, use: 'new' | 'current'): Promise<boolean> =>
  told('The template could not be used.', async () => {
    if (use === 'new') return (await get().addSlideFromTemplateRef(template)) !== null
    const { activeSlideId } = get()
    if (activeSlideId) get().setSlideTemplate(activeSlideId, template)
    await get().applyTemplateRefToCurrentSlide(template)
    return true
  }).catch(() => false)

export const duplicateTheme = async ({ id, name }: Theme): Promise<void> => {
  try {
    await get().createThemeFromBaseAction({ baseThemeId: id, name: `${name} Copy` })
    toastService.success(`Duplicated "${name}"`)
  } catch (error) {
    console.error('[ActiveThemeChip] duplicate failed', error)
    toastService.error('Could not duplicate theme.')
  }
}

export function removalWording({ name, designated, source }: Theme) {
  if (designated) {
    return {
      label: 'Remove',
      confirmTitle: `Remove "${name}" from your themes?`,
      confirmBody: 'The project and its files stay exactly where they are.',
    }
  }
  if (source === 'download') {
    return {
      label: 'Remove from Themes',
      confirmTitle: `Remove "${name}" from your themes?`,
      confirmBody: 'The pack stays in your library — you can keep designing with it.',
    }
  }
  return {
    label: 'Delete',
    confirmTitle: `Delete theme "${name}"?`,
    confirmBody: "This deletes the theme's files. This cannot be undone.",
  }
}
export async function removeTheme(theme: Theme): Promise<void> {
  const { label, confirmTitle, confirmBody } = removalWording(theme)
  const question = { title: confirmTitle, body: confirmBody, confirmLabel: label, confirmColor: 'error' as const }
  if (theme.readOnly || !(await confirmService.confirm(question))) return
  try {
    await get().deleteTheme(theme.id)
  } catch (error) {
    console.error('[ActiveThemeChip] delete theme failed', error)
    toastService.error('Could not delete theme.')
  }
}
