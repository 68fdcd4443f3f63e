import { randomUUID } from 'node:crypto'
import { ownOrigin, type AddressServer } from './addressServer.ts'
import type { CdpPipe, CdpValues } from './cdpPipe.ts'
import { ChromiumWindow, type PageTarget, type WindowGround } from './chromiumWindow.ts'
import { createPageLinks } from './pageLinks.ts'
import { pageScript } from './pageScript.ts'
import type { PrivateExtension } from './privateExtension.ts'
import type { PageTrust, Sender, WindowOptions } from './shell.ts'

interface TargetInfo {
  targetId: string
  type: string
  url: string
  openerId?: string
}
type PageMessage = { kind: 'link'; word: string } | { kind: 'file'; key: string }
interface Frame {
  id: string
  parentId?: string
  url: string
  securityOrigin: string
}

/** Keeps the windows, and ties what the browser reports about a page to its window. */
export function createWindows(cdp: CdpPipe, server: AddressServer, onData: (from: Sender, data: Uint8Array) => void) {
  const bySession = new Map<string, ChromiumWindow>()
  const awaited = new Map<string, { trust: PageTrust; ready(target: PageTarget): void }>()
  const links = createPageLinks(server)

  const setUpPage = (session: string, trust: PageTrust): Promise<unknown> => {
    const send = (method: string, values?: CdpValues) => cdp.send(method, values, session).catch(() => {})
    const steps = [send('Page.enable'), send('Runtime.enable')]
    if (trust === 'own') {
      steps.push(
        send('Runtime.addBinding', { name: 'heskHost' }),
        send('Page.addScriptToEvaluateOnNewDocument', { source: pageScript(ownOrigin), runImmediately: true }),
      )
    }
    // Sent behind the steps, not behind their answers: those come only once the page runs.
    void send('Runtime.runIfWaitingForDebugger')
    return Promise.all(steps)
  }

  cdp.on<{ sessionId: string; targetInfo: TargetInfo }>(
    'Target.attachedToTarget',
    async ({ sessionId, targetInfo }) => {
      const expected = awaited.get(targetInfo.url)
      if (targetInfo.type !== 'page' || !expected) {
        await cdp.send('Runtime.runIfWaitingForDebugger', {}, sessionId).catch(() => {})
        return
      }
      await setUpPage(sessionId, expected.trust)
      expected.ready({ session: sessionId, targetId: targetInfo.targetId })
    },
  )
  cdp.on<{ sessionId: string }>('Target.detachedFromTarget', ({ sessionId }) => bySession.get(sessionId)?.gone())

  cdp.on<{ frame: Frame }>('Page.frameNavigated', ({ frame }, session) => {
    const win = bySession.get(session)
    if (!win || frame.parentId) return
    win.url = frame.url
    win.origin = frame.securityOrigin
    win.link?.close()
    win.link = null
  })
  cdp.on('Page.loadEventFired', (_values, session) => {
    const win = bySession.get(session)
    win?.events.emit('loaded', win.url)
  })
  cdp.on<{ name: string; payload: string }>('Runtime.bindingCalled', ({ name, payload }, session) => {
    const win = bySession.get(session)
    if (name !== 'heskHost' || win?.trust !== 'own' || win.origin !== ownOrigin) return
    // The main frame has the target's own id.
    const frame = win.target.targetId
    const message = JSON.parse(payload) as PageMessage
    if (message.kind === 'file') return void win.answerFile(message.key)
    links.expect(message.word, {
      connected(link) {
        win.link = link
        link.onData((data) => onData({ win, frame, origin: ownOrigin }, data))
      },
    })
  })

  return {
    all: () => Array.from(bySession.values()),
    async open(extension: PrivateExtension, options: WindowOptions): Promise<ChromiumWindow> {
      const { trust = 'own', bounds = {}, focus = true, show = true } = options
      const mark = `about:blank#${randomUUID()}`
      const attached = new Promise<PageTarget>((ready) => awaited.set(mark, { trust, ready }))
      const place = { left: bounds.x, top: bounds.y, width: bounds.width, height: bounds.height }
      const create = { url: mark, type: 'popup', focused: focus && show, ...place }
      const { id } = await extension.call<{ id: number }>(`chrome.windows.create(${JSON.stringify(create)})`)
      const target = await attached
      awaited.delete(mark)
      const ground: WindowGround = { cdp, extension, removed: () => void bySession.delete(target.session) }
      const win = new ChromiumWindow(ground, target, id, trust, options)
      bySession.set(target.session, win)
      if (options.background) await win.setBackground()
      // The caller gets the window before the page begins, so that its listeners miss nothing.
      win.load(options.url).catch((error) => win.destroyed || console.error('[shell]', error))
      return win
    },
    end: () => links.end(),
  }
}
