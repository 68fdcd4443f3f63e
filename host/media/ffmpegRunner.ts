import { spawn, type ChildProcess } from 'node:child_process'
import { constants, setPriority } from 'node:os'
import { createInterface } from 'node:readline'

const keptErrorCharacters = 8000
const toldErrorLines = 12

/** Said on a full disk by an ffmpeg that then ends as if all were well. */
const lostEnd = /^.*(Error writing trailer|Error closing file|No space left on device).*$/im

export interface RunOptions {
  /** Of what is being made, to tell how far it is. */
  lengthSec?: number
  onPercent?: (percent: number) => void
  onStart?: (child: ChildProcess) => void
  timeLimitMs?: number
}

/** Runs ffmpeg beside everything else on this computer, which comes first. */
export async function runFfmpeg(
  program: string | null,
  job: string,
  values: string[],
  { lengthSec = 0, onPercent, onStart, timeLimitMs }: RunOptions = {},
): Promise<void> {
  if (!program) throw new Error(`${job} failed: ffmpeg is not installed`)
  const child = spawn(program, values, {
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
  try {
    if (child.pid) setPriority(child.pid, constants.priority.PRIORITY_LOW)
  } catch (error) {
    console.warn('[ffmpeg] setPriority failed (non-fatal):', error)
  }
  const code = await new Promise<number | null>((resolve, reject) => {
    child.once('error', (error) => reject(new Error(`${job} failed: ${error.message}`)))
    child.once('close', resolve)
  })
  const lost = lostEnd.exec(errors)?.[0]
  if (code === 0 && lost) throw new Error(`${job} failed: ${lost}`)
  if (code === 0) return
  console.error(`[ffmpeg] ${job} exit ${code}\n  args: ${values.join(' ')}\n${errors}`)
  const tail = errors.trim().split('\n').slice(-toldErrorLines).join('\n') || '(no stderr captured)'
  throw new Error(`${job} exited with code ${code}\n${tail}`)
}
