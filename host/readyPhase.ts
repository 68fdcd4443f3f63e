import { writePageSettings } from '../bridge/pageSettings.ts'
import { registerAssetProtocolHandler } from './assetProtocol.ts'
import { registerArrivals } from './arrivals.ts'
import { registerCollabRelay } from './collab/registerCollabRelay.ts'
import { registerAutomation } from './automation/registerAutomation.ts'
import { createFileServices } from './fileServices.ts'
import type { Host } from './host.ts'
import { registerAIHandlers } from './ipc/aiHandlers.ts'
import { registerAppHandlers } from './ipc/appHandlers.ts'
import { registerArchiveHandlers } from './ipc/archiveHandlers.ts'
import { registerAssetHandlers } from './ipc/assetHandlers.ts'
import { registerBrandExtractionHandlers } from './ipc/brandExtractionHandlers.ts'
import { registerCalendarHandlers } from './ipc/calendarHandlers.ts'
import { registerDiagnostics } from './ipc/diagnosticsHandlers.ts'
import { registerDownloadHandlers } from './ipc/downloadHandlers.ts'
import { registerFontHandlers } from './ipc/fontHandlers.ts'
import { registerFsHandlers } from './ipc/fsHandlers.ts'
import { registerHostStateHandlers } from './ipc/hostStateHandlers.ts'
import { registerImageHandlers } from './ipc/imageHandlers.ts'
import { registerMediaHandlers } from './ipc/mediaHandlers.ts'
import { registerOauthHandlers } from './ipc/oauthHandlers.ts'
import { registerPermissionHandlers } from './ipc/permissionHandlers.ts'
import { registerPrintHandlers } from './ipc/printHandlers.ts'
import { registerProjectHandlers } from './ipc/projectHandlers.ts'
import { registerProPresenterHandlers } from './ipc/proPresenterHandlers.ts'
import { registerRecordingHandlers } from './ipc/recordingHandlers.ts'
import { createRouter } from './ipc/router.ts'
import { registerSharedProjectHandlers } from './ipc/sharedProjectHandlers.ts'
import type { Launch } from './launch.ts'
import { registerLooseAssetHandlers } from './looseAssets.ts'
import { registerMenuState } from './menuState.ts'
import { pause } from './pause.ts'
import type { Shell } from './shell/shell.ts'
import { createTeardown, finishWrites, flushEditor, shellEndsWithinMs } from './shutdown.ts'
import { registerLiveInputHandlers } from './liveInputs/liveInputHandlers.ts'
import { registerCrowdGameIpc } from './crowdGame/crowdGameWindow.ts'
import { registerGuestHubHandlers } from './orvane/guestHubHandlers.ts'
import { registerOutputs } from './orvane/outputs.ts'
import { registerRenderApi } from './renderApi/registerRenderApi.ts'
import { registerSpelling } from './spelling.ts'
import { initAutoUpdater } from './updater.ts'
import { registerWake } from './wake.ts'
import { registerCollabWindow } from './windows/collabWindow.ts'
import { createEditorWindow } from './windows/editorWindow.ts'
import { registerControlApi } from './controlApi/registerControlApi.ts'
import { registerModuleHost } from './moduleHost/registerModuleHost.ts'

/**
 * Every area of the host, each with the one call that registers it, in the order in which they start.
 * They are all there before the first page can ask for anything.
 */
const areas: ((host: Host) => unknown)[] = [
  registerDiagnostics,
  registerArrivals,
  registerAppHandlers,
  registerHostStateHandlers,
  registerMenuState,
  registerSharedProjectHandlers,
  registerFsHandlers,
  registerLooseAssetHandlers,
  registerAssetProtocolHandler,
  registerProjectHandlers,
  registerAssetHandlers,
  registerArchiveHandlers,
  registerOauthHandlers,
  registerDownloadHandlers,
  registerBrandExtractionHandlers,
  registerRecordingHandlers,
  registerPermissionHandlers,
  registerFontHandlers,
  registerCalendarHandlers,
  registerPrintHandlers,
  registerSpelling,
  registerProPresenterHandlers,
  registerImageHandlers,
  registerMediaHandlers,
  registerAIHandlers,
  registerCollabRelay,
  registerCollabWindow,
  registerOutputs,
  registerGuestHubHandlers,
  registerCrowdGameIpc,
  registerLiveInputHandlers,
  registerRenderApi,
  registerControlApi,
  registerModuleHost,
  registerAutomation,
  initAutoUpdater,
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
  let areAreasReady = false
  let quitInProgress: Promise<void> | null = null

  const { isTest: automation, outputResolution } = launch
  const search = writePageSettings({ automation, outputResolution, isSecondEditor: false, startedAt: Date.now() })
  const pageAddress = (route = '') => `${shell.ownOrigin}/${search}${route && `#${route}`}`
  const finish = async () => {
    try {
      await flushEditor(editor.current())
      await teardown.run()
      await finishWrites()
      await Promise.race([shell.end(), pause(shellEndsWithinMs)])
    } catch (error) {
      console.error('[quit] The program could not end in order:', error)
    } finally {
      end()
    }
  }
  const quit = () => (quitInProgress ??= finish())
  const isQuitting = (): boolean => quitInProgress !== null || editor.isGoing()
  const editor = createEditorWindow({ shell, launch, address: pageAddress(), isQuitting, quit })

  const host: Host = {
    shell,
    router,
    launch,
    userDataFolder: launch.userDataFolder,
    files: createFileServices(launch.userDataFolder, shell.secrets),
    mainWindow: editor.current,
    async revealMainWindow() {
      // The first window is still to come by itself.
      if (!areAreasReady || isQuitting()) return
      if (!editor.current()) await editor.open()
      await editor.bringForward()
    },
    reloadMainWindow: () => editor.reload(),
    warnBeforeClosing: editor.warnBeforeClosing,
    onMainWindow: editor.onOpen,
    pageAddress,
    atShutdown: teardown.add,
    isQuitting,
    async leave() {
      const win = editor.current()
      if (win && !(await win.close())) return false
      void quit()
      return true
    },
    quit,
  }
  shell.onData((from, data) => void router.receive(from, data))
  // The keyring answers while the window opens, whose page asks for the sign-ins first.
  void host.files.secrets.unlocked()
  await registerAreas(host)
  areAreasReady = true
  await editor.open()
  return host
}
