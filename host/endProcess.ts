import { spawn } from 'node:child_process'

const exitWithinMs = 3000
/** What runs in threads, for whose end Node waits whatever it is told. */
const threadWork = /^(FSReq|GetAddrInfo)/

/**
 * Ends the program at once. A disk call that hangs on a dead network drive would keep an ordinary exit waiting for
 * ever, and with it every later start, which finds the program still running.
 */
export function endProcess(exitCode?: number): never {
  if (process.getActiveResourcesInfo().some((kind) => threadWork.test(kind))) {
    const { pid, execPath } = process
    const kill = `setTimeout(() => process.ppid === ${pid} && process.kill(${pid}, 'SIGKILL'), ${exitWithinMs})`
    spawn(execPath, ['--eval', kill], { detached: true, stdio: 'ignore' }).unref()
  }
  process.exit(exitCode)
}
