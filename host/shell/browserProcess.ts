import { spawn, type ChildProcess } from 'node:child_process'
import { existsSync, readdirSync } from 'node:fs'
import { mkdir, readFile, readlink, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as wait } from 'node:timers/promises'
import { writeFileWhole } from '../files/moveAndCopy.ts'
import { connectCdpPipe, type CdpPipe } from './cdpPipe.ts'

export interface BrowserOptions {
  browserPath: string
  profileFolder: string
  headless: boolean
  /** Screens of a headless browser, as its `--screen-info` flag wants them. */
  screens?: string
  /** The port behind the address of the own pages. */
  port: number
  extensionId: string
  extraFlags?: string[]
  staysOnMachine?: boolean
}
export interface BrowserProcess {
  cdp: CdpPipe
  pid: number
  /** The signal or code with which it ended. */
  exit: Promise<string>
  end(): Promise<void>
}

const fixedFlags = [
  '--remote-debugging-pipe',
  '--no-startup-window',
  '--enable-unsafe-extension-debugging',
  // Without it a strip about leaving full screen lies over every output.
  '--kiosk',
  '--disable-popup-blocking',
  // Without these two, a second loss of the graphics process leaves every canvas dead.
  '--disable-gpu-process-crash-limit',
  '--disable-domain-blocking-for-3d-apis',
  '--disable-renderer-backgrounding',
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--autoplay-policy=no-user-gesture-required',
  // Without it a warning bar covers the top of every window.
  '--test-type',
  // Bubbles of the browser that would lie over a slide: translate this page, restore the last one.
  '--disable-features=Translate',
  '--hide-crash-restore-bubble',
  '--noerrdialogs',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-sync',
  '--disable-component-update',
  '--disable-background-networking',
  '--password-store=basic',
  '--class=hesk-editor',
  // Sockets and messages to the console note where they come from: without it each reads the whole program again.
  '--js-flags=--no-enable-lazy-source-positions',
]

const onlyLoopback = ', MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.*, EXCLUDE [::1]'

/** The browser refuses the system's own software driver, and without WebGL no effect or moving background is drawn. */
const softwareWebGl = [
  '--ignore-gpu-blocklist',
  '--disable-gpu-rasterization',
  '--disable-accelerated-2d-canvas',
  // That driver would draw the whole window for each second of a clock; the browser's own way only what changed.
  '--disable-gpu-compositing',
]

/** Only then: the drivers of real cards are refused for good reasons. */
function lacksGraphicsDevice(): boolean {
  if (process.platform !== 'linux' || existsSync('/dev/nvidiactl')) return false
  return !existsSync('/dev/dri') || !readdirSync('/dev/dri').some((name) => name.startsWith('renderD'))
}

function flagsFor(options: BrowserOptions): string[] {
  const flags = [
    ...fixedFlags,
    `--user-data-dir=${options.profileFolder}`,
    `--host-resolver-rules=MAP hesk.localhost 127.0.0.1:${options.port}${options.staysOnMachine ? onlyLoopback : ''}`,
    `--allowlisted-extension-id=${options.extensionId}`,
  ]
  if (options.headless) {
    flags.push('--headless', `--screen-info=${options.screens ?? '{0,0 1920x1080}'}`)
    flags.push('--use-angle=swiftshader', '--enable-unsafe-swiftshader')
    // Letters and boxes drawn by a pretended graphics card take longer and need 130 MB more.
    flags.push('--disable-gpu-rasterization')
  } else if (process.platform === 'linux' && process.env.DISPLAY) flags.push('--ozone-platform=x11')
  if (!options.headless && lacksGraphicsDevice()) flags.push(...softwareWebGl)
  if (process.getuid?.() === 0) flags.push('--no-sandbox')
  return [...flags, ...(options.extraFlags ?? [])]
}

const isAlive = (pid: number) => {
  try {
    process.kill(pid, 0)
    return true
  } catch {
    return false
  }
}

/** After a host was killed, its browser lives on for a moment and would swallow the new start. */
async function freeProfile(profileFolder: string): Promise<void> {
  if (process.platform === 'win32') return
  const lock = await readlink(join(profileFolder, 'SingletonLock')).catch(() => '')
  const pid = Number(lock.split('-').at(-1))
  const isOldBrowser = async () => {
    if (!pid || !isAlive(pid)) return false
    if (process.platform !== 'linux') return true
    return (await readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => '')).includes(profileFolder)
  }
  for (let tries = 0; tries < 60 && (await isOldBrowser()); tries++) await wait(50)
  if (await isOldBrowser()) process.kill(pid, 'SIGKILL')
  for (const name of ['SingletonLock', 'SingletonSocket', 'SingletonCookie'])
    await rm(join(profileFolder, name), { force: true })
}

interface Preferences {
  partition?: { per_host_zoom_levels?: unknown }
  [name: string]: unknown
}

/**
 * Bubbles of the browser that offer to keep a password or an address would lie over the editor, and no flag stops them.
 * No key undoes a page zoom here, and the browser would bring back the one of an earlier start.
 */
async function writePreferences(profileFolder: string): Promise<void> {
  const path = join(profileFolder, 'Default', 'Preferences')
  const text = await readFile(path, 'utf8').catch(() => '{}')
  try {
    const stored = JSON.parse(text) as Preferences
    delete stored.partition?.per_host_zoom_levels
    const autofill = { ...(stored.autofill as object), profile_enabled: false, credit_card_enabled: false }
    await mkdir(dirname(path), { recursive: true })
    const content = JSON.stringify({ ...stored, credentials_enable_service: false, autofill })
    if (content !== text) await writeFileWhole(path, Buffer.from(content))
  } catch {
    // The browser replaces a damaged file.
  }
}

const exitOf = (child: ChildProcess) =>
  new Promise<void>((resolve) => {
    if (child.exitCode !== null || child.signalCode !== null) resolve()
    else child.once('exit', () => resolve())
  })

export async function startBrowser(options: BrowserOptions): Promise<BrowserProcess> {
  await mkdir(options.profileFolder, { recursive: true })
  await freeProfile(options.profileFolder)
  await writePreferences(options.profileFolder)
  const child = spawn(options.browserPath, flagsFor(options), {
    // Ctrl+C in a terminal reaches the whole group: the browser would be gone before the editor has saved.
    detached: process.platform !== 'win32',
    stdio: ['ignore', 'ignore', process.env.HESK_BROWSER_LOG ? 'inherit' : 'ignore', 'pipe', 'pipe'],
  })
  await new Promise<void>((resolve, reject) => {
    child.once('spawn', resolve)
    child.once('error', (error) =>
      reject(new Error(`The browser ${options.browserPath} can't start: ${error.message}`)),
    )
  })
  const exit = new Promise<string>((resolve) => {
    child.once('exit', (code, signal) => resolve(signal ?? `code ${code}`))
  })
  const cdp = connectCdpPipe(child.stdio[3] as Writable, child.stdio[4] as Readable)
  return {
    cdp,
    pid: child.pid!,
    exit,
    async end() {
      void cdp.send('Browser.close').catch(() => {})
      const stubborn = setTimeout(() => child.kill('SIGKILL'), 3000)
      await exitOf(child)
      clearTimeout(stubborn)
    },
  }
}
