import { presignRecordingUpload, submitBugReport } from '../observability/bugReports.ts'
import { getRecentUserActions } from '../../services/app/userActions.ts'
import { saveLastBugReport } from './lastBugReport.ts'
import type { AttachedRecording } from './RecordingSaveDialog.tsx'
import {
  gzipDiagnostics,
  uploadDiagnostics,
  type DiagnosticsSnapshot,
  type UploadAddress,
  type UploadAnswer,
} from './diagnostics.ts'

interface RecordingUpload {
  reportId: string
  reportDate: string
  zipPath: string
  sizeBytes: number
  onProgress?: (percent: number) => void
}
const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))
let uploads = 0

/** From the host: a long recording never passes through the window's memory. */
export async function uploadRecordingForReport(upload: RecordingUpload): Promise<UploadAnswer> {
  const { reportId, reportDate, zipPath, sizeBytes, onProgress } = upload
  const host = globalThis.desktopAPI?.recording
  if (!host?.uploadRecording) return { ok: false, error: 'This build cannot upload recordings.' }
  const uploadId = `upload-${++uploads}-${Date.now()}`
  let end: (() => void) | undefined
  try {
    const address = await presignRecordingUpload<UploadAddress>({ reportId, reportDate, sizeBytes })
    end = host.onUploadProgress((progress) => {
      if (progress.uploadId === uploadId) onProgress?.(Number(progress['percent']) || 0)
    })
    const { url, contentType, key } = address
    const answer = await host.uploadRecording({ zipPath, url, sizeBytes, contentType, uploadId })
    const { ok, error } = answer as { ok?: boolean; error?: string }
    return ok ? { ok, key } : { ok: false, key, error: error || 'Upload failed' }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  } finally {
    end?.()
  }
}

export interface BugReportInput {
  message: string
  screenshotDataUrl: string | null
  recording: AttachedRecording | null
  uploadsRecording: boolean
  diagnostics?: DiagnosticsSnapshot | null
  onUpload: (percent: number) => void
}
export interface FilingResult {
  issueNumber?: number
  issueUrl?: string
  recordingUploaded: boolean
  uploadError: string | null
  diagnosticsUploaded: boolean
  diagnosticsUploadError: string | null
}
interface ReportAnswer {
  id: string
  reportDate: string
  issueNumber?: number
  issueUrl?: string
}

/** Sends the report, then what belongs to it. A failed upload doesn't take the report back. */
export async function fileBugReport(input: BugReportInput): Promise<FilingResult> {
  const { message, screenshotDataUrl, recording, uploadsRecording, diagnostics, onUpload } = input
  const payload = diagnostics && (await gzipDiagnostics(diagnostics))
  const willUpload = uploadsRecording && recording !== null
  const answer = await submitBugReport<ReportAnswer>({
    app: 'hesk-editor',
    version: (await globalThis.desktopAPI?.getVersion?.().catch(() => undefined)) ?? 'unknown',
    channel: 'stable',
    message,
    recentActions: getRecentUserActions(),
    build: (import.meta.env?.VITE_BUILD_ID as string | undefined) ?? 'unknown',
    ...(screenshotDataUrl && { screenshotDataUrl }),
    ...(recording?.machineClass && { machineClass: recording.machineClass }),
    ...(recording?.digest && { recording: { ...recording.digest, willUpload } }),
    ...(payload && {
      diagnostics: {
        kind: 'decklink-frame-timeline',
        version: diagnostics['version'],
        summary: diagnostics['summary'],
        willUpload: true,
        sizeBytes: payload.sizeBytes,
      },
    }),
  })
  const { id: reportId, reportDate, issueNumber, issueUrl } = answer
  let upload: UploadAnswer = { ok: false }
  if (willUpload) {
    onUpload(0)
    const { zipPath, sizeBytes } = recording
    upload = await uploadRecordingForReport({ reportId, reportDate, zipPath, sizeBytes, onProgress: onUpload })
  }
  const sent = payload && (await uploadDiagnostics({ reportId, reportDate, payload }))
  const recordingUploaded = upload.ok
  const issue = typeof issueNumber === 'number' && issueUrl ? { issueNumber, issueUrl } : null
  if (issue) saveLastBugReport({ ...issue, filedAtIso: new Date().toISOString(), recordingUploaded })
  return {
    ...issue,
    recordingUploaded,
    uploadError: upload.error ?? null,
    diagnosticsUploaded: sent?.ok ?? false,
    diagnosticsUploadError: sent?.error ?? null,
  }
}
