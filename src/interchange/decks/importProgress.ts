import { create } from 'zustand'

export type ReportProgress = (message: string, percentage: number) => void
/** Long enough to read what an import left out. */
export const lossesShownMs = 20_000

interface ImportProgress {
  message: string
  percentage: number
}
export const useImportProgress = create<{ step: ImportProgress | null }>(() => ({ step: null }))

/** Covers the window for as long as the work takes. */
export async function withImportProgress(work: (report: ReportProgress) => Promise<void>): Promise<void> {
  const report: ReportProgress = (message, percentage) => useImportProgress.setState({ step: { message, percentage } })
  report('Preparing import…', 5)
  try {
    await work(report)
  } finally {
    useImportProgress.setState({ step: null })
  }
}
