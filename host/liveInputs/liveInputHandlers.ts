import { desktopApi, internalApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import { createSystemPermissions } from '../ipc/permissionHandlers.ts'
import { sendIfAlive } from '../ipc/router.ts'
import { ffmpegProgram } from '../media/programs.ts'
import { loadNdi } from '../ndi/ndiBindings.ts'
import type { Win } from '../shell/shell.ts'
import { createFrameRelay } from './frameRelay.ts'
import { createNdiFinderService } from './ndiFinder.ts'
import { createNdiReceiveService } from './ndiReceiver.ts'
import { createScreenCapture } from './screenCapture.ts'

/** Screens, windows and NDI sources, which end in the host and go to the pages frame by frame. */
export function registerLiveInputHandlers(host: Host): void {
  const { router, shell, launch } = host
  const { listSources, ndi, display } = desktopApi.liveInputs
  const load = () => loadNdi(launch)
  const finder = createNdiFinderService(load)
  const screens = createScreenCapture(shell)
  const relays = [
    { channels: ndi, relay: createFrameRelay('ndi', ndi, createNdiReceiveService(load, finder)) },
    { channels: display, relay: createFrameRelay('display', display, screens.start) },
  ]
  const followed = new WeakSet<Win>()
  function targetFor(win: Win): Win {
    if (followed.has(win)) return win
    followed.add(win)
    for (const event of ['closed', 'newPage'] as const)
      win.on(event, () => {
        finder.stopBrowse(win)
        for (const { relay } of relays) relay.unsubscribeAll(win)
      })
    return win
  }

  router.handle(listSources, (_from, asked) =>
    screens
      .listSources(Math.min(1920, Math.round(Number(asked?.thumbnailWidth) || 0)))
      .catch(async (error: unknown) => {
        // No permission brings back a program that is missing.
        throw ffmpegProgram() ? await createSystemPermissions(host).screenPermissionError(error) : error
      }),
  )
  router.handle(ndi.browseStart, ({ win }) =>
    finder.startBrowse(targetFor(win), (sources) => sendIfAlive(win, internalApi.ndiSources, { sources })),
  )
  router.handle(ndi.browseStop, ({ win }) => finder.stopBrowse(win))
  for (const { channels, relay } of relays) {
    router.handle(channels.subscribe, ({ win }, source) => {
      if (source) relay.subscribe(targetFor(win), source)
    })
    router.handle(channels.unsubscribe, ({ win }, source) => relay.unsubscribe(win, source))
    router.listen(channels.ack, ({ win }, inputKey, seq) => relay.ack(win, inputKey, seq))
    host.atShutdown('window', relay.close)
  }
  host.atShutdown('window', finder.close)
}
