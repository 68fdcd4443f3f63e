import { create } from 'zustand'

interface SaveProgress {
  isVisible: boolean
  percent: number
  message: string
  isError: boolean
}
/** What a save that the user asked for is doing. */
export const useSaveProgress = create<SaveProgress>()(() => ({
  isVisible: false,
  percent: 0,
  message: '',
  isError: false,
}))

let timer: ReturnType<typeof setTimeout> | undefined
const show = (state: Omit<SaveProgress, 'isVisible'>) => {
  clearTimeout(timer)
  useSaveProgress.setState({ ...state, isVisible: true })
}
export const saveProgress = {
  report: (message: string, percent: number): void => show({ message, percent, isError: false }),
  done(message: string, hideAfterMs = 1000): void {
    show({ message, percent: 100, isError: false })
    timer = setTimeout(saveProgress.hide, hideAfterMs)
  },
  /** Stays until the user has read it. */
  fail: (message: string): void => show({ message, percent: useSaveProgress.getState().percent, isError: true }),
  hide: (): void => {
    clearTimeout(timer)
    useSaveProgress.setState({ isVisible: false })
  },
}
