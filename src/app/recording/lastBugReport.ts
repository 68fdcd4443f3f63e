import { readLocal, writeLocal } from '../../services/app/localValues.ts'

export interface LastBugReport {
  issueNumber: number
  issueUrl: string
  filedAtIso: string
  recordingUploaded: boolean
}
const key = 'hesk-editor-last-bug-report'

export function readLastBugReport(): LastBugReport | null {
  const stored = readLocal<Partial<LastBugReport>>(key)
  const { issueNumber, issueUrl, filedAtIso, recordingUploaded } = stored ?? {}
  if (typeof issueNumber !== 'number' || typeof issueUrl !== 'string') return null
  return { issueNumber, issueUrl, filedAtIso: filedAtIso ?? '', recordingUploaded: recordingUploaded === true }
}
export const saveLastBugReport = (report: LastBugReport): void => void writeLocal(key, report)
