import { join } from 'node:path'
import { desktopApi, internalApi } from '../../bridge/contract.ts'
import { startMemoryLog } from '../diagnostics/memoryLog.ts'
import { startMemoryWatchdog, type MemoryWatchdog } from '../diagnostics/memoryWatchdog.ts'
import { hostPrivateKb, listProcesses } from '../diagnostics/processMetrics.ts'
import { createWindowVisibilityPublisher, type WindowVisibilityPublisher } from '../diagnostics/windowVisibility.ts'
import type { Host } from '../host.ts'
import { onProcessLost } from '../ownProcess.ts'
import { sendIfAlive } from './router.ts'

function registerMemoryWatchdog({ router, shell, mainWindow, onMainWindow }: Host): void {
  let watchdog: MemoryWatchdog | null = null
  const stop = () => {
    watchdog?.stop()
    watchdog = null
  }
  router.listen(desktopApi.setMemoryWatchdog, (_from, enabled) => {
    stop()
    if (enabled !== true) return
    watchdog = startMemoryWatchdog({
      listProcesses: () => listProcesses(shell),
      onSample: (sample) => sendIfAlive(mainWindow(), internalApi.memorySample, sample),
      onWarning: (warning, sample) => sendIfAlive(mainWindow(), internalApi.memoryGrowth, warning, sample),
    })
  })
  onMainWindow((win) => {
    stop()
    // The page that switched it on can't switch it off any more.
    for (const event of ['newPage', 'closed'] as const) win.on(event, stop)
  })
}

function registerVisibility({ router, shell, launch, onMainWindow }: Host): void {
  let publisher: WindowVisibilityPublisher | null = null
  onMainWindow((win) => {
    publisher?.dispose()
    const own = createWindowVisibilityPublisher({
      win,
      powerMonitor: shell,
      send: (visible) => sendIfAlive(win, internalApi.windowVisibility, visible),
      assumeShown: !launch.showsWindows,
    })
    publisher = own
    win.on('closed', () => own.dispose())
  })
  router.handle(internalApi.getWindowVisibility, () => publisher?.current() ?? true)
}

/** The program watches itself: memory, lost processes, and whether the editor can be seen. */
export function registerDiagnostics(host: Host): void {
  const { router, shell, userDataFolder } = host
  const log = startMemoryLog({
    file: join(userDataFolder, 'logs', 'memory.log'),
    windows: () => shell.windows(),
    listProcesses: () => listProcesses(shell),
    hostPrivateKb,
  })
  host.atShutdown('watcher', () => log.stop())
  shell.on('gpuLost', () => log.noteChildGone({ type: 'GPU', reason: 'gone' }))
  const stopListening = onProcessLost(({ name: type, exitCode, signal }) =>
    log.noteChildGone({ type, reason: signal ? 'killed' : 'crashed', exitCode: exitCode ?? undefined }),
  )
  host.atShutdown('watcher', stopListening)
  router.listen(internalApi.memoryFootprint, (from, report) => void log.takeReport(from.win, report))
  host.onMainWindow((win) => log.follow(win))
  registerMemoryWatchdog(host)
  registerVisibility(host)
}
