import { CROWD_GAME_START_TIMEOUT_MS, parseFromGame, type CrowdMessage } from '../../content/games/crowdProtocol.ts'

const GAME_LAYOUT_LONG_EDGE = 1920
/** Tells the game that its cues sound here. */
const HOST_AUDIO_PARAM = 'heskAudio'
const HOST_AUDIO_VALUE = 'host'
/** Every game lays itself out at one size, whatever the window's is. */
export function gameZoomFactor(width: number, height: number): number {
  const long = Math.max(width, height)
  return long > 0 && Number.isFinite(long) ? Math.min(5, Math.max(0.25, long / GAME_LAYOUT_LONG_EDGE)) : 1
}
export interface GameScreenEvents {
  onMessage: (message: CrowdMessage) => void
  /** With each load of the game's frame. */
  onReady: () => void
}

function add<Name extends keyof HTMLElementTagNameMap>(parent: HTMLElement, name: Name, cssText: string, text = '') {
  const element = parent.ownerDocument.createElement(name)
  element.style.cssText = cssText
  element.textContent = text
  return parent.appendChild(element)
}
function messageCard(root: HTMLElement, title: string, detail: string): HTMLElement {
  const look = 'position:absolute;inset:0;display:grid;place-content:center;gap:2vmin;padding:5vmin;text-align:center'
  const card = add(root, 'div', `${look};background:#000;color:#fff;font:600 6vmin system-ui,sans-serif`, title)
  card.role = 'status'
  add(card, 'div', 'font-size:3vmin;font-weight:400;opacity:0.7', detail)
  return card
}

/** The window is captured only while it paints. Four times a second keep a game at rest from counting as stalled. */
function compositorPulse(root: HTMLElement): void {
  const dot = 'position:absolute;right:0;bottom:0;z-index:1;width:1px;height:1px;background:#888;pointer-events:none'
  const pulse = Object.assign(add(root, 'div', dot), { ariaHidden: 'true' })
  pulse.dataset['crowdPulse'] = ''
  pulse.animate(
    { opacity: [0.01, 0.05] },
    { duration: 1000, easing: 'steps(4)', direction: 'alternate', iterations: Infinity },
  )
}

/** A game takes messages only from the window that holds it, which in a pop-up is not the one that runs this. */
function framePoster(doc: Document, frame: HTMLIFrameElement): (message: CrowdMessage) => void {
  const view = doc.defaultView as { __heskCrowdPost?: (frame: HTMLIFrameElement, message: CrowdMessage) => void }
  if (doc !== document)
    add(
      doc.head,
      'script',
      '',
      '__heskCrowdPost = (frame, message) => frame.contentWindow?.postMessage(message, "*")',
    ).remove()
  return (message) =>
    view.__heskCrowdPost ? view.__heskCrowdPost(frame, message) : frame.contentWindow?.postMessage(message, '*')
}

/** Holds a game in a frame without an origin: it can run scripts and post messages, and nothing else. */
export function mountCrowdGameHost(doc: Document, gameUrl: string | null, { onMessage, onReady }: GameScreenEvents) {
  const view = doc.defaultView!
  doc.title = 'Game'
  const root = add(doc.body, 'div', 'position:fixed;inset:0;overflow:hidden;background:#000')
  compositorPulse(root)
  if (!gameUrl) {
    messageCard(
      root,
      "This game isn't published yet",
      'Check the connection, or publish the game to Orvane, then open it again.',
    )
    return { post: (_message: CrowdMessage) => {}, destroy: () => root.remove() }
  }
  const address = new URL(gameUrl)
  address.searchParams.set(HOST_AUDIO_PARAM, HOST_AUDIO_VALUE)
  const frame = Object.assign(doc.createElement('iframe'), { allow: 'autoplay', title: 'Game screen', onload: onReady })
  frame.sandbox.add('allow-scripts')
  frame.src = address.href
  const layOut = () => {
    const scale = gameZoomFactor(view.innerWidth, view.innerHeight)
    frame.style.cssText = `border:0;width:${100 / scale}%;height:${100 / scale}%;transform-origin:0 0;scale:${scale}`
  }
  layOut()
  root.append(frame)

  let card: HTMLElement | undefined
  const overdue = setTimeout(() => {
    card = messageCard(root, "The game didn't start", 'Check the connection, then close the game and open it again.')
    card.dataset['crowdCard'] = 'not-started'
  }, CROWD_GAME_START_TIMEOUT_MS)
  const take = ({ source, data }: MessageEvent) => {
    const message = source && source === frame.contentWindow && parseFromGame(data)
    if (!message) return
    if (message.type === 'hesk-game/ready' || message.type === 'hesk-game/state') {
      clearTimeout(overdue)
      card?.remove()
    }
    onMessage(message)
  }
  view.addEventListener('message', take)
  view.addEventListener('resize', layOut)
  return {
    post: framePoster(doc, frame),
    destroy() {
      clearTimeout(overdue)
      view.removeEventListener('message', take)
      view.removeEventListener('resize', layOut)
      root.remove()
    },
  }
}
