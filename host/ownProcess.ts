import { fork, type ChildProcess } from 'node:child_process'
import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const here = dirname(fileURLToPath(import.meta.url))

/** Built, every `….process.ts` lies beside the host's main script; tests and benchmarks run the source. */
function findScript(name: string): { script: string; execArgv: string[] } {
  const built = [here, dirname(here)].map((folder) => join(folder, `${name}.process.js`)).find(existsSync)
  return built
    ? { script: built, execArgv: [] }
    : { script: join(here, 'processes', `${name}.process.ts`), execArgv: ['--import', 'tsx'] }
}

export interface LostProcess {
  name: string
  exitCode: number | null
  signal: string | null
}
const lossListeners = new Set<(lost: LostProcess) => void>()
/** Tells of processes that ended by themselves; the answer ends it. */
export function onProcessLost(listener: (lost: LostProcess) => void): () => void {
  lossListeners.add(listener)
  return () => void lossListeners.delete(listener)
}

/**
 * Starts a script of `host/processes` that ends with the host. Disk calls that may hang or take long belong there:
 * the host's own few threads carry every save and every picture.
 */
export function startOwnProcess(
  name: string,
  { threads = 4, carriesBytes = false }: { threads?: number; carriesBytes?: boolean } = {},
): ChildProcess {
  const { script, execArgv } = findScript(name)
  const child = fork(script, [], {
    execArgv,
    env: { ...process.env, NODE_OPTIONS: '', UV_THREADPOOL_SIZE: String(threads) },
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    serialization: carriesBytes ? 'advanced' : 'json',
  })
  child.once('exit', (exitCode, signal) => {
    if (!child.killed && exitCode !== 0) for (const listener of lossListeners) listener({ name, exitCode, signal })
  })
  child.unref()
  child.channel?.unref()
  return child
}
