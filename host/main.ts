import { enterLoadPhase } from './loadPhase.ts'
import { createChromiumShell } from './shell/chromiumShell.ts'

const launch = enterLoadPhase()

const starting = createChromiumShell({
  userDataFolder: launch.userDataFolder,
  pages: launch.pagesFolder,
  screens: launch.screens,
  // A test presses and looks through a connection of its own.
  extraFlags: launch.isTest ? ['--remote-debugging-port=0'] : [],
})
// Loaded while the browser starts, which takes longer.
const { startReadyPhase } = await import('./readyPhase.ts')
const shell = await starting
if (shell.headless && !launch.isTest) console.log('There is no display: Hesk Editor runs hidden. Ctrl+C ends it.')

const host = await startReadyPhase(shell, launch, () => process.exit(0))
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void host.quit())
shell.on('gone', () => {
  if (host.isQuitting()) return
  console.error('The browser that shows the windows has ended.')
  process.exitCode = 1
  void host.quit()
})
