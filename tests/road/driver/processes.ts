import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'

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

function membersOf(pid: number): Running[] {
  const all = listProcesses()
  const family = all.filter((each) => each.pid === pid)
  for (const member of family) family.push(...all.filter(({ parent }) => parent === member.pid))
  return family
}
/** A process and everything that it started, directly or not. */
export const familyOf = (pid: number): number[] => membersOf(pid).map((each) => each.pid)

/** By number, with its command: a busy system soon gives the number of one that has ended to somebody else's. */
export type Family = Map<number, string>
export function remember(family: Family, pid: number): void {
  for (const each of membersOf(pid)) family.set(each.pid, each.command)
}

/** Those of a family that still run, and any other that names the folder in its command line. */
export function stillRunning(family: Family, folder: string): Running[] {
  return listProcesses().filter(
    ({ pid, command }) => pid !== process.pid && (family.get(pid) === command || command.includes(folder)),
  )
}

/** A program that started itself anew has no parent here, and names its folder nowhere else. */
function livesIn(pid: number, home: string): boolean {
  try {
    return readFileSync(`/proc/${pid}/environ`, 'utf8').split('\0').includes(`HOME=${home}`)
  } catch {
    return false
  }
}

/** Everything that one person's program started, also what it starts meanwhile. */
export function endHome(family: Family, home: string): void {
  for (let round = 0; round < 20; round++) {
    const left = new Set(stillRunning(family, home).map(({ pid }) => pid))
    for (const { pid } of listProcesses()) if (pid !== process.pid && livesIn(pid, home)) left.add(pid)
    if (!left.size) return
    killAll(left)
  }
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
