import { spawn } from 'node:child_process'
import type { Host } from './host.ts'

/** The new program waits until this one has saved and ended. */
export async function relaunch({ leave }: Pick<Host, 'leave'>): Promise<void> {
  if (!(await leave())) return
  const [script = '', ...given] = process.argv.slice(1)
  // The files and links of this launch were opened once; a sign-in is even refused the second time.
  const switches = given.filter((argument) => argument.startsWith('-'))
  const next = spawn(process.execPath, [...process.execArgv, script, ...switches], { detached: true, stdio: 'ignore' })
  next.on('error', (error) => console.error('[host] The program could not start again:', error))
  next.unref()
}
