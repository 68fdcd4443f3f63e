import { execFileSync } from 'node:child_process'

interface Running {
  pid: number
  parent: number
  command: string
}

function listProcesses(): Running[] {
  const lines = execFileSync('ps', ['-eww', '-o', 'pid=,ppid=,stat=,args='], { encoding: 'utf8', maxBuffer: 1e8 })
  return lines.split('\n').flatMap((line) => {
    const [, pid, parent, state, command] = /^\s*(\d+)\s+(\d+)\s+(\S+)\s+(.*)$/.exec(line) ?? []
    // A zombie has ended; only its parent has not asked yet.
    return pid && !state!.startsWith('Z') ? [{ pid: Number(pid), parent: Number(parent), command: command! }] : []
  })
}

/** A process and everything that it started, directly or not. */
export function familyOf(pid: number): number[] {
  const all = listProcesses()
  const family = [pid]
  for (const member of family) family.push(...all.filter(({ parent }) => parent === member).map((each) => each.pid))
  return family
}

/** Those of the given processes that still run, and any other that names the folder in its command line. */
export function stillRunning(pids: Iterable<number>, folder: string): Running[] {
  const known = new Set(pids)
  return listProcesses().filter(
    (each) => each.pid !== process.pid && (known.has(each.pid) || each.command.includes(folder)),
  )
}

export function killAll(pids: Iterable<number>): void {
  for (const pid of pids) {
    try {
      process.kill(pid, 'SIGKILL')
    } catch {
      // It has already ended.
    }
  }
}
