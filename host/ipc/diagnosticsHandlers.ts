import { join } from 'node:path'
import { internalApi, desktopApi } from '../../bridge/contract.ts'
import { startMemoryLog } from '../diagnostics/memoryLog.ts'
import { startMemoryWatchdog, type MemoryWatchdog } from '../diagnostics/memoryWatchdog.ts'
import { hostPrivateKb, listProcesses } from '../diagnostics/processMetrics.ts'
import type { WindowVisibilityPublisher } from '../diagnostics/windowVisibility.ts'
import type { Shell, Win } from '../shell/shell.ts'
import { sendIfAlive, type Router } from './router.ts'

export interface DiagnosticsHandlerOptions {
  router: Router
  shell: Pick<Shell, 'windows' | 'on'>
  logsFolder: string
  getMainWindow: () => Win | null
  getVisibilityPublisher: () => WindowVisibilityPublisher | null
}
export interface Diagnostics {
  /** For a new main window and for its end: nobody is left to take the samples. */
  stopWatchdog(): void
  stop(): void
}

/** Starts the memory log at once, so register it before the first window opens. */
export function registerDiagnosticsHandlers(options: DiagnosticsHandlerOptions): Diagnostics {
  const { router, shell, logsFolder, getMainWindow, getVisibilityPublisher } = options
  const list = () => listProcesses(shell)
  const log = startMemoryLog({
    file: join(logsFolder, 'memory.log'),
    windows: () => shell.windows(),
    listProcesses: list,
    hostPrivateKb,
  })
  const endGpuWatch = shell.on('gpuLost', () => log.noteChildGone({ type: 'GPU', reason: 'gone' }))
  let watchdog: MemoryWatchdog | null = null
  const stopWatchdog = () => {
    watchdog?.stop()
    watchdog = null
  }

  router.listen(internalApi.memoryFootprint, (from, report) => void log.takeReport(from.win, report))
  router.listen(desktopApi.setMemoryWatchdog, (_from, enabled) => {
    stopWatchdog()
    if (enabled !== true) return
    watchdog = startMemoryWatchdog({
      listProcesses: list,
      onSample: (sample) => sendIfAlive(getMainWindow(), internalApi.memorySample, sample),
      onWarning: (warning, sample) => sendIfAlive(getMainWindow(), internalApi.memoryGrowth, warning, sample),
    })
  })
  router.handle(internalApi.getWindowVisibility, () => getVisibilityPublisher()?.current() ?? true)
  return {
    stopWatchdog,
    stop() {
      stopWatchdog()
      endGpuWatch()
      log.stop()
    },
  }
}
