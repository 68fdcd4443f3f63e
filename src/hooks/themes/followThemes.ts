import { readPageSettings } from '../../../bridge/pageSettings.ts'
import { findWorkspace, onWorkspaceRootChanged } from '../../services/app/workspaceRoot.ts'
import { joinProjectPorts, projectPorts } from '../../services/projectFolder/project/projectPorts.ts'
import { themeHere } from '../../services/themes/themeContent.ts'
import { renameThemeDesignation } from '../../services/themes/themeDesignationRegistry.ts'
import { saveState } from '../saving/saveState.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { resolveCurrentProjectPath } from './currentProject.ts'
import { themeWorkspace } from './themeProjects.ts'

const { getState } = useEditorStore
let loading: Promise<void> | null = null

async function seed(workspacePath: string): Promise<void> {
  try {
    const { ensureFoundationalThemes } = await import('../../services/themes/ensureFoundationalThemes.ts')
    await ensureFoundationalThemes(workspacePath)
  } catch (error) {
    console.warn('[themes] the built-in themes could not be prepared:', error)
  }
}

async function load(workspacePath: string): Promise<void> {
  // Two windows at once would each make their own.
  if (!readPageSettings(location.search).isSecondEditor) await seed(workspacePath)
  const isFirst = !getState().themes.length
  await getState().loadThemesFromStorage(workspacePath)
  const { themes, activeThemeId } = getState()
  const here = themeHere(activeThemeId, themes)
  // The project that the program starts with opens before the themes are known.
  if (here !== activeThemeId && (isFirst || !activeThemeId))
    saveState.withoutMarks(() => getState().setActiveTheme(here))
  await getState().ensureThemeSwatchTables()
}

/** The themes of the workspace as they are now. Fails outside the desktop app, with a sentence for the user. */
export function refreshThemes(): Promise<void> {
  loading ??= themeWorkspace()
    .then(load)
    .finally(() => (loading = null))
  return loading
}

/** Slides that are made right after the very first start would have no theme. */
export async function waitForThemes(): Promise<void> {
  if (loading || !getState().themes.length) await refreshThemes().catch(() => {})
}

/** It is still of the workspace before, and would be saved without its theme. */
const openProjectClosed = (): Promise<void> =>
  new Promise((resolve) => {
    if (!resolveCurrentProjectPath(getState())) return resolve()
    const stop = useEditorStore.subscribe((state) => {
      if (resolveCurrentProjectPath(state)) return
      stop()
      resolve()
    })
  })

async function followNewWorkspace(): Promise<void> {
  await openProjectClosed()
  getState().setActiveTheme(null)
  await loading?.catch(() => {})
  await refreshThemes()
}
const tell = (error: unknown) => console.warn('[themes] the themes could not be read:', error)

joinProjectPorts({
  themes: {
    ...projectPorts.themes,
    async renameThemeDesignation(workspacePath, oldPath, newPath, name) {
      await renameThemeDesignation(workspacePath, oldPath, newPath, name)
      // Its templates would be looked for in the folder that it had.
      if (getState().themes.some(({ projectPath }) => projectPath === oldPath)) await refreshThemes()
    },
  },
})

/** Keeps the list of themes that of the chosen workspace; the answer ends it. */
export function followThemes(): () => void {
  // Before there is a workspace, none is made: the first theme command does that.
  void findWorkspace()
    .then((workspace) => (workspace ? refreshThemes() : undefined))
    .catch(tell)
  return onWorkspaceRootChanged(() => void followNewWorkspace().catch(tell))
}
