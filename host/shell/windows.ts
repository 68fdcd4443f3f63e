import { randomUUID } from 'node:crypto'
import type { AddressServer } from './addressServer.ts'
import type { CdpPipe, CdpValues } from './cdpPipe.ts'
import { ChromiumWindow } from './chromiumWindow.ts'
import { readDisplays } from './displays.ts'
import { asksForFileInputs, createFileInputs, type FileInputOpened } from './fileInputs.ts'
import { firstPlace } from './firstPlace.ts'
import { createPageLinks } from './pageLinks.ts'
import { reportPages } from './pageReports.ts'
import { guardScript, pageScript } from './pageScript.ts'
import type { PaintRoads } from './paintRoads.ts'
import type { PrivateExtension } from './privateExtension.ts'
import type { PageTrust, Sender, Shell, WindowOptions } from './shell.ts'
import { WindowPlacement } from './windowPlacement.ts'
import type { X11Desktop } from './x11Desktop.ts'

interface TargetInfo {
  targetId: string
  type: string
  url: string
  openerId?: string
}
interface Target {
  session: string
  targetId: string
}
interface PopupRequest {
  opener: ChromiumWindow
  url: string
  name: string
}

export interface WindowsGround {
  cdp: CdpPipe
  extension: PrivateExtension
  server: AddressServer
  desktop: X11Desktop | null
  headless: boolean
  paintRoads: PaintRoads
  onData: (from: Sender, data: Uint8Array) => void
  chooseFiles: Shell['dialogs']['open']
}

export function createWindows(ground: WindowsGround) {
  const { cdp, extension, desktop, headless, paintRoads } = ground
  const bySession = new Map<string, ChromiumWindow>()
  const awaited = new Map<string, { trust: PageTrust; ready(target: Target): void }>()
  const popupRequests: PopupRequest[] = []
  const links = createPageLinks(ground.server)
  reportPages(cdp, links, (session) => bySession.get(session), ground.onData)

  const answerFileInput = createFileInputs(ground.chooseFiles)
  cdp.on<FileInputOpened>('Page.fileChooserOpened', (opened, session) => {
    const win = bySession.get(session)
    // The page may be gone before the person has chosen.
    if (win) answerFileInput(win, opened).catch(() => {})
  })

  const add = (
    target: Target,
    id: number,
    xWindow: number | null,
    trust: PageTrust,
    options: Partial<WindowOptions>,
  ) => {
    const placement = new WindowPlacement(cdp, id, desktop, xWindow, headless)
    const win = new ChromiumWindow({ cdp, extension, headless, id, ...target, trust, placement, paintRoads, options })
    bySession.set(target.session, win)
    return win
  }

  /** A page opened a window by itself. It waits, still blank, until its opener's listeners have judged it. */
  const judgePopup = async (target: Target, { url, openerId }: TargetInfo) => {
    const index = popupRequests.findIndex((request) =>
      openerId ? request.opener.parts.targetId === openerId : request.url === url,
    )
    const [request] = index < 0 ? [] : popupRequests.splice(index, 1)
    if (!request?.opener.allows({ url: request.url, popup: true, name: request.name })) {
      // Closed while it waits, it would leave its opener standing still. Nothing of its page may load meanwhile.
      const held = cdp.send('Fetch.enable', {}, target.session)
      await Promise.all([held, cdp.send('Runtime.runIfWaitingForDebugger', {}, target.session)])
      await cdp.send('Target.closeTarget', { targetId: target.targetId })
      return
    }
    const { windowId } = await cdp.send<{ windowId: number }>('Browser.getWindowForTarget', {
      targetId: target.targetId,
    })
    const { opener } = request
    const win = add(target, windowId, null, opener.trust, {})
    win.hostAddress = url
    await setUpPage(cdp, target.session, opener.trust)
    opener.events.emit('popup', win)
  }

  cdp.on<{ url: string; windowName: string }>('Page.windowOpen', ({ url, windowName }, session) => {
    const opener = bySession.get(session)
    if (opener) popupRequests.push({ opener, url: url === 'about:blank' ? '' : url, name: windowName })
  })
  cdp.on<{ sessionId: string; targetInfo: TargetInfo }>(
    'Target.attachedToTarget',
    async ({ sessionId, targetInfo }) => {
      const target = { session: sessionId, targetId: targetInfo.targetId }
      const expected = awaited.get(targetInfo.url)
      try {
        if (expected) {
          await setUpPage(cdp, sessionId, expected.trust)
          expected.ready(target)
        } else if (targetInfo.type === 'page' && !targetInfo.url.startsWith('devtools:')) {
          await judgePopup(target, targetInfo)
        } else await cdp.send('Runtime.runIfWaitingForDebugger', {}, sessionId)
      } catch {
        // It was closed while it was set up.
      }
    },
  )
  cdp.on<{ sessionId: string }>('Target.detachedFromTarget', ({ sessionId }) => {
    const win = bySession.get(sessionId)
    bySession.delete(sessionId)
    win?.gone()
  })
  cdp.on<{ targetId: string; status: string; errorCode: number }>('Target.targetCrashed', (crash) => {
    const win = Array.from(bySession.values()).find(({ parts }) => parts.targetId === crash.targetId)
    if (!win) return
    win.coverCrashPage()
    win.dropLink()
    cdp.failCalls(win.parts.session, 'The page has crashed.')
    win.events.emit('crashed', { reason: crash.status === 'killed' ? 'killed' : 'crashed', exitCode: crash.errorCode })
  })

  /** Answers the context of its own that a throwaway page has. */
  const createTarget = async (mark: string, options: WindowOptions): Promise<string | null> => {
    const { bounds = {}, focus = true, show = true } = options
    const place = { left: bounds.x, top: bounds.y, width: bounds.width, height: bounds.height }
    if (options.trust !== 'throwaway') {
      const create = (values: object) =>
        extension.call(`chrome.windows.create(${JSON.stringify(values)}).then(() => {})`)
      const common = { url: mark, type: 'popup', focused: focus && show && !options.offscreen }
      if (desktop) return extension.call(createInCorner(mark)).then(() => null)
      // Refused for a place that is on no display, such as one that was unplugged since.
      await create({ ...common, ...place }).catch(() => create({ ...common, width: place.width, height: place.height }))
      return null
    }
    const { browserContextId } = await cdp.send<{ browserContextId: string }>('Target.createBrowserContext', {
      disposeOnDetach: true,
    })
    // An empty list refuses everything that a page there may ask for.
    await cdp.send('Browser.grantPermissions', { permissions: [], browserContextId })
    await cdp.send('Target.createTarget', { url: mark, newWindow: true, browserContextId, ...place })
    return browserContextId
  }

  const hideAndPlace = async (win: ChromiumWindow, options: WindowOptions) => {
    const { placement, session } = win.parts
    const frame = await placement.frameSize()
    await placement.hide()
    const { bounds, minSize } = firstPlace(options, await readDisplays(cdp, extension, session), frame)
    win.minSize = minSize
    await placement.setBounds(bounds)
  }

  return {
    all: () => Array.from(bySession.values()),
    async open(options: WindowOptions): Promise<ChromiumWindow> {
      const { trust = 'own', show = true, offscreen = false } = options
      const mark = `about:blank#${randomUUID()}`
      const attached = new Promise<Target>((ready) => awaited.set(mark, { trust, ready }))
      const xWindow = desktop?.find(mark) ?? null
      const browserContextId = await createTarget(mark, options).finally(() => awaited.delete(mark))
      const target = await attached
      const { windowId } = await cdp.send<{ windowId: number }>('Browser.getWindowForTarget', {
        targetId: target.targetId,
      })
      const win = add(target, windowId, await xWindow, trust, options)
      // What the page stored goes with it, not only when the program ends.
      const forget = () => void cdp.send('Target.disposeBrowserContext', { browserContextId }).catch(() => {})
      if (browserContextId) win.on('closed', forget)
      const isBornHidden = desktop !== null && trust !== 'throwaway'
      if (isBornHidden) await hideAndPlace(win, options)
      await dress(win, options)
      if (!show || offscreen) await win.parts.placement.hide()
      else if (isBornHidden) await win.show({ focus: options.focus ?? true })
      // The caller gets the window before the page begins, so that its listeners miss nothing.
      if (options.url === 'about:blank') win.url = options.url
      else win.load(options.url).catch((error) => win.destroyed || console.error('[shell]', error))
      return win
    },
    /** The browser has ended without a word about its windows, and somebody may wait for one to close. */
    lose(): void {
      const lost = Array.from(bySession.values())
      bySession.clear()
      for (const win of lost) win.gone()
    },
    end: () => links.end(),
  }
}

/**
 * The browser shows every window at once, white and with a bar. So it begins as small as can be at the foot of the first
 * display, and takes its place once it is hidden.
 */
const createInCorner = (url: string) => `chrome.system.display.getInfo().then(async (all) => {
  const { left, top, height } = (all.find(({ isPrimary }) => isPrimary) ?? all[0]).bounds
  const corner = { left, top: top + height - 1, width: 1, height: 1 }
  await chrome.windows.create({ url: ${JSON.stringify(url)}, type: 'popup', focused: false, ...corner })
})`

async function dress(win: ChromiumWindow, options: WindowOptions) {
  const { background, onTop, frame, offscreen, bounds, parent } = options
  if (parent instanceof ChromiumWindow) {
    await win.parts.placement.parent(parent.parts.placement)
    win.on(
      'closed',
      parent.on('closed', () => void win.close(true)),
    )
  }
  if (background) await win.setBackground()
  if (!offscreen) win.parts.placement.icon().catch(() => {})
  if (onTop) await win.onTop(true)
  if (frame === false) await win.parts.placement.frame(false)
  if (!offscreen) return
  const { width = 1280, height = 720 } = bounds ?? {}
  // The page itself has the size asked for, whatever bars its window has.
  await win.send('Emulation.setDeviceMetricsOverride', { width, height, deviceScaleFactor: 1, mobile: false })
}

function setUpPage(cdp: CdpPipe, session: string, trust: PageTrust): Promise<unknown> {
  const send = (method: string, values?: CdpValues) => cdp.send(method, values, session)
  const patterns = [{ urlPattern: '*', resourceType: 'Document' }]
  const steps = [send('Page.enable')]
  if (asksForFileInputs) steps.push(send('Page.setInterceptFileChooserDialog', { enabled: true }))
  if (trust === 'own') {
    steps.push(
      send('Runtime.enable'),
      send('Runtime.addBinding', { name: 'heskHost' }),
      send('Page.addScriptToEvaluateOnNewDocument', { source: pageScript, runImmediately: true }),
      send('Fetch.enable', { patterns: [...patterns, { urlPattern: 'hesk-asset://*' }] }),
    )
  } else {
    steps.push(
      send('Page.addScriptToEvaluateOnNewDocument', { source: guardScript, runImmediately: true }),
      send('Fetch.enable', { patterns }),
    )
  }
  // Sent behind the steps, not behind their answers: those come only once the page runs.
  steps.push(send('Runtime.runIfWaitingForDebugger'))
  return Promise.all(steps)
}
