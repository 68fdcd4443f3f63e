import { spawn, type ChildProcess } from 'node:child_process'
import { mkdirSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { root } from '../../../scripts/prepare.mjs'
import { BrowserLink } from './browserLink.ts'
import { areaOf, coversArea, pictureOf, placeDisplays, screenInfo, type Area } from './displays.ts'
import { readJson } from './files.ts'
import { evaluate, Page } from './page.ts'
import type { Picture } from './picture.ts'
import { endHome, familyOf, killAll, remember, stillRunning, type Family } from './processes.ts'
import { sleep, within } from './within.ts'

export interface StartOptions {
  /** The person's home folder: everything that the program keeps lies in it. */
  home: string
  displays?: string[]
  /** Drawing is in software here: outputs at a third of their size keep their pace. */
  outputResolution?: number
  /** Files or addresses to open, as on a command line. */
  open?: string[]
  env?: Record<string, string>
}
interface TargetInfo {
  targetId: string
  type: string
  title: string
  url: string
}

const ownAddress = 'http://hesk.localhost/'
/** Windows on their way, and the questions that the host asks in windows of its own. */
const blank = 'about:blank#'

/** Starts `npm start` as a person would, but with a home and displays of its own. */
function launch({ home, displays = ['1920x1080'], outputResolution = 1, open = [], env = {} }: StartOptions) {
  const child = spawn('npm', ['start', '--', ...open], {
    cwd: root,
    detached: true,
    stdio: ['ignore', 'pipe', 'pipe'],
    env: {
      ...process.env,
      HOME: home,
      XDG_CONFIG_HOME: undefined,
      DISPLAY: undefined,
      WAYLAND_DISPLAY: undefined,
      HESK_RUN_MODE: 'test',
      HESK_E2E_SHOW: '1',
      HESK_SCREENS: screenInfo(placeDisplays(displays)),
      HESK_OUTPUT_RESOLUTION: String(outputResolution),
      // npm keeps its own notes out of this home.
      npm_config_logs_max: '0',
      npm_config_update_notifier: 'false',
      ...env,
      NODE_OPTIONS: `--require "${join(root, 'tests/loopbackOnly.cjs')}" ${env.NODE_OPTIONS ?? ''}`,
    },
  })
  const log = { text: '' }
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (data) => (log.text += data))
  return { child, log }
}
const hasEnded = (child: ChildProcess) => child.exitCode !== null || child.signalCode !== null
const exitOf = (child: ChildProcess) =>
  new Promise<number | null>((resolve) => {
    if (hasEnded(child)) resolve(child.exitCode)
    else child.once('exit', (code) => resolve(code))
  })
/** Far beyond what saving and the end of every recording take. */
const endsWithin = 100

/** The running program. What it takes over from `Page` acts on the editor's window. */
export class Program extends Page {
  private readonly pages = new Map<string, Page>()
  private readonly family: Family = new Map()
  readonly home: string
  private readonly areas: Area[]

  private constructor(
    link: BrowserLink,
    page: Page,
    session: string,
    private readonly options: StartOptions,
    private readonly child: ChildProcess,
    private readonly output: { text: string },
  ) {
    super(link, page.targetId, session)
    this.pages.set(page.targetId, this)
    this.home = options.home
    this.areas = placeDisplays(options.displays ?? ['1920x1080'])
  }

  static async start(options: StartOptions): Promise<Program> {
    const { child, log } = launch(options)
    const profile = join(options.home, '.config/hesk-editor/browser')
    try {
      const link = await BrowserLink.open(profile, () => child.exitCode === null)
      let page: Page | null = null
      // The browser comes first: the program still looks whether its pages are current.
      await within(60, async () => {
        const target = (await Program.targets(link)).find(({ url }) => url.startsWith(ownAddress))
        if (target) page ??= await Page.attach(link, target.targetId)
        return page?.run<boolean>('document.readyState === "complete" && globalThis.desktopAPI !== undefined')
      })
      const program = new Program(link, page!, page!['session'], options, child, log)
      await program.answerFirstQuestion()
      return program
    } catch (error) {
      if (child.exitCode === null) killAll(familyOf(child.pid!))
      throw new Error(`${error instanceof Error ? error.message : String(error)}\n${log.text}`, { cause: error })
    }
  }

  /** The very first start asks for usage data, above everything else. */
  private async answerFirstQuestion(): Promise<void> {
    if (await this.run('localStorage.getItem("hesk-editor-usage-consent")')) return
    await within(40, () => this.has('No, thanks'))
    await this.press('No, thanks')
    // Nobody can read it any more while it fades, but it still has the focus, and with that the keys.
    await within(40, () => this.run<boolean>(`!document.body.textContent.includes('No, thanks')`))
  }

  private static async allTargets(link: BrowserLink): Promise<TargetInfo[]> {
    const { targetInfos } = await link.send<{ targetInfos: TargetInfo[] }>('Target.getTargets')
    return targetInfos.filter(({ type }) => type === 'page')
  }
  private static async targets(link: BrowserLink): Promise<TargetInfo[]> {
    return (await Program.allTargets(link)).filter(({ url }) => !url.startsWith(blank))
  }

  /** What the program and its pages wrote to the terminal. */
  get log(): string {
    return this.output.text
  }
  json<Content>(glob: string): Content {
    return readJson<Content>(this.home, glob)
  }

  // windows and displays

  async windows(): Promise<{ title: string; url: string }[]> {
    return (await Program.targets(this.link)).map(({ title, url }) => ({ title, url }))
  }
  /** Another window, by its title. */
  async page(title: string): Promise<Page> {
    let found: TargetInfo | undefined
    await within(40, async () => (found = (await Program.targets(this.link)).find((target) => target.title === title)))
    return this.pageOf(found!.targetId)
  }
  /** The question that the program asks in a small window of its own. */
  async question(): Promise<Page> {
    let found: TargetInfo | undefined
    const isAsked = ({ url, title }: TargetInfo) =>
      url.startsWith(blank) && Boolean(title) && !title.startsWith('about:')
    await within(40, async () => (found = (await Program.allTargets(this.link)).find(isAsked)))
    return this.pageOf(found!.targetId)
  }
  private async pageOf(targetId: string): Promise<Page> {
    const page = this.pages.get(targetId) ?? (await Page.attach(this.link, targetId))
    this.pages.set(targetId, page)
    return page
  }
  window = async (title: string): Promise<Picture> => (await this.page(title)).picture()

  private async placedPages(): Promise<{ page: Page; area: Area }[]> {
    const targets = await Program.targets(this.link)
    return Promise.all(
      targets.toReversed().map(async ({ targetId }) => {
        const page = await this.pageOf(targetId)
        return { page, area: await areaOf(this.link, page) }
      }),
    )
  }
  /** Displays count from 1. */
  async display(number: number): Promise<Picture> {
    const display = this.areas[number - 1]!
    const there = (await this.placedPages()).filter(
      ({ area }) => area.x < display.x + display.width && area.x + area.width > display.x,
    )
    const windows = await Promise.all(there.map(async ({ page, area }) => ({ area, picture: await page.picture() })))
    return pictureOf(display, windows)
  }
  async pageCovering(number: number): Promise<Page | null> {
    const covering = (await this.placedPages()).filter(({ area }) => coversArea(area, this.areas[number - 1]!))
    return covering.at(-1)?.page ?? null
  }
  covers = async (number: number): Promise<boolean> => (await this.pageCovering(number)) !== null

  /** Films the window that covers a display. */
  async record(number: number, forMs: number, meanwhile?: () => unknown): Promise<Picture[]> {
    const page = await this.pageCovering(number)
    if (!page) throw new Error(`No window covers display ${number}`)
    return page.film(forMs, meanwhile)
  }

  private async windowId(targetId: string): Promise<number> {
    return (await this.link.send<{ windowId: number }>('Browser.getWindowForTarget', { targetId })).windowId
  }
  private async place(page: Page, bounds: Record<string, unknown>): Promise<void> {
    await this.link.send('Browser.setWindowBounds', { windowId: await this.windowId(page.targetId), bounds })
  }
  /** As by its corner. */
  async resize(width: number, height: number, title?: string): Promise<void> {
    await this.place(title ? await this.page(title) : this, { width, height })
  }
  /** As by the window manager's own keys. */
  async fullScreenByHand(title: string, number: number): Promise<void> {
    const { x, y, width, height } = this.areas[number - 1]!
    const page = await this.page(title)
    await this.place(page, { left: x, top: y, width, height })
    await this.place(page, { windowState: 'fullscreen' })
  }
  /** As by the button in its frame. */
  async closeByHand(title: string): Promise<void> {
    const page = await this.page(title)
    // The page ends with its answer still on the way.
    await page.send('Page.close').catch(() => {})
  }
  /** Ends the editor's page process as a crash would. */
  async crashPage(): Promise<void> {
    void this.send('Page.crash').catch(() => {})
    await within(40, () => this.log.includes("The page's process ended"))
  }

  // slides of the live console

  tile = (number: number): Promise<void> => this.pressTest('ovc-slide-tile', number)

  // end

  /** A second launch by the same person; answers how it ended. */
  async startAgain(open: string[] = []): Promise<{ code: number | null; log: string }> {
    const { child, log } = launch({ ...this.options, open })
    await within(endsWithin, () => hasEnded(child)).catch((error: unknown) => {
      killAll(familyOf(child.pid!))
      throw new Error(`The second start never ended.\n${log.text}`, { cause: error })
    })
    return { code: await exitOf(child), log: log.text }
  }
  private rememberFamily(): void {
    if (this.child.exitCode === null && this.child.signalCode === null) remember(this.family, this.child.pid!)
  }
  /** Closes the editor's window, and gives the answer when the program asks first. */
  async quit(answer?: string): Promise<void> {
    this.rememberFamily()
    this.send('Page.close').catch(() => {})
    // The program may be gone before the key is up again.
    const endsThere = (error: unknown) => {
      if (this.child.exitCode === null && !String(error).includes('The program has ended')) throw error
    }
    if (answer) await (await this.question()).press(answer).catch(endsThere)
    await within(endsWithin, () => hasEnded(this.child)).catch(async (error: unknown) => {
      throw new Error(`The program never ended. ${await this.whatHoldsIt()}`, { cause: error })
    })
    this.link.close()
  }
  /** For the error of a test: where it hung can rarely be provoked again. */
  private async whatHoldsIt(): Promise<string> {
    const windows = await Promise.race([Program.allTargets(this.link).catch(String), sleep(5000)])
    const commands = stillRunning(this.family, this.home).map(({ pid, command }) => `${pid} ${command.slice(0, 160)}`)
    return [`Windows: ${JSON.stringify(windows)}`, ...commands, this.log.slice(-3000)].join('\n')
  }
  /** Runs a script inside the host. */
  async host<Answer>(expression: string): Promise<Answer> {
    let address = ''
    await within(40, async () => (address = /ws:\/\/127\.0\.0\.1:\d+\/[\w-]+/.exec(this.log)?.[0] ?? ''))
    const link = await BrowserLink.connect(address)
    if (!link) throw new Error('The host has ended.')
    // Left open, the line would keep the host from ending.
    return evaluate<Answer>((method, params) => link.send(method, params), expression).finally(() => link.close())
  }
  /** Processes of this program that still run after a moment's grace. */
  async processesLeft(): Promise<string[]> {
    const left = () => stillRunning(this.family, this.home).map(({ pid, command }) => `${pid} ${command}`)
    await within(10, () => !left().length).catch(() => {})
    return left()
  }
  /** As by a power cut. */
  killHard(): void {
    this.rememberFamily()
    endHome(this.family, this.home)
    this.link.close()
  }

  async saveTraces(folder: string): Promise<void> {
    mkdirSync(folder, { recursive: true })
    writeFileSync(join(folder, 'program.log'), this.log)
    if (this.child.exitCode !== null || this.child.signalCode !== null) return
    for (const [index, { page }] of (await this.placedPages()).entries())
      writeFileSync(join(folder, `window-${index + 1}.png`), (await page.picture()).png)
  }
}

const traceFolder = (names: string) => join(root, 'test-results', names.replace(/[^\w-]+/g, '-').slice(0, 80))

/** Call it inside a test: when that ends, so does the program, and a failure leaves its pictures and log behind. */
export async function start(options: StartOptions): Promise<Program> {
  const program = await Program.start(options)
  onTestFinished(async ({ task }) => {
    if (task.result?.state === 'fail') {
      const limit = new Promise((resolve) => setTimeout(resolve, 10_000))
      await Promise.race([program.saveTraces(traceFolder(task.name)).catch(() => {}), limit])
    }
    program.killHard()
    rmSync(options.home, { recursive: true, force: true, maxRetries: 5 })
  })
  return program
}
