import { spawn } from 'node:child_process'

const exitWithinMs = 5000
/** Goes when the program does, whose end closes the pipe between them. */
const watchScript = (pid: number) => `
  process.stdin.on('error', () => {}).on('close', () => process.exit()).resume()
  setTimeout(() => process.kill(${pid}, 'SIGKILL'), ${exitWithinMs})`

/**
 * Ends the program at once. An ordinary exit waits for all threads, whatever it is told: for a disk call that hangs on
 * a dead network drive, or for Node's compiler, which can in turn wait for us. It would wait for ever, and with it every
 * later start, which finds the program still running.
 */
export function endProcess(exitCode?: number): never {
  const { pid, execPath } = process
  try {
    const watcher = spawn(execPath, ['--eval', watchScript(pid)], {
      detached: true,
      windowsHide: true,
      stdio: ['pipe', 'ignore', 'ignore'],
    })
    watcher.on('error', () => {})
  } catch {
    // Without memory for another process the exit has to do alone.
  }
  // Given nothing, Node would forget a failure that was noted before.
  process.exit(exitCode ?? process.exitCode)
}
