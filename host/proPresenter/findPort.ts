import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { ProPresenterDiscovery } from '../../bridge/areas/media.ts'

export interface PortSearch {
  platform: NodeJS.Platform
  /** What a program printed; empty when it failed or is missing. */
  run: (program: string, args: string[], limitMs: number) => Promise<string>
  answers: (port: number) => Promise<boolean>
}

const listLimitMs = 5000
const preferencesLimitMs = 3000

export const runForOutput: PortSearch['run'] = (program, args, limitMs) =>
  promisify(execFile)(program, args, { timeout: limitMs, windowsHide: true, maxBuffer: 16 * 1024 ** 2 }).then(
    ({ stdout }) => stdout,
    () => '',
  )

async function listenersOnWindows(run: PortSearch['run']): Promise<number[]> {
  const [tasks, sockets] = await Promise.all([
    run('tasklist', ['/FO', 'CSV', '/NH'], listLimitMs),
    run('netstat', ['-ano', '-p', 'TCP'], listLimitMs),
  ])
  const ids = new Set([...tasks.matchAll(/^"ProPresenter[^"]*","(\d+)"/gim)].map(([, id]) => id))
  // The word for "listening" is in the system's language; a far end without a port says the same.
  const listening = [...sockets.matchAll(/^\s*TCP\s+\S+:(\d+)\s+\S+:0\s.*?(\d+)\s*$/gm)]
  return listening.filter(([, , id]) => ids.has(id)).map(([, port]) => Number(port))
}

async function listenersElsewhere(run: PortSearch['run']): Promise<number[]> {
  const sockets = await run('lsof', ['-nP', '-iTCP', '-sTCP:LISTEN'], listLimitMs)
  return [...sockets.matchAll(/^ProPres.*:(\d+) \(LISTEN\)/gim)].map(([, port]) => Number(port))
}

async function fromPreferences({ platform, run }: PortSearch): Promise<ProPresenterDiscovery> {
  if (platform === 'win32') return { skippedReason: 'no preferences-file port fallback on Windows' }
  if (platform !== 'darwin') return null
  const preferences = await run('defaults', ['read', 'com.renewedvision.propresenter'], preferencesLimitMs)
  if (/network\w*enabled"?\s*=\s*0/i.test(preferences)) return { skippedReason: 'network API off' }
  const port = Number(/network\w*port"?\s*=\s*"?(\d+)/i.exec(preferences)?.[1])
  return port ? { host: 'localhost', port } : null
}

export async function findProPresenterPort(search: PortSearch): Promise<ProPresenterDiscovery> {
  const list = search.platform === 'win32' ? listenersOnWindows : listenersElsewhere
  const ports = [...new Set(await list(search.run))]
  // It listens on several ports, and only one of them is the interface.
  const answers = await Promise.all(ports.map(search.answers))
  const port = ports[answers.indexOf(true)] ?? ports[0]
  return port ? { host: 'localhost', port } : fromPreferences(search)
}
