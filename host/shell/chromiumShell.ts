import { join } from 'node:path'
import { findChromium } from '../../scripts/findPrograms.mjs'
import { ownOrigin, startAddressServer, type AddressServer } from './addressServer.ts'
import { startBrowser, type BrowserProcess } from './browserProcess.ts'
import { desktopSystem } from './desktopSystem.ts'
import { createDialogs } from './dialogs.ts'
import { readDisplays } from './displays.ts'
import { createEvents } from './events.ts'
import { relayRequests, relaySockets, type OriginFor } from './outsideRelay.ts'
import { servePageFiles } from './pageFiles.ts'
import { createPermit, setFirstPermissions } from './permissions.ts'
import { watchPower } from './powerEvents.ts'
import { extensionId, loadExtension, writeExtension } from './privateExtension.ts'
import { createSecretStore } from './secretStore.ts'
import type { AddressHandler, Sender, Shell, ShellEvents, WindowOptions } from './shell.ts'
import { createShortcuts } from './shortcuts.ts'
import type { Instance } from './singleInstance.ts'
import { createSiteData } from './siteData.ts'
import { createWindows } from './windows.ts'
import { watchHangs, watchWindows } from './windowWatch.ts'
import { connectX11, type X11Desktop } from './x11Desktop.ts'

export interface ChromiumShellOptions {
  userDataFolder: string
  /** The folder of the built pages, or what answers for them. */
  pages: string | AddressHandler
  /** From `takeInstance`: brings the `secondLaunch` events, and is released at the end. */
  instance?: Instance
  /** Chosen by itself when left out: without a display there are no windows to see. */
  headless?: boolean
  /** Screens of a headless run: `{0,0 1920x1080 label=Desk}{1920,0 1280x720 label=Hall}`. */
  screens?: string
  browserPath?: string
  extraFlags?: string[]
  originFor?: OriginFor
  /** A page that is silent for longer counts as hung. */
  pageAnswersWithinMs?: number
}
export interface ChromiumShell extends Shell {
  readonly browserPid: number
  /** Where `ownOrigin` really answers on this machine. */
  readonly port: number
  /** Speaks to the browser itself, for what only tests need, such as another screen. */
  control(method: string, values?: Record<string, unknown>): Promise<unknown>
}

async function findDesktop(headless: boolean | undefined): Promise<{ headless: boolean; desktop: X11Desktop | null }> {
  if (headless) return { headless, desktop: null }
  const desktop = process.platform === 'linux' && process.env.DISPLAY ? await connectX11() : null
  const hasDisplay = process.platform !== 'linux' || desktop !== null || Boolean(process.env.WAYLAND_DISPLAY)
  return { headless: headless ?? !hasDisplay, desktop }
}

const gpuLossScript = `
  const canvas = globalThis.heskCanvas = new OffscreenCanvas(1, 1)
  globalThis.heskDrawing = canvas.getContext('webgl')
  canvas.addEventListener('webglcontextlost', (event) => { event.preventDefault(); report() })`

export async function createChromiumShell(options: ChromiumShellOptions): Promise<ChromiumShell> {
  const { userDataFolder, pages, originFor = () => undefined } = options
  const browserPath = options.browserPath ?? findChromium()
  if (!browserPath) throw new Error('No browser was found. Install Chromium, Chrome or Edge.')
  const [{ headless, desktop }, server, extensionFolder] = await Promise.all([
    findDesktop(options.headless),
    startAddressServer(typeof pages === 'string' ? servePageFiles(pages) : pages),
    writeExtension(join(userDataFolder, 'browser-extension')),
  ])
  server.serve('/@outside/', relayRequests(originFor))
  const endSockets = relaySockets(server, originFor)
  const profileFolder = join(userDataFolder, 'browser')
  const browser = await startBrowser({
    ...options,
    browserPath,
    headless,
    extensionId,
    port: server.port,
    profileFolder,
  })
  const endAll = async () => {
    endSockets()
    desktop?.end()
    await Promise.all([browser.end(), server.end(), options.instance?.release()])
  }
  try {
    return await joinParts({ options, server, browser, desktop, headless, extensionFolder, endAll })
  } catch (error) {
    await endAll()
    throw error
  }
}

interface Parts {
  options: ChromiumShellOptions
  server: AddressServer
  browser: BrowserProcess
  desktop: X11Desktop | null
  headless: boolean
  extensionFolder: string
  endAll: () => Promise<void>
}

async function joinParts({ options, server, browser, desktop, headless, extensionFolder, endAll }: Parts) {
  const { cdp } = browser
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
  const windows = createWindows({ cdp, extension, server, desktop, headless, onData })
  anyPage = () => windows.all()[0]?.parts.session
  await cdp.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] })
  const displays = () => readDisplays(cdp, extension, anyPage())
  watchWindows(extension, windows.all)
  extension.on('system.display.onDisplayChanged', async () => events.emit('displays', await displays()))
  extension.on('gpuLost', () => events.emit('gpuLost'), gpuLossScript)
  const stopWatching = [watchHangs(windows.all, options.pageAnswersWithinMs ?? 5000), watchPower(events, extension)]
  void cdp.ended.then(() => {
    if (!ending) events.emit('gone')
  })

  const shortcuts = createShortcuts(desktop)
  const open = (wanted: WindowOptions) => windows.open(wanted)
  const shell: ChromiumShell = {
    ownOrigin,
    headless,
    browserPid: browser.pid,
    port: server.port,
    open,
    windows: windows.all,
    onData: (listener) => void (receive = listener),
    displays,
    dialogs: createDialogs({ open, displays }, headless),
    shortcuts,
    secrets: createSecretStore(),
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
      return (ending ??= endAll().finally(windows.end))
    },
  }
  return shell
}
