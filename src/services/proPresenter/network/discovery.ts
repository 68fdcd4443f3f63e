import { defaultProPresenterPort, readPPConnectionSettings } from '../../presentationSystems/connectionSettings.ts'
import { originOf, type Address, type FoundProgram, type ProgramVersion } from '../../presentationSystems/records.ts'
import { askProPresenter } from './requests.ts'

const afterDiscoveryLimitMs = 3000
const scanLimitMs = 500
const portsAtOnce = 15
const hundredFrom = (first: number) => Array.from({ length: 100 }, (_port, at) => first + at)
const likelyPorts = [1025, 1026, 1024, 1027, 1028, 1029, 1030, 8080, 8085, 8443, 9090]
const scannedPorts = [...likelyPorts, ...hundredFrom(50100), ...hundredFrom(49000)]

type OnPort = (port: number) => void
interface DiscoveryStep extends Partial<Address> {
  rung: 'skipped' | 'discovery' | 'scan' | 'saved' | 'reconnect'
  isConnected?: boolean
  startedAt?: number
  reason?: string
}

const keptSteps = 50
const launchSteps: object[] = []
/** How the first searches went. They are long over when somebody starts to record a problem. */
export const getLaunchConnectRecords = (): readonly object[] => launchSteps

export function logDiscoveryStep({ rung, host, port, isConnected, startedAt, reason }: DiscoveryStep): void {
  const ms = startedAt === undefined ? 0 : Math.round(performance.now() - startedAt)
  const outcome = isConnected ? 'connected' : 'failed'
  const step = { rung, host: host ?? null, port: port ?? null, outcome, ms, ...(reason && { reason }) }
  if (launchSteps.length < keptSteps) launchSteps.push(step)
  console.debug('[ppDiscovery]', step)
}

export async function probeProPresenter(
  host: string,
  port: number,
  timeoutMs?: number,
): Promise<ProgramVersion | null> {
  type Version = { application?: string; host_description?: string; api_version?: string }
  try {
    // The page has only six connections, which its pictures and videos need: closed ports are left to the host.
    const knock = await globalThis.desktopAPI?.probe?.(`${originOf({ host, port })}/version`, timeoutMs)
    if (knock && !knock.ok) return null
    const version = await askProPresenter<Version>({ host, port }, '/version', timeoutMs)
    const application = version?.application ?? version?.host_description ?? (version?.api_version && 'ProPresenter')
    return application ? { application } : null
  } catch {
    return null
  }
}

async function scanProPresenterPorts(host = 'localhost', onPort?: OnPort): Promise<FoundProgram | null> {
  const startedAt = performance.now()
  const saved = readPPConnectionSettings().port
  const ports = saved === defaultProPresenterPort ? scannedPorts : [saved, ...scannedPorts]
  for (let from = 0; from < ports.length; from += portsAtOnce) {
    const answers = await Promise.all(
      ports.slice(from, from + portsAtOnce).map(async (port) => {
        onPort?.(port)
        const version = await probeProPresenter(host, port, scanLimitMs)
        return version && { host, port, version }
      }),
    )
    const found = answers.find(Boolean)
    if (!found) continue
    logDiscoveryStep({ rung: 'scan', ...found, isConnected: true, startedAt })
    return found
  }
  logDiscoveryStep({ rung: 'scan', host, startedAt })
  return null
}

export async function discoverProPresenter(onPort?: OnPort): Promise<FoundProgram | null> {
  const startedAt = performance.now()
  const told = await globalThis.desktopAPI?.proPresenter?.discover().catch(() => null)
  if (told && 'skippedReason' in told) logDiscoveryStep({ rung: 'discovery', reason: told.skippedReason, startedAt })
  else if (told) {
    const version = await probeProPresenter(told.host, told.port, afterDiscoveryLimitMs)
    logDiscoveryStep({ rung: 'discovery', ...told, isConnected: version !== null, startedAt })
    if (version) return { ...told, version }
  }
  return scanProPresenterPorts('localhost', onPort)
}
