import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { promisify } from 'node:util'
import type { Shell } from '../shell/shell.ts'
import type { ProcessMetric } from './memoryWatchdog.ts'

const run = promisify(execFile)
const hostMetric = (): ProcessMetric => ({
  pid: process.pid,
  type: 'Browser',
  workingSetKb: process.memoryUsage.rss() / 1024,
})

interface Row {
  pid: number
  parent: number
  workingSetKb: number
  command: string
}

/** The browser names its helpers by a switch; other children go by their program's name. */
const typeOf = (command: string) =>
  /\s--type=([\w-]+)/.exec(command)?.[1] ?? command.split(' ')[0]!.split('/').at(-1) ?? 'other'

export function parseProcessList(text: string, hostPid: number): ProcessMetric[] {
  const rows = text.split('\n').flatMap((line): Row[] => {
    const parts = /^\s*(\d+)\s+(\d+)\s+(\d+)\s+(.*)$/.exec(line)
    return parts ? [{ pid: +parts[1]!, parent: +parts[2]!, workingSetKb: +parts[3]!, command: parts[4]! }] : []
  })
  const below = (pid: number): Row[] =>
    rows.filter((row) => row.parent === pid && row.pid !== pid).flatMap((row) => [row, ...below(row.pid)])
  return below(hostPid)
    .filter(({ command }) => !command.startsWith('ps '))
    .map(({ pid, workingSetKb, command }) => ({ pid, type: typeOf(command), workingSetKb }))
}

/** The host and everything it started. Where the system has no process list, the host and its windows. */
export async function listProcesses(shell: Pick<Shell, 'windows'>): Promise<ProcessMetric[]> {
  if (process.platform !== 'win32') {
    try {
      const { stdout } = await run('ps', ['-axo', 'pid=,ppid=,rss=,args='], { maxBuffer: 16 * 1024 * 1024 })
      return [hostMetric(), ...parseProcessList(stdout, process.pid)]
    } catch {
      // Small systems come without it.
    }
  }
  const pages = await Promise.all(shell.windows().map((win) => win.process().catch(() => null)))
  const byPid = new Map(pages.flatMap((page) => (page ? [[page.pid, page.memoryKb] as const] : [])))
  return [hostMetric(), ...[...byPid].map(([pid, workingSetKb]) => ({ pid, type: 'renderer', workingSetKb }))]
}

/** Memory that the host shares with nobody, in kilobytes. */
export async function hostPrivateKb(): Promise<number> {
  const status = await readFile('/proc/self/status', 'utf8').catch(() => '')
  const anonymous = /^RssAnon:\s+(\d+) kB$/m.exec(status)?.[1]
  return anonymous ? Number(anonymous) : process.memoryUsage.rss() / 1024
}
