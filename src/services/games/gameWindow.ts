import { resolveCrowdGameUrl } from '../../content/games/crowdGameUrl.ts'
import type { CrowdMessage } from '../../content/games/crowdProtocol.ts'
import { audienceJoinSite } from '../app/makerServices.ts'
import { mountCrowdGameHost } from './crowdGameHostPage.ts'

export interface GameWindow {
  /** Names its picture as a live input; a pop-up has none. */
  liveSource: string | null
  post: (message: CrowdMessage) => void
  setVisible?: (isVisible: boolean) => void
  close(): Promise<unknown>
}
interface Request {
  gameUrl: string | null
  gameId: string
  raster: { width: number; height: number }
}
interface Events {
  onMessage: (message: unknown) => void
  onReady: () => void
  /** Other than by `close`. */
  onClosed: () => void
}
type HostApi = NonNullable<typeof globalThis.desktopAPI>['crowdGame']

async function openDesktopGameWindow(api: HostApi, request: Request, events: Events): Promise<GameWindow> {
  const ends = [api.onFromScreen(events.onMessage), api.onReady(events.onReady), api.onClosed(events.onClosed)]
  const stopListening = () => ends.splice(0).forEach((end) => end())
  const { liveSource } = await api.open(request).catch((error: unknown) => {
    stopListening()
    throw error
  })
  return {
    liveSource,
    post: api.toScreen,
    setVisible: api.setWindowVisible,
    close() {
      stopListening()
      return api.close()
    },
  }
}

function openPopupGameWindow({ gameUrl }: Request, events: Events): GameWindow {
  const popup = window.open('', 'hesk-crowd-game', 'popup,width=1280,height=720')
  if (!popup) throw new Error('The browser blocked the game window. Allow pop-ups for Hesk Editor and try again.')
  popup.document.body.replaceChildren()
  const host = mountCrowdGameHost(popup.document, gameUrl, events)
  const watch = setInterval(() => popup.closed && events.onClosed(), 500)
  return {
    liveSource: null,
    post: host.post,
    async close() {
      clearInterval(watch)
      host.destroy()
      popup.close()
    },
  }
}

export async function openGameWindow(request: Request, events: Events): Promise<GameWindow> {
  const api = globalThis.desktopAPI?.crowdGame
  return api ? openDesktopGameWindow(api, request, events) : openPopupGameWindow(request, events)
}
export function resolveGame(gameId: string): Promise<{ url: string; version?: string } | null> {
  const readJson = async (url: string): Promise<unknown> =>
    (await fetch(url, { cache: 'no-store', signal: AbortSignal.timeout(10_000) })).json()
  return (
    globalThis.desktopAPI?.crowdGame.resolve(gameId).catch(() => null) ??
    resolveCrowdGameUrl(gameId, { baseUrl: audienceJoinSite(), readJson })
  )
}
