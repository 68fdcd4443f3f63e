import { useRef, useState } from 'react'
import { holdBusy } from '../../services/app/busyGate.ts'
import { failureText } from '../../services/app/errorText.ts'

export interface ExportProgress {
  /** 0 to 1; null while nobody can tell. */
  share: number | null
  message: string
}
export type ReportProgress = (progress: ExportProgress) => void
type Work = (report: ReportProgress, signal: AbortSignal) => Promise<void>

/** One export of a dialog at a time, with its progress, its end by the person, and what went wrong. */
export function useExportRun(tag: string) {
  const [progress, setProgress] = useState<ExportProgress | null>(null)
  const [error, setError] = useState<string | null>(null)
  const running = useRef<AbortController | null>(null)
  /** True when all went well. */
  const run = async (work: Work, otherwise?: string): Promise<boolean> => {
    if (running.current) return false
    const controller = new AbortController()
    running.current = controller
    // A file that is saved meanwhile would make the project's exports its own.
    const release = holdBusy('export')
    setError(null)
    setProgress({ share: null, message: 'Starting export...' })
    try {
      await work(setProgress, controller.signal)
      return true
    } catch (thrown) {
      if (controller.signal.aborted) return false
      console.error(`[${tag}] Export failed:`, thrown)
      setError(failureText(thrown, otherwise))
      return false
    } finally {
      release()
      running.current = null
      setProgress(null)
    }
  }
  return { progress, error, run, cancel: () => running.current?.abort(), clearError: () => setError(null) }
}
