import { spawn } from 'node:child_process'

export interface ProgramResult {
  /** Null when it was ended by a signal. */
  exitCode: number | null
  output: string
  errors: string
}

/** Runs a program without a shell and collects what it says. Rejects only when it can't start. */
export function runProgram(path: string, values: string[]): Promise<ProgramResult> {
  return new Promise((resolve, reject) => {
    const child = spawn(path, values, { stdio: ['ignore', 'pipe', 'pipe'] })
    const result = { output: '', errors: '' }
    child.stdout.setEncoding('utf8').on('data', (text: string) => (result.output += text))
    child.stderr.setEncoding('utf8').on('data', (text: string) => (result.errors += text))
    child.once('error', reject)
    child.once('close', (exitCode) => resolve({ ...result, exitCode }))
  })
}
