import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'
import { presignRecordingUpload } from '../observability/bugReports.ts'

export interface UploadAddress {
  url: string
  key: string
  contentType: string
}
export interface UploadAnswer {
  ok: boolean
  key?: string
  error?: string
}
export type DiagnosticsSnapshot = Record<string, unknown>
interface Payload {
  body: Blob
  contentType: string
  sizeBytes: number
}

/** The frame timings of this DeckLink output, else of the one that is on. Null when there is none. */
export async function takeDecklinkDiagnostics(destinationId?: string | null): Promise<DiagnosticsSnapshot | null> {
  const destinations = useEditorStore.getState().ovcWorkspace?.destinations ?? []
  const id = destinationId ?? destinations.find(({ kind, status }) => kind === 'decklink' && status === 'armed')?.id
  return (id && (await globalThis.desktopAPI?.orvanePopout.decklinkTimeline(id).catch(() => null))) || null
}

export async function gzipDiagnostics(value: unknown): Promise<Payload> {
  const plain = new Blob([JSON.stringify(value)])
  try {
    const body = await new Response(plain.stream().pipeThrough(new CompressionStream('gzip'))).blob()
    return { body, contentType: 'application/gzip', sizeBytes: body.size }
  } catch {
    return { body: plain, contentType: 'application/json', sizeBytes: plain.size }
  }
}

export async function uploadDiagnostics(upload: {
  reportId: string
  reportDate: string
  payload: Payload
}): Promise<UploadAnswer> {
  const {
    payload: { body, ...described },
    ...report
  } = upload
  try {
    const asked = { ...report, ...described, kind: 'diagnostics' }
    const { url, key, contentType } = await presignRecordingUpload<UploadAddress>(asked)
    const { ok, status } = await fetch(url, { method: 'PUT', headers: { 'Content-Type': contentType }, body })
    return ok ? { ok, key } : { ok, key, error: `Upload failed (${status})` }
  } catch (error) {
    return { ok: false, error: errorText(error, 'Upload failed') }
  }
}
