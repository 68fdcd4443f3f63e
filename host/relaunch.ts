import { spawn } from 'node:child_process'
import type { Host } from './host.ts'

/** The new program waits until this one has saved and ended. */
export function relaunch({ quit }: Pick<Host, 'quit'>): void {
  void quit()
  const values = [...process.execArgv, ...process.argv.slice(1)]
  spawn(process.execPath, values, { detached: true, stdio: 'ignore' }).unref()
}
