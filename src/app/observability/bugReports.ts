import { getAnonymousId } from './usageConsent.ts'
import { makerSettings } from '../../services/app/makerServices.ts'

export interface BugReportFields {
  app: string
  version: string
  channel: string
  message: string
  screenshotDataUrl?: string
  recentActions?: readonly string[]
  build?: unknown
  machineClass?: string
  recording?: unknown
  diagnostics?: unknown
}
/** What the service gets of them. */
interface BugReport extends BugReportFields {
  os: string
  anonymousId: string
}
export interface UploadRequest {
  reportId: string
  reportDate: string
  sizeBytes: number
  kind?: string
  contentType?: string
}

const endpoint = () => makerSettings.HESK_BUG_REPORT_ADDRESS || 'https://bugs.vantry.example/api/bug-report'
export const setBugReportEndpoint = (address: string): void => void (makerSettings.HESK_BUG_REPORT_ADDRESS = address)

export function operatingSystemName(userAgent = globalThis.navigator?.userAgent ?? ''): string {
  const names = { Mac: 'macOS', Windows: 'Windows', Linux: 'Linux' }
  return Object.entries(names).find(([mark]) => userAgent.includes(mark))?.[1] ?? 'unknown'
}
export function machineClass(): string | undefined {
  const { hardwareConcurrency, deviceMemory } = (globalThis.navigator ?? {}) as Navigator & { deviceMemory?: number }
  const parts = [hardwareConcurrency > 0 && `${hardwareConcurrency} cores`, deviceMemory && `${deviceMemory} GB`]
  return parts.filter(Boolean).join(' · ') || undefined
}

async function post<Answer>(address: string, body: object, failure: string): Promise<Answer> {
  const headers = { 'Content-Type': 'application/json' }
  const answer = await fetch(address, { method: 'POST', headers, body: JSON.stringify(body) })
  if (!answer.ok) throw new Error(`${failure} ${answer.status}`)
  return (await answer.json()) as Answer
}

export function submitBugReport<Answer = unknown>(fields: BugReportFields): Promise<Answer> {
  const report: BugReport = {
    ...fields,
    os: operatingSystemName(),
    anonymousId: getAnonymousId(),
    machineClass: fields.machineClass ?? machineClass(),
  }
  return post(endpoint(), report, 'Bug report failed:')
}
export const presignRecordingUpload = <Answer = unknown>(upload: UploadRequest): Promise<Answer> =>
  post(
    `${endpoint().replace(/\/+$/, '')}/presign-recording`,
    { ...upload, anonymousId: getAnonymousId() },
    'Recording presign failed:',
  )
