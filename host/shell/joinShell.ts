import { join } from 'node:path'
import { outsidePrefix, ownOrigin, type AddressServer } from './addressServer.ts'
import type { BrowserProcess } from './browserProcess.ts'
import type { ChromiumShell, ChromiumShellOptions } from './chromiumShell.ts'
import { desktopSystem } from './desktopSystem.ts'
import { createDialogs } from './dialogs.ts'
import { readDisplays } from './displays.ts'
import { createEvents } from './events.ts'
import { relayRequests, relaySockets } from './outsideRelay.ts'
import { createPaintRoads } from './paintRoads.ts'
import { createPermit, setFirstPermissions } from './permissions.ts'
import { watchPower } from './powerEvents.ts'
import { loadExtension } from './privateExtension.ts'
import { systemSecrets } from './secretStore.ts'
import type { Sender, Shell, ShellEvents, WindowOptions } from './shell.ts'
import { createShortcuts } from './shortcuts.ts'
import { createSiteData } from './siteData.ts'
import { createWindows } from './windows.ts'
import { watchHangs, watchWindows } from './windowWatch.ts'
import type { X11Desktop } from './x11Desktop.ts'

const gpuLossScript = `
  const canvas = globalThis.heskCanvas = new OffscreenCanvas(1, 1)
  globalThis.heskDrawing = canvas.getContext('webgl')
  canvas.addEventListener('webglcontextlost', (event) => { event.preventDefault(); report() })`

interface Parts {
  options: ChromiumShellOptions
  server: AddressServer
  browser: BrowserProcess
  desktop: X11Desktop | null
  headless: boolean
  extensionFolder: string
  endAll: () => Promise<void>
}

/** Everything around the browser that has just started, as one shell. */
export async function joinShell(parts: Parts): Promise<ChromiumShell> {
  const { options, server, browser, desktop, headless, extensionFolder, endAll } = parts
  const { originFor = () => undefined } = options
  const { cdp } = browser
  server.serve(outsidePrefix, relayRequests(originFor, options.outsideSilenceMs))
  const endSockets = relaySockets(server, originFor)
  const events = createEvents<ShellEvents>()
  let anyPage = (): string | undefined => undefined
  const siteData = createSiteData(cdp, server.cookie, () => anyPage())
  // A network process that ends early takes the cookie with it: no page would find back to the host.
  server.onStranger(() => void siteData.admitLaunch().catch(() => {}))
  let receive: (from: Sender, data: Uint8Array) => void = () => {}
  let ending: Promise<void> | undefined

  await cdp.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true })
  const [extension] = await Promise.all([
    loadExtension(cdp, extensionFolder),
    siteData.admitLaunch(),
    setFirstPermissions(cdp),
  ])
  const onData = (from: Sender, data: Uint8Array) => receive(from, data)
  const paintRoads = createPaintRoads(server, join(options.userDataFolder, 'browser'))
  const chooseFiles: Shell['dialogs']['open'] = (ask) => dialogs.open(ask)
  const windows = createWindows({ cdp, extension, server, desktop, headless, paintRoads, onData, chooseFiles })
  anyPage = () => windows.all()[0]?.parts.session
  await cdp.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] })
  const displays = () => readDisplays(cdp, extension, anyPage())
  watchWindows(extension, windows.all)
  extension.on('system.display.onDisplayChanged', async () => events.emit('displays', await displays()))
  extension.on('gpuLost', () => events.emit('gpuLost'), gpuLossScript)
  const stopWatching = [watchHangs(windows.all, options.pageAnswersWithinMs ?? 5000), watchPower(events, extension)]
  void cdp.ended.then(() => {
    if (!ending) events.emit('gone')
    windows.lose()
  })

  const shortcuts = createShortcuts(desktop)
  const open = (wanted: WindowOptions) => windows.open(wanted)
  const dialogs = createDialogs({ open, displays }, headless)
  const shell: ChromiumShell = {
    ownOrigin,
    headless,
    hasSharedSurfaces: false,
    browserPid: browser.pid,
    browserExit: browser.exit,
    port: server.port,
    open,
    windows: windows.all,
    onData: (listener) => void (receive = listener),
    displays,
    dialogs,
    shortcuts,
    secrets: options.secrets ?? systemSecrets,
    system: desktopSystem,
    cookies: siteData.cookies,
    clearOwnStorage: siteData.clearOwnStorage,
    permit: createPermit(cdp),
    serve: (prefix, handler) => server.serve(prefix, handler),
    on(event, listener) {
      const off = events.on(event, listener)
      // Launches that came before anybody listened are waiting there.
      if (event === 'secondLaunch')
        options.instance?.onLaunch((launch) => !events.emit('secondLaunch', launch).includes(false))
      return off
    },
    control: (method, values) => cdp.send(method, values, anyPage()),
    end() {
      for (const stop of stopWatching.splice(0)) stop()
      endSockets()
      return (ending ??= endAll().finally(windows.end))
    },
  }
  return shell
}
