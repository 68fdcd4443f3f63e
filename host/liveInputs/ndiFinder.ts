import { setTimeout as wait } from 'node:timers/promises'
import type { NdiSourceInfo } from '../../bridge/areas/liveInputs.ts'
import { isOwnNdiSource, senderNameOf, type LoadNdi, type NdiBindings } from '../ndi/ndiBindings.ts'

export const NDI_BROWSE_POLL_MS = 300

/** Watches the network only while somebody browses or looks a source up. */
export function createNdiFinderService(load: LoadNdi, pollMs = NDI_BROWSE_POLL_MS) {
  const browsers = new Map<unknown, (sources: NdiSourceInfo[]) => void>()
  let making: ReturnType<NdiBindings['createFinder']> | null = null
  let poller: NodeJS.Timeout | undefined
  let sources: NdiSourceInfo[] = []
  let [told, lookUps] = ['', 0]

  async function poll(): Promise<NdiSourceInfo[]> {
    const asked = (making ??= load().then((ndi) => ndi.createFinder()))
    const finder = await asked.catch((error: unknown) => {
      making = null
      throw error
    })
    if (making !== asked) return []
    try {
      const others = finder.sources().filter(({ name }) => !isOwnNdiSource(name))
      sources = others.map((source) => ({ ...source, senderName: senderNameOf(source.name) }))
    } catch {
      // The last list stands.
    }
    return sources
  }
  async function tellChange(): Promise<void> {
    const found = await poll().catch(() => sources)
    if (told !== (told = JSON.stringify(found))) for (const tell of browsers.values()) tell(found)
  }
  function idle(): void {
    if (browsers.size || lookUps) return
    clearInterval(poller)
    making?.then((finder) => finder.destroy()).catch(() => {})
    ;[making, poller, sources, told] = [null, undefined, [], '']
  }
  function stopBrowse(browser: unknown): void {
    browsers.delete(browser)
    idle()
  }

  return {
    stopBrowse,
    currentSources: (): NdiSourceInfo[] => sources,
    close: (): void => Array.from(browsers.keys()).forEach(stopBrowse),
    startBrowse(browser: unknown, tell: (sources: NdiSourceInfo[]) => void): Promise<NdiSourceInfo[]> {
      browsers.set(browser, tell)
      poller ??= setInterval(() => void tellChange(), pollMs).unref()
      return poll().catch((error: unknown) => {
        stopBrowse(browser)
        throw error
      })
    },
    async resolveSource(name: string, limitMs = 2000): Promise<NdiSourceInfo | null> {
      lookUps++
      try {
        for (const limit = Date.now() + limitMs; ; await wait(pollMs)) {
          const found = (await poll()).find((source) => source.name === name)
          if (found || Date.now() >= limit) return found ?? null
        }
      } catch {
        return null
      } finally {
        lookUps--
        idle()
      }
    },
  }
}
export type NdiFinder = ReturnType<typeof createNdiFinderService>
