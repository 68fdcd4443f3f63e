import { readPageSettings } from '../../bridge/pageSettings.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { addLocalActions, consolePorts, dropdown, returnToConsole } from '../presenting/console/index.ts'
import { onWorkspaceRootChanged } from '../services/app/workspaceRoot.ts'
import { isShowControlHotkey } from './buttons/buttonKeys.ts'
import { followModuleInstances } from './modules/moduleProviders.ts'
import { ctrlUpdateButton, loadControlPages } from './pages/controlPages.ts'

const { getState, subscribe } = useEditorStore

function addPageActions(): void {
  addLocalActions([
    {
      id: 'switch_surface_page',
      name: 'Go to a control page',
      fields: () => [
        dropdown(
          'page',
          'Page',
          getState().ctrlPages.map(({ id, name }) => ({ id, label: name })),
        ),
      ],
      run({ page }) {
        if (!getState().ctrlPages.some(({ id }) => id === page)) throw new Error('Its page is not there.')
        getState().ctrlSetActivePage(page!)
      },
    },
    { id: 'toggle_edit_mode', name: "Edit the page's layout", run: () => getState().ctrlToggleEditLayout() },
  ])
}

/** Once for the window. */
export function joinShowControl(): void {
  addPageActions()
  consolePorts.showControl.isHotkey = isShowControlHotkey
  consolePorts.showControl.keepOverlayBuild = async (slideId, textBuild) => {
    for (const { id: pageId, buttons } of getState().ctrlPages)
      for (const { id, action } of buttons)
        if (action.pourSpec && action.localTarget === slideId)
          await ctrlUpdateButton(pageId, id, { action: { ...action, pourSpec: { ...action.pourSpec, textBuild } } })
  }
  // Also who goes back by the tab finds the presentation that was loaded.
  subscribe(({ editorMode, ctrlReturnContext }, before) => {
    if (!ctrlReturnContext || editorMode === before.editorMode) return
    if (editorMode === 'control') void returnToConsole()
    else useEditorStore.setState({ ctrlReturnContext: null, ctrlEditingButtonId: null, ctrlEditingButtonPageId: null })
  })
  onWorkspaceRootChanged(() => void loadControlPages())
  void loadControlPages()
  if (!readPageSettings(location.search).isSecondEditor) followModuleInstances()
}
