import { audienceOrigin } from './audienceOrigin.ts'
import { collabRelayOrigin } from './collab/relayOrigin.ts'
import { endProcess } from './endProcess.ts'
import { enterLoadPhase } from './loadPhase.ts'
import { registerProtocol } from './linkRegistration.ts'
import { createChromiumShell } from './shell/chromiumShell.ts'
import { takeInstance, type Instance } from './shell/singleInstance.ts'

const launch = enterLoadPhase()
const fromAudience = audienceOrigin(process.env)

async function run(instance: Instance): Promise<void> {
  let loading: Promise<typeof import('./readyPhase.ts')> | undefined
  const shell = await createChromiumShell({
    userDataFolder: launch.userDataFolder,
    pages: launch.pagesFolder,
    instance,
    screens: launch.screens,
    originFor: (address) => collabRelayOrigin(address) ?? fromAudience(address),
    // A test presses and looks through a connection of its own.
    extraFlags: launch.isTest ? ['--remote-debugging-port=0'] : [],
    whileStarting: () => (loading = import('./readyPhase.ts')),
  })
  const { startReadyPhase } = await loading!
  if (shell.headless && !launch.isTest) console.log('There is no display: Hesk Editor runs hidden. Ctrl+C ends it.')

  const host = await startReadyPhase(shell, launch, endProcess)
  registerProtocol(launch)
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void host.quit())
  shell.on('gone', () => {
    if (host.isQuitting()) return
    console.error('The browser that shows the windows has ended.')
    process.exitCode = 1
    void host.quit()
  })
}

const instance = await takeInstance(launch.userDataFolder, { argv: launch.givenArguments, cwd: launch.workingFolder })
if (instance) {
  await run(instance).catch((error) => {
    console.error(error instanceof Error ? error.message : error)
    process.exit(1)
  })
} else {
  console.log(
    'Hesk Editor already runs and was brought forward. For a second one beside it, add -- --user-data-dir=FOLDER.',
  )
  process.exit()
}
