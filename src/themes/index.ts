import { lazy } from 'react'
import { framePorts } from '../ui/requests/framePorts.ts'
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
/** Both load when they are first shown: put them inside a `Suspense`. */
export const ThemeChip = lazy(async () => ({ default: (await import('./ThemeChip.tsx')).ThemeChip }))
export const ThemeChooserDialog = lazy(async () => ({
  default: (await import('./ThemeChooserDialog.tsx')).ThemeChooserDialog,
}))
export { useChosenTheme } from './useChosenTheme.ts'
export const SlideThemePicker = lazy(() => import('./SlideThemePicker.tsx'))
export { ActiveThemeChip } from './ActiveThemeChip.tsx'
export { ThemesPanelHost } from './panel/ThemesPanelHost.tsx'
