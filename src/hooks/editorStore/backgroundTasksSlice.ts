import type { SliceCreator } from './state.ts'

export interface BackgroundTask {
  id: string
  kind: 'download' | 'sync' | 'upload'
  label: string
  detail?: string
  status: 'running' | 'completed' | 'failed' | 'cancelled'
  /** 0 to 1; missing when nobody can tell. */
  progress?: number
  startedAt: number
  finishedAt?: number
  error?: string
  cancel?: () => void
}
export type NewTask = Omit<BackgroundTask, 'status' | 'startedAt'> & Partial<Pick<BackgroundTask, 'status'>>

/** Long jobs that go on while the user works. */
export interface BackgroundTasksSlice {
  activeTasks: Record<string, BackgroundTask>
  backgroundTasksPanelOpen: boolean
  registerTask(task: NewTask): void
  updateTask(id: string, patch: Partial<BackgroundTask>): void
  completeTask(id: string): void
  failTask(id: string, error: string): void
  cancelTask(id: string): void
  clearTask(id: string): void
  clearFinishedTasks(): void
  setBackgroundTasksPanelOpen(isOpen: boolean): void
}

export const createBackgroundTasksSlice: SliceCreator<BackgroundTasksSlice> = (set, get) => {
  const updateTask = (id: string, patch: Partial<BackgroundTask>) => {
    const task = get().activeTasks[id]
    if (task) set({ activeTasks: { ...get().activeTasks, [id]: { ...task, ...patch } } })
  }
  const keep = (isKept: (task: BackgroundTask) => boolean) =>
    set({ activeTasks: Object.fromEntries(Object.entries(get().activeTasks).filter(([, task]) => isKept(task))) })
  return {
    activeTasks: {},
    backgroundTasksPanelOpen: false,
    registerTask: (task) =>
      set({
        activeTasks: { ...get().activeTasks, [task.id]: { status: 'running', ...task, startedAt: Date.now() } },
      }),
    updateTask,
    completeTask: (id) => updateTask(id, { status: 'completed', progress: 1, finishedAt: Date.now() }),
    failTask: (id, error) => updateTask(id, { status: 'failed', error, finishedAt: Date.now() }),
    cancelTask: (id) => {
      try {
        get().activeTasks[id]?.cancel?.()
      } catch {
        // The job may have ended by itself; the user wants it gone either way.
      }
      updateTask(id, { status: 'cancelled', finishedAt: Date.now() })
    },
    clearTask: (id) => keep((task) => task.id !== id),
    clearFinishedTasks: () => keep((task) => task.status === 'running'),
    setBackgroundTasksPanelOpen: (backgroundTasksPanelOpen) => set({ backgroundTasksPanelOpen }),
  }
}
