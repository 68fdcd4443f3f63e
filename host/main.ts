import { usesMemoryDevices } from './automation/memoryDevices.ts'
import { audienceOrigin } from './audienceOrigin.ts'
import { collabRelayOrigin } from './collab/relayOrigin.ts'
import { recordMainProcessFailure } from './crashRecords.ts'
import { endProcess } from './endProcess.ts'
import { enterLoadPhase } from './loadPhase.ts'
import { registerProtocol } from './linkRegistration.ts'
import { createChromiumShell } from './shell/chromiumShell.ts'
import { showLastWords } from './shell/lastWords.ts'
import { createTestSecretStore } from './shell/secretStore.ts'
import { takeInstance, type Instance } from './shell/singleInstance.ts'

declare global {
  /** From whoever started the host: until then the pages may be those of an older version. */
  var pagesAreBuilt: Promise<void> | undefined
}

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
    staysOnMachine: launch.isTest,
    extraFlags: [
      ...(launch.isTest ? ['--remote-debugging-port=0', '--allow-loopback-in-peer-connection'] : []),
      ...(usesMemoryDevices(launch) ? ['--use-fake-device-for-media-stream'] : []),
    ],
    ...(launch.isTest && { secrets: createTestSecretStore(process.env.HESK_TEST_KEYRING) }),
    whileStarting: () => (loading = import('./readyPhase.ts')),
  })
  const { startReadyPhase } = await loading!
  await globalThis.pagesAreBuilt
  if (shell.headless && !launch.isTest) console.log('There is no display: Hesk Editor runs hidden. Ctrl+C ends it.')

  const host = await startReadyPhase(shell, launch, endProcess)
  registerProtocol(launch)
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => void host.quit())
  shell.on('gone', () => {
    if (!host.isQuitting()) {
      const problem = new Error('The browser that shows the windows has ended.')
      console.error(problem.message)
      recordMainProcessFailure(launch.userDataFolder, 'uncaught-exception', problem, true)
      process.exitCode = 1
      // Nothing else tells a crash of the browser from somebody who ended it.
      void shell.browserExit.then((exit) => {
        console.error(`The browser ended with ${exit}.`)
        recordMainProcessFailure(launch.userDataFolder, 'uncaught-exception', `The browser ended with ${exit}.`, false)
      })
    }
    // Also while the editor is being closed: its window can't say any more that it has gone.
    void host.quit()
  })
}

async function start(): Promise<void> {
  const own = { argv: launch.givenArguments, cwd: launch.workingFolder }
  const instance = await takeInstance(launch.userDataFolder, own)
  if (instance) return run(instance)
  console.log(
    'Hesk Editor already runs and was brought forward. For a second one beside it, add -- --user-data-dir=FOLDER.',
  )
  endProcess()
}

await start().catch((error) => {
  const reason = error instanceof Error ? error.message : String(error)
  console.error(reason)
  if (!launch.isTest) showLastWords(reason)
  endProcess(1)
})
