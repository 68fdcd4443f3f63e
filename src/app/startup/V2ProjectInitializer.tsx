import { useEffect, useRef } from 'react'
import { readPageSettings } from '../../../bridge/pageSettings.ts'
import { lastEditorModeKey } from '../../hooks/editorStore/modeSlice.ts'
import { lastControlPageKey } from '../../hooks/editorStore/controlPagesSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { fitSoon, forgetLastProject, readLastProject, rememberLastProject } from '../../projects/files/lastProject.ts'
import { useProjectFolderContext } from '../../hooks/projectFolder/useProjectFolderV2.tsx'
import { createFirstProject } from '../../projects/files/workspaceProjects.ts'
import { toastService } from '../../services/app/toastService.ts'
import { projectFolder } from '../../projects/projectFolder.ts'
import { hasBrokenStarts } from './brokenStarts.ts'
import { prepareWindow } from './prepareWindow.ts'
import { useProjectStart } from '../../projects/projectStart.ts'
import { startProject, startTiming } from './startProject.ts'

declare global {
  /** For a look at the open project from the page's console. */
  var __projectService: unknown
}
const readText = (key: string) => {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}
async function openLastProject(): Promise<void> {
  const isBroken = hasBrokenStarts()
  if (isBroken)
    toastService.error(
      'The editor kept failing with the last project, so it was left closed. Nothing in it was changed.',
    )
  await startProject({
    project: { ...projectFolder(), createNewProject: createFirstProject },
    getState: useEditorStore.getState,
    last: isBroken ? {} : readLastProject(),
    lastMode: isBroken ? 'home' : readText(lastEditorModeKey),
    isModeChosen: () => useProjectStart.getState().isModeChosen,
    lastControlPage: readText(lastControlPageKey),
    packProjectId: new URLSearchParams(location.search).get('pack'),
    forgetLastProject,
    fitSoon,
  })
}
async function run(): Promise<void> {
  useProjectStart.setState({ phase: 'running' })
  try {
    await prepareWindow()
    // Two editors that save one project would undo each other's work.
    if (!readPageSettings(location.search).isSecondEditor) await openLastProject()
  } catch (error) {
    console.error('[V2ProjectInitializer] Failed to initialize V2 project:', error)
  }
  useProjectStart.setState({ phase: 'finished' })
}

/** After a long absence the browser may have dropped what the project's media addresses stood for. */
function useAssetRestoration(): void {
  const hiddenAt = useRef<number | null>(null)
  useEffect(() => {
    let isRestoring = false
    const onChange = async () => {
      if (document.hidden) return void (hiddenAt.current = Date.now())
      const awayMs = hiddenAt.current === null ? 0 : Date.now() - hiddenAt.current
      hiddenAt.current = null
      if (isRestoring || awayMs <= startTiming.restoreAssetsAfterMs || !projectFolder().project) return
      isRestoring = true
      await projectFolder()
        .restoreAssetUrls()
        .catch((error: unknown) => console.error('[V2ProjectInitializer] Asset restoration failed:', error))
      isRestoring = false
    }
    const listener = () => void onChange()
    document.addEventListener('visibilitychange', listener)
    return () => document.removeEventListener('visibilitychange', listener)
  }, [])
}

export function V2ProjectInitializer() {
  const { isInitialized, isLoading, project, projectService, storageMode } = useProjectFolderContext()
  useEffect(() => {
    if (projectService) globalThis.__projectService = projectService
  }, [projectService])
  useEffect(() => {
    if (isInitialized && !isLoading && useProjectStart.getState().phase === 'waiting') void run()
  }, [isInitialized, isLoading])
  const projectId = project?.id
  useEffect(() => {
    if (projectId && storageMode !== 's3') rememberLastProject({ id: projectId, storageMode })
  }, [projectId, storageMode])
  useAssetRestoration()
  return null
}
