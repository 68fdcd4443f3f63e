import { create } from 'zustand'

/** Once for the page, whatever mounts and unmounts around it. */
type Phase = 'waiting' | 'running' | 'finished'
export const useProjectStart = create<{ phase: Phase; isModeChosen: boolean }>()(() => ({
  phase: 'waiting',
  isModeChosen: false,
}))

/** Resolves when the project of the last session is open, or none was there. */
export const projectStarted = (): Promise<void> =>
  new Promise((resolve) => {
    const isFinished = () => useProjectStart.getState().phase === 'finished'
    if (isFinished()) return resolve()
    const stop = useProjectStart.subscribe(() => {
      if (!isFinished()) return
      stop()
      resolve()
    })
  })
