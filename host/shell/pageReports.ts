import { ownOrigin } from './addressServer.ts'
import type { CdpPipe } from './cdpPipe.ts'
import { isOwnAddress, type ChromiumWindow } from './chromiumWindow.ts'
import type { PageLinks } from './pageLinks.ts'
import type { Sender } from './shell.ts'

interface Frame {
  id: string
  parentId?: string
  url: string
  securityOrigin: string
  unreachableUrl?: string
  /** With its "#"; the address itself comes without. */
  urlFragment?: string
}
interface PausedRequest {
  requestId: string
  request: { url: string }
  resourceType: string
  frameId: string
}
type PageMessage =
  | { kind: 'link'; word: string; use: 'main' | 'pictures' | 'side' }
  | { kind: 'file'; key: string }
  | { kind: 'close' }
  | { kind: 'leave'; url: string; popup: boolean; name: string }
interface ConsoleCall {
  type: string
  args: { type: string; value?: string | number | boolean | null; description?: string; objectId?: string }[]
  stackTrace?: { callFrames: { url: string; lineNumber: number }[] }
}
interface PageError {
  exceptionDetails: { text: string; url?: string; lineNumber: number; exception?: { description?: string } }
}

const mediaScheme = 'hesk-asset://local/'
const consoleLevels: Record<string, 'debug' | 'warning' | 'error'> = {
  debug: 'debug',
  warning: 'warning',
  error: 'error',
  assert: 'error',
}

type FindWindow = (session: string) => ChromiumWindow | undefined

/** Turns what the browser reports about pages into what their windows say. */
export function reportPages(
  cdp: CdpPipe,
  links: PageLinks,
  find: FindWindow,
  onData: (from: Sender, data: Uint8Array) => void,
): void {
  const on = <Values>(method: string, listener: (win: ChromiumWindow, values: Values) => void) =>
    cdp.on<Values>(method, (values, session) => {
      const win = find(session)
      if (win) listener(win, values)
    })

  on<{ frameId: string; navigationType: string }>('Page.frameStartedNavigating', (win, { frameId, navigationType }) => {
    if (frameId === win.parts.targetId && !navigationType.startsWith('sameDocument')) win.isLeaving = true
  })
  on<{ frameId: string }>('Page.frameStoppedLoading', (win, { frameId }) => {
    if (frameId === win.parts.targetId) win.isLeaving = false
  })
  on<{ frame: Frame }>('Page.frameNavigated', (win, { frame }) => {
    if (frame.parentId) return
    win.url = (frame.unreachableUrl ?? frame.url) + (frame.urlFragment ?? '')
    win.isUnreachable = frame.unreachableUrl !== undefined
    win.isLeaving = false
    win.origin = frame.securityOrigin
    win.pageNumber++
    win.dropLink()
    win.events.emit('newPage')
  })
  on<{ frameId: string; url: string }>('Page.navigatedWithinDocument', (win, { frameId, url }) => {
    if (frameId === win.parts.targetId) win.url = url
  })
  on('Page.loadEventFired', (win) => void finishLoad(win))
  on<PausedRequest>('Fetch.requestPaused', (win, paused) => void continueRequest(win, paused))
  on<{ type: string }>('Page.javascriptDialogOpening', (win, { type }) => void answerPageDialog(win, type))
  on('Page.javascriptDialogClosed', (win) => (win.hasOpenDialog = false))
  reportConsole(on)
  answerBindings(cdp, links, find, onData)
}

async function finishLoad(win: ChromiumWindow): Promise<void> {
  // The blank page that every window begins with has no address yet.
  if (!win.url || win.isUnreachable) return
  const { title } = win.parts.options
  const script = title ? `document.title ||= ${JSON.stringify(title)}` : '0'
  // The browser asks before it closes only pages that a person has touched; this counts as a touch.
  if (win.trust === 'own' || title) await win.run(script).catch(() => {})
  win.events.emit('loaded', win.url)
}

async function continueRequest(win: ChromiumWindow, { requestId, request, resourceType, frameId }: PausedRequest) {
  const isPage = resourceType === 'Document' && frameId === win.parts.targetId
  const isAllowed = !isPage || win.allowsDocument(request.url)
  const asset = request.url.startsWith(mediaScheme) && `${ownOrigin}/@asset/${request.url.slice(mediaScheme.length)}`
  await (
    isAllowed
      ? win.send('Fetch.continueRequest', { requestId, ...(asset && { url: asset }) })
      : win.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
  ).catch(() => {})
}

/** The close button reaches the host as the page's question whether to leave. */
async function answerPageDialog(win: ChromiumWindow, type: string): Promise<void> {
  if (type !== 'beforeunload') {
    win.hasOpenDialog = true
    // Nobody could answer it there, and the page would stand still for ever.
    if (win.parts.headless) await win.send('Page.handleJavaScriptDialog', { accept: false }).catch(() => {})
    return
  }
  const accept = win.isLeaving
  await win.send('Page.handleJavaScriptDialog', { accept }).catch(() => {})
  if (!accept) await win.close()
}

function reportConsole(on: <Values>(method: string, listener: (win: ChromiumWindow, values: Values) => void) => void) {
  on<ConsoleCall>('Runtime.consoleAPICalled', (win, { type, args, stackTrace }) => {
    const text = args.map(({ value, description, type: kind }) => String(value ?? description ?? kind)).join(' ')
    const { url = '', lineNumber = -1 } = stackTrace?.callFrames[0] ?? {}
    win.events.emit('console', { level: consoleLevels[type] ?? 'info', text, source: url, line: lineNumber + 1 })
    // Else the page can never forget an object that it once logged.
    if (args.some(({ objectId }) => objectId)) {
      win.send('Runtime.releaseObjectGroup', { objectGroup: 'console' }).catch(() => {})
    }
  })
  on<PageError>('Runtime.exceptionThrown', (win, { exceptionDetails: { text, url = '', lineNumber, exception } }) => {
    const message = exception?.description ?? text
    win.events.emit('console', { level: 'error', text: message, source: url, line: lineNumber + 1 })
  })
}

function answerBindings(
  cdp: CdpPipe,
  links: PageLinks,
  find: FindWindow,
  onData: (from: Sender, data: Uint8Array) => void,
): void {
  const frames = new Map<string, string>()
  const key = (session: string, context: number) => `${session} ${context}`
  cdp.on<{ context: { id: number; auxData?: { frameId?: string } } }>(
    'Runtime.executionContextCreated',
    ({ context }, session) => void frames.set(key(session, context.id), context.auxData?.frameId ?? ''),
  )
  cdp.on<{ executionContextId: number }>(
    'Runtime.executionContextDestroyed',
    ({ executionContextId }, session) => void frames.delete(key(session, executionContextId)),
  )
  cdp.on<{ name: string; payload: string; executionContextId: number }>('Runtime.bindingCalled', (call, session) => {
    const win = find(session)
    if (call.name !== 'heskHost' || win?.trust !== 'own') return
    const message = JSON.parse(call.payload) as PageMessage
    if (message.kind === 'leave') {
      const { url, popup, name } = message
      return void win.allows({ url, popup, name })
    }
    const frame = frames.get(key(session, call.executionContextId))
    if (frame !== win.parts.targetId || win.origin !== ownOrigin || !isOwnAddress(win.url)) return
    if (message.kind === 'close') return void win.close()
    if (message.kind === 'file') return void win.answerFile(message.key)
    const { pageNumber } = win
    const { word, use } = message
    links.expect(word, {
      connected(link) {
        if (win.destroyed || win.pageNumber !== pageNumber) return link.close()
        win.takeLink(use, link)
        link.onData((data) => onData({ win, frame, origin: ownOrigin }, data))
      },
    })
  })
}
