import { useEffect } from 'react'
import { parseCrowdMessage } from '../../content/games/crowdProtocol.ts'
import { mountCrowdGameHost } from '../../services/games/crowdGameHostPage.ts'

async function holdGame({ screen }: NonNullable<typeof globalThis.desktopAPI>['crowdGame']): Promise<() => void> {
  const { gameUrl } = await screen.init()
  const host = mountCrowdGameHost(document, gameUrl, { onMessage: screen.send, onReady: () => screen.reportReady() })
  const stop = screen.onMessage((data) => {
    const message = parseCrowdMessage(data)
    if (message) host.post(message)
  })
  return () => {
    stop()
    host.destroy()
  }
}

/** The hidden window of a crowd game, whose picture the host hands to every window that shows it. */
export function CrowdGamePage() {
  useEffect(() => {
    const holding = globalThis.desktopAPI && holdGame(globalThis.desktopAPI.crowdGame)
    return () => void holding?.then((end) => end())
  }, [])
  return null
}
