import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { saveTiming, setProjectStateWriter } from './autoSave.ts'
import type { EditorProjectSync, SyncResult } from './editorProjectSync.ts'
import { projectTarget, saveState } from './saveState.ts'

export interface AutoSaveOptions {
  debounceMs: number
  activeOnly?: boolean
  onSyncComplete?: (result: SyncResult) => void
}
/** Of the store, what `project.hesk` holds and a person would miss. */
const projectFields = [
  'availableLanguages',
  'defaultLanguageCode',
  'activeThemeId',
  'slideOverrides',
  'handoffFileIdByDocumentId',
  'guidesByFormat',
  'projectNameDirty',
] as const
/** Where the next start goes on. Nothing is unsaved because of them. */
const placeFields = ['activeFileId', 'editorMode'] as const

/**
 * Saves the project's own state some time after the first change, and at once when the window loses the user's
 * attention: it may be about to close. Answers how to stop.
 */
export function startAutoSave(sync: EditorProjectSync, options: AutoSaveOptions): () => void {
  const { debounceMs, activeOnly = true, onSyncComplete } = options
  const { getState } = useEditorStore
  let timer: ReturnType<typeof setTimeout> | undefined
  let retryTimer: ReturnType<typeof setTimeout> | undefined
  let isStopped = false
  const write = async () => {
    clearTimeout(timer)
    timer = undefined
    try {
      await sync.whenIdle()
      // The store may be empty by now, or hold the next project.
      if (isStopped) return
      // Only the place is new: to tell that as "Saved" would promise it of files that are still being written.
      const isUnsaved = saveState.isDirty(projectTarget) || saveState.hasFailed(projectTarget)
      const result = await (isUnsaved ? sync.save({ activeOnly }) : sync.syncToProjectFolder({ activeOnly }))
      onSyncComplete?.(result)
    } catch (error) {
      console.error('[AutoSave] Sync failed:', error)
    }
  }
  const schedule = () => {
    timer ??= setTimeout(() => void write(), debounceMs)
  }
  // Whoever tried last: a failure that nothing tries again would stand in the bar for good, and hide the next one.
  const retry = () => {
    clearTimeout(retryTimer)
    retryTimer = setTimeout(() => void (hasFailed() && write().then(retry)), saveTiming.retryMs)
  }
  const hasFailed = () => !isStopped && saveState.hasFailed(projectTarget) && !getProjectFileService().isReadOnly()
  const leave = async () => {
    await getState().flushAutoSaveNow()
    await write()
  }
  const onBlur = () => void (getState().isDirty && leave())
  const onVisibility = () => void (document.visibilityState === 'hidden' && leave())
  globalThis.addEventListener?.('blur', onBlur)
  globalThis.document?.addEventListener('visibilitychange', onVisibility)
  if (getState().isDirty) schedule()
  const unsubscribe = useEditorStore.subscribe((state, previous) => {
    const isChanged = projectFields.some((key) => (state as never)[key] !== (previous as never)[key])
    const isElsewhere = placeFields.some((key) => state[key] !== previous[key])
    if (isChanged && !saveState.isQuiet()) saveState.markDirty(projectTarget)
    if (isChanged || isElsewhere || (state.isDirty && !previous.isDirty)) schedule()
    if (state.lastAutoSaveError !== previous.lastAutoSaveError && hasFailed()) retry()
  })
  setProjectStateWriter(write)
  return () => {
    isStopped = true
    clearTimeout(retryTimer)
    clearTimeout(timer)
    globalThis.removeEventListener?.('blur', onBlur)
    globalThis.document?.removeEventListener('visibilitychange', onVisibility)
    unsubscribe()
    setProjectStateWriter(null)
  }
}
