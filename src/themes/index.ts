import { lazy } from 'react'
import { filePorts, framePorts } from '../app/index.ts'
import { joinFolderPorts } from '../hooks/projectFolder/folderPorts.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'

const actions = () => import('./themeActions.ts')
framePorts.join({
  chooseThemeFor: async (fileId) => (await actions()).openThemeDialog({ kind: 'switch', fileId }),
})
filePorts.join({
  async openThemeProject(themeId) {
    const state = useEditorStore.getState()
    const project = state.prepareThemeForDesignerEdit(themeId)
    return project && { path: project.projectPath, name: state.getThemeById(themeId)!.name }
  },
})
joinFolderPorts({
  explainThemeNoOp: async () =>
    (await import('../hooks/themes/applyTheme.ts')).explainThemeNoOp(useEditorStore.getState),
})

/** Offers a project among the themes, and answers the theme's id. */
export const themeOfProject = async (path: string) => (await actions()).themeOfProject(path)
export { ThemeDialogs } from './ThemeDialogs.tsx'
/** Asks for one name; its title and label can be given. */
export const NameDialog = lazy(async () => ({ default: (await import('./ThemeNameDialog.tsx')).ThemeNameDialog }))
/** Both load when they are first shown: put them inside a `Suspense`. */
export const ThemeChip = lazy(async () => ({ default: (await import('./ThemeChip.tsx')).ThemeChip }))
export const ThemeChooserDialog = lazy(async () => ({
  default: (await import('./ThemeChooserDialog.tsx')).ThemeChooserDialog,
}))
