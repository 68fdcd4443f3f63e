import { writePageSettings } from '../bridge/pageSettings.ts'
import { registerAssetProtocolHandler } from './assetProtocol.ts'
import { createFileServices } from './fileServices.ts'
import type { Host } from './host.ts'
import { registerAssetHandlers } from './ipc/assetHandlers.ts'
import { registerDiagnostics } from './ipc/diagnosticsHandlers.ts'
import { registerFsHandlers } from './ipc/fsHandlers.ts'
import { registerHostStateHandlers } from './ipc/hostStateHandlers.ts'
import { registerProjectHandlers } from './ipc/projectHandlers.ts'
import { createRouter } from './ipc/router.ts'
import { registerSharedProjectHandlers } from './ipc/sharedProjectHandlers.ts'
import type { Launch } from './launch.ts'
import { registerLooseAssetHandlers } from './looseAssets.ts'
import type { Shell, Win } from './shell/shell.ts'
import { createTeardown, flushEditor } from './shutdown.ts'
import { registerWake } from './wake.ts'
import { registerCollabWindow } from './windows/collabWindow.ts'
import { openMainWindow } from './windows/mainWindow.ts'

/**
 * Every area of the host, each with the one call that registers it, in the order in which they start.
 * They are all there before the first page can ask for anything.
 */
const areas: ((host: Host) => unknown)[] = [
  registerDiagnostics,
  registerHostStateHandlers,
  registerSharedProjectHandlers,
  registerFsHandlers,
  registerLooseAssetHandlers,
  registerAssetProtocolHandler,
  registerProjectHandlers,
  registerAssetHandlers,
  registerCollabWindow,
  registerWake,
]

async function registerAreas(host: Host): Promise<void> {
  for (const register of areas) {
    try {
      await register(host)
    } catch (error) {
      // One broken area must not take the show with it.
      console.error(`[host] ${register.name} failed; the program goes on without it:`, error)
    }
  }
}

export async function startReadyPhase(shell: Shell, launch: Launch, end: () => void): Promise<Host> {
  const router = createRouter()
  const teardown = createTeardown()
  const mainWindowListeners: ((win: Win) => void)[] = []
  let mainWindow: Win | null = null
  let opening: Promise<void> | null = null
  let quitting: Promise<void> | null = null

  const search = writePageSettings({ automation: launch.isTest, outputResolution: launch.outputResolution })
  const pageAddress = (route = '') => `${shell.ownOrigin}/${search}${route && `#${route}`}`

  const finish = async () => {
    await flushEditor(mainWindow)
    await teardown.run()
    await shell.end()
    end()
  }
  const quit = () => (quitting ??= finish())
  const isQuitting = () => quitting !== null

  const open = async () => {
    const win = await openMainWindow({
      shell,
      launch,
      address: pageAddress(),
      isQuitting,
      async beforeClose() {
        await flushEditor(win)
        return true
      },
    })
    mainWindow = win
    win.on('closed', () => {
      mainWindow = null
      // Without the editor nothing could be reached any more, though hidden windows may still live.
      void quit()
    })
    for (const listener of mainWindowListeners) listener(win)
  }

  const host: Host = {
    shell,
    router,
    launch,
    userDataFolder: launch.userDataFolder,
    files: createFileServices(launch.userDataFolder),
    mainWindow: () => mainWindow,
    async revealMainWindow() {
      if (!mainWindow) await (opening ??= open().finally(() => (opening = null)))
      if (!mainWindow || !launch.showsWindows) return
      if ((await mainWindow.state()) === 'minimized') await mainWindow.restore()
      await mainWindow.show({ focus: true })
    },
    onMainWindow: (listener) => void mainWindowListeners.push(listener),
    pageAddress,
    atShutdown: teardown.add,
    isQuitting,
    quit,
  }
  shell.onData((from, data) => void router.receive(from, data))
  await registerAreas(host)
  await (opening ??= open().finally(() => (opening = null)))
  return host
}
