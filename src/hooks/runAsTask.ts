import { generateUuid } from '../model/ids.ts'
import type { BackgroundTask } from './editorStore/backgroundTasksSlice.ts'
import { useEditorStore } from './useEditorStore.ts'

interface TaskWork {
  onProgress: (detail: string, percent: number) => void
  signal: AbortSignal
}

/** Runs beside the user's work, who follows and can end it in the list of tasks. Null when it was ended. */
export async function runAsTask<T>(
  task: Pick<BackgroundTask, 'kind' | 'label' | 'progress' | 'detail'> & { id?: string },
  work: (task: TaskWork) => Promise<T>,
): Promise<T | null> {
  const tasks = useEditorStore.getState()
  const id = task.id ?? generateUuid()
  const cancelling = new AbortController()
  const { signal } = cancelling
  tasks.registerTask({ id, ...task, cancel: () => cancelling.abort() })
  const onProgress = (detail: string, percent: number) => tasks.updateTask(id, { detail, progress: percent / 100 })
  try {
    const result = await work({ onProgress, signal })
    tasks.completeTask(id)
    return result
  } catch (error) {
    if (signal.aborted) return null
    tasks.failTask(id, error instanceof Error ? error.message : String(error))
    throw error
  }
}
