import { lazy } from 'react'
import { framePorts } from '../app/index.ts'
import { joinFolderPorts } from '../hooks/projectFolder/folderPorts.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'

const actions = () => import('./themeActions.ts')
framePorts.join({
  chooseThemeFor: async (fileId) => (await actions()).openThemeDialog({ kind: 'switch', fileId }),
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
