import { isRecord } from '../../model/equality.ts'
import { makerSettings } from '../app/makerServices.ts'

const answerWithinMs = 2500
const usualAddress = 'http://127.0.0.1:8000'

/** Whether Bitfocus Companion answers, and with which version where it tells. Never fails. */
export async function probeCompanion(
  address = makerSettings.HESK_COMPANION_ADDRESS || usualAddress,
): Promise<{ reachable: boolean; version?: string }> {
  const ask = (path: string) => fetch(address + path, { signal: AbortSignal.timeout(answerWithinMs) }).catch(() => null)
  const told = await ask('/api/version')
  if (told?.ok) {
    const body: unknown = await told.json().catch(() => null)
    const version = isRecord(body) ? (body.version ?? body.Version ?? body.companion_version) : null
    return { reachable: true, ...(typeof version === 'string' && version && { version }) }
  }
  // Older versions know no such address, but say so.
  const root = await ask('/api/')
  return { reachable: root !== null && (root.ok || root.status === 404) }
}
