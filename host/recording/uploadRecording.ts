import { stat } from 'node:fs/promises'
import { putFile, type SendRequest } from '../net/putFile.ts'

const idleMs = 30 * 60 * 1000
const storageDomain = 'amazonaws.com'

export interface UploadResult {
  ok: boolean
  status?: number
  attempts: number
  error?: string
}
export interface UploadOptions {
  zipPath: string
  address: URL
  sizeBytes?: number
  contentType?: string
  retries?: number
  onPercent?: (percent: number, uploadedBytes: number, totalBytes: number) => void
  send?: SendRequest
}

/** Recordings show a person's work: they go to the maker's storage service and nowhere else. */
export function assertUploadUrl(url: string): URL {
  if (!URL.canParse(url)) throw new Error('Access denied: malformed upload URL')
  const address = new URL(url)
  if (address.protocol === 'https:' && `.${address.hostname}`.endsWith(`.${storageDomain}`)) return address
  throw new Error('Access denied: upload URL is not an S3 destination')
}

function reportPercents(totalBytes: number, onPercent: UploadOptions['onPercent']) {
  let reported: number | null = null
  return (uploadedBytes: number) => {
    const percent = totalBytes ? Math.min(Math.floor((uploadedBytes / totalBytes) * 100), 100) : 0
    if (percent === reported) return
    reported = percent
    onPercent?.(percent, uploadedBytes, totalBytes)
  }
}

export async function uploadRecordingZip(options: UploadOptions): Promise<UploadResult> {
  const { zipPath: filePath, address, contentType = 'application/zip', retries = 1, onPercent, send } = options
  let size: number
  try {
    size = options.sizeBytes ?? (await stat(filePath)).size
  } catch (error) {
    return { ok: false, attempts: 0, error: (error as Error).message }
  }
  const last: Pick<UploadResult, 'status' | 'error'> = {}
  for (let attempts = 1; attempts <= retries + 1; attempts += 1) {
    try {
      const onSent = reportPercents(size, onPercent)
      const { status, body } = await putFile({ filePath, address, size, contentType, idleMs, onSent, send })
      if (status >= 200 && status < 300) return { ok: true, status, attempts }
      const error = `S3 ${status}${body && `: ${body.slice(0, 300)}`}`
      Object.assign(last, { status, error })
      // It would be refused again.
      if (status < 500) return { ok: false, status, attempts, error }
    } catch (error) {
      last.error = (error as Error).message
    }
  }
  return { ok: false, ...last, attempts: retries + 1 }
}
