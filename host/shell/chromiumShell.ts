import { join } from 'node:path'
import { findChromium } from '../../scripts/findPrograms.mjs'
import { ownOrigin, startAddressServer } from './addressServer.ts'
import { startBrowser } from './browserProcess.ts'
import { readDisplays } from './displays.ts'
import { createEvents } from './events.ts'
import { servePageFiles } from './pageFiles.ts'
import { extensionId, loadExtension, writeExtension } from './privateExtension.ts'
import type { AddressHandler, Sender, Shell, ShellEvents } from './shell.ts'
import { createWindows } from './windowTargets.ts'

export interface ChromiumShellOptions {
  userDataFolder: string
  /** The folder of the built pages, or what answers for them. */
  pages: string | AddressHandler
  /** Chosen by itself when left out: without a display there are no windows to see. */
  headless?: boolean
  /** Screens of a headless run: `{0,0 1920x1080 label=Desk}{1920,0 1280x720 label=Hall}`. */
  screens?: string
  browserPath?: string
  extraFlags?: string[]
}

const hasDisplay = () => process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

export async function createChromiumShell(options: ChromiumShellOptions): Promise<Shell> {
  const browserPath = options.browserPath ?? findChromium()
  if (!browserPath) throw new Error('No browser was found. Install Chromium, Chrome or Edge.')
  const headless = options.headless ?? !hasDisplay()
  const events = createEvents<ShellEvents>()
  let receive: (from: Sender, data: Uint8Array) => void = () => {}

  const pages = typeof options.pages === 'string' ? servePageFiles(options.pages) : options.pages
  const [server, extensionFolder] = await Promise.all([
    startAddressServer(pages),
    writeExtension(join(options.userDataFolder, 'browser-extension')),
  ])
  const browser = await startBrowser({
    ...options,
    browserPath,
    headless,
    extensionId,
    port: server.port,
    profileFolder: join(options.userDataFolder, 'browser'),
  })
  const { cdp } = browser
  let ending = false
  void cdp.ended.then(() => ending || events.emit('gone'))
  const windows = createWindows(cdp, server, (from, data) => receive(from, data))
  await Promise.all([
    cdp.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
    cdp.send('Storage.setCookies', { cookies: [server.cookie] }),
  ])
  const extension = await loadExtension(cdp, extensionFolder)
  const displays = () => readDisplays(cdp, extension, windows.all()[0]?.target.session)
  extension.on('system.display.onDisplayChanged', async () => events.emit('displays', await displays()))

  const later = () => Promise.reject(new Error('This is not available yet.'))
  return {
    ownOrigin,
    headless,
    open: (window) => windows.open(extension, window),
    windows: () => windows.all(),
    onData: (listener) => void (receive = listener),
    displays,
    dialogs: { open: later, save: later, ask: later },
    shortcuts: { add: async () => false, remove: () => {} },
    secrets: { available: () => false, get: () => null, set: () => {}, remove: () => {} },
    system: { openAddress: later, openFile: later, showInFolder: later },
    cookies: { list: later, clear: later },
    clearOwnStorage: later,
    permit: later,
    serve: (prefix, handler) => server.serve(prefix, handler),
    on: (event, listener) => events.on(event, listener),
    async end() {
      ending = true
      await browser.end()
      windows.end()
      await server.end()
    },
  }
}
