import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { findChromium } from '../../scripts/findPrograms.mjs'
import { startAddressServer } from './addressServer.ts'
import { startBrowser } from './browserProcess.ts'
import { fillDiskReserve, openDiskReserve } from './diskReserve.ts'
import type { OriginFor } from './outsideRelay.ts'
import { servePageFiles } from './pageFiles.ts'
import { extensionId, writeExtension } from './privateExtension.ts'
import type { AddressHandler, Shell } from './shell.ts'
import type { Instance } from './singleInstance.ts'
import type { X11Desktop } from './x11Desktop.ts'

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
  outsideSilenceMs?: number
  /** The browser finds no address beyond this machine. */
  staysOnMachine?: boolean
  originFor?: OriginFor
  /** In place of the system's keyring. */
  secrets?: Shell['secrets']
  /** A page that is silent for longer counts as hung. */
  pageAnswersWithinMs?: number
  /** Called while the browser starts, which leaves the host idle for a while. */
  whileStarting?: () => void
}
export interface ChromiumShell extends Shell {
  readonly browserPid: number
  /** The signal or code with which the browser ended. */
  readonly browserExit: Promise<string>
  /** Where `ownOrigin` really answers on this machine. */
  readonly port: number
  /** Speaks to the browser itself, for what only tests need, such as another screen. */
  control(method: string, values?: Record<string, unknown>): Promise<unknown>
}

const reserveAfterMs = 60_000

const opensWithinMs = 30_000
async function failForWantOfRoom(): Promise<never> {
  await wait(opensWithinMs, null, { ref: false })
  throw new Error('The disk is full, and Hesk Editor can’t open its window. Free some space and start it again.')
}

async function findDesktop(headless: boolean | undefined): Promise<{ headless: boolean; desktop: X11Desktop | null }> {
  if (headless) return { headless, desktop: null }
  const desktop =
    process.platform === 'linux' && process.env.DISPLAY ? await (await import('./x11Desktop.ts')).connectX11() : null
  const hasDisplay = process.platform !== 'linux' || desktop !== null || Boolean(process.env.WAYLAND_DISPLAY)
  return { headless: headless ?? !hasDisplay, desktop }
}

export async function createChromiumShell(options: ChromiumShellOptions): Promise<ChromiumShell> {
  const { userDataFolder, pages } = options
  const browserPath = options.browserPath ?? findChromium()
  if (!browserPath) throw new Error('No browser was found. Install Chromium, Chrome or Edge.')
  const hasRoom = await openDiskReserve(userDataFolder)
  const [{ headless, desktop }, server, extensionFolder] = await Promise.all([
    findDesktop(options.headless),
    startAddressServer(typeof pages === 'string' ? servePageFiles(pages) : pages),
    writeExtension(join(userDataFolder, 'browser-extension')),
  ])
  const profileFolder = join(userDataFolder, 'browser')
  const browser = await startBrowser({
    ...options,
    browserPath,
    headless,
    extensionId,
    port: server.port,
    profileFolder,
  })
  // Later: nothing may compete with the start.
  const reserving = setTimeout(() => void fillDiskReserve(userDataFolder), reserveAfterMs).unref()
  const endAll = async () => {
    clearTimeout(reserving)
    desktop?.end()
    await Promise.all([browser.end(), server.end(), options.instance?.release()])
  }
  try {
    // Loaded only now: the browser would have had to wait for all of it, and takes longer to start.
    const { joinShell } = await import('./joinShell.ts')
    options.whileStarting?.()
    const joined = joinShell({ options, server, browser, desktop, headless, extensionFolder, endAll })
    // A program that runs without a window would also stop every later start.
    return await (hasRoom ? joined : Promise.race([joined, failForWantOfRoom()]))
  } catch (error) {
    await endAll()
    throw error
  }
}
