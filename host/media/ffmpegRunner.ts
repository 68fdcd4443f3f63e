import { spawn, type ChildProcess } from 'node:child_process'
import { rename } from 'node:fs/promises'
import { constants, setPriority } from 'node:os'
import { createInterface } from 'node:readline'
import { placeWhole } from '../files/moveAndCopy.ts'
import { inPathOrder } from '../files/pathOrder.ts'

const keptErrorCharacters = 8000
const toldErrorLines = 12

/** Said on a full disk by an ffmpeg that then ends as if all were well. */
export const lostEnd = /^.*(Error writing trailer|Error closing file|No space left on device).*$/im

export interface RunOptions {
  /** Of what is being made, to tell how far it is. */
  lengthSec?: number
  onPercent?: (percent: number) => void
  onStart?: (child: ChildProcess) => void
  timeLimitMs?: number
  /** Somebody waits for it, and it is short. Any other job gives way to everything else on this computer. */
  isUrgent?: boolean
  /** Every failure begins "<job> failed:", also an exit code. */
  failsPlainly?: boolean
}

/** A job that failed or was ended leaves no half file, and the one that was there before. */
export const placeOutput = (target: string, make: (temporary: string) => Promise<void>): Promise<void> =>
  placeWhole(target, make, (temporary) => inPathOrder([target], () => rename(temporary, target)))

const verbOf = (job: string): string => job.replace(/^ffmpeg /i, '')

function giveWay({ pid }: ChildProcess, job: string): void {
  try {
    if (pid) setPriority(pid, constants.priority.PRIORITY_LOW)
  } catch (error) {
    console.warn(`[ffmpeg:${verbOf(job)}] setPriority failed (non-fatal):`, error)
  }
}

export async function runFfmpeg(
  program: string | null,
  job: string,
  values: string[],
  { lengthSec = 0, onPercent, onStart, timeLimitMs, isUrgent = false, failsPlainly = false }: RunOptions = {},
): Promise<void> {
  if (!program) throw new Error(`${job} failed: ffmpeg is not installed`)
  // Else its build's options would be most of what a person is told of a failure.
  const child = spawn(program, ['-hide_banner', ...values], {
    stdio: ['ignore', 'pipe', 'pipe'],
    timeout: timeLimitMs,
    killSignal: 'SIGKILL',
  })
  let errors = ''
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    errors = (errors + text).slice(-keptErrorCharacters)
  })
  createInterface(child.stdout).on('line', (line) => {
    const microseconds = Number.parseInt(/^out_time_us=(\d+)/.exec(line)?.[1] ?? '', 10)
    if (lengthSec > 0 && Number.isFinite(microseconds))
      onPercent?.(Math.min(100, (microseconds / 1_000_000 / lengthSec) * 100))
  })
  onStart?.(child)
  if (!isUrgent) giveWay(child, job)
  const code = await new Promise<number | null>((resolve, reject) => {
    child.once('error', (error) => reject(new Error(`${job} failed: ${error.message}`)))
    child.once('close', resolve)
  })
  const lost = lostEnd.exec(errors)?.[0]
  if (code === 0 && lost) throw new Error(`${job} failed: ${lost}`)
  if (code === 0) return
  if (child.killed) throw new Error(`${job} failed: it was ended before it was done`)
  console.error(`[ffmpeg:${verbOf(job)}] exit ${code}\n  args: ${values.join(' ')}\n${errors}`)
  const tail = errors.trim().split('\n').slice(-toldErrorLines).join('\n') || '(no stderr captured)'
  throw new Error(`${job}${failsPlainly ? ' failed:' : ''} exited with code ${code}\n${tail}`)
}
