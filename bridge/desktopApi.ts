import type { DeepLinkAction, MemorySample, MemoryWarning, MenuState, OpenedFileRequest } from './areas/app.ts'
import type { NdiSourceInfo } from './areas/liveInputs.ts'
import { internalApi } from './contract.ts'
import { createGameFeed } from './gameFeed.ts'
import type { MessageMember, SubscriptionMember } from './members.ts'
import type { LocalParts, PageClient, PageLink } from './pageClient.ts'
import { readPageSettings } from './pageSettings.ts'

/** Every run of slashes becomes one, every piece is encoded, so that the host reads back the same path. */
export const toProtocolUrl = (absolutePath: string): string => {
  const pieces = absolutePath
    .replace(/^(?=[A-Za-z]:)/, '/')
    .replace(/\/+/g, '/')
    .split('/')
  return `hesk-asset://local${pieces.map(encodeURIComponent).join('/')}`
}

async function pathForFile(link: PageLink, file: File): Promise<string | null> {
  try {
    return (await link.pathOf?.(file)) || null
  } catch {
    return null
  }
}

/** Names of the host's platform as pages know them. */
const platformOf = (name: string) => (name.startsWith('Mac') ? 'darwin' : name.startsWith('Win') ? 'win32' : 'linux')

/** What the bridge answers itself, by the path of the member in the table. */
export function createLocalParts(client: PageClient, link: PageLink): LocalParts {
  /** The listener stands before the notice goes out: the host then sends what it kept while no page listened. */
  const withNotice =
    <Value>(push: SubscriptionMember, notice: MessageMember) =>
    (callback: (value: Value) => void) => {
      const end = client.subscribe(push, (value) => callback(value as Value))
      client.send(notice, [])
      return end
    }

  return {
    getPathForFile: (file: File) => pathForFile(link, file),
    isDesktopHost: true,
    isE2EHarness: readPageSettings(globalThis.location?.search).automation,
    onDeepLink: withNotice<DeepLinkAction>(internalApi.deepLink, internalApi.deepLinkSubscribe),
    onOpenHeskFile: withNotice<OpenedFileRequest>(internalApi.openHeskFile, internalApi.openHeskFileSubscribe),
    onOpenHeskProject: withNotice<string>(internalApi.openHeskProject, internalApi.openHeskProjectSubscribe),
    menu: {
      onState(callback: (state: MenuState) => void) {
        const follow = (state: unknown) => callback(state as MenuState)
        const end = client.subscribe(internalApi.menuState, follow)
        client.request(internalApi.getMenuState, []).then(follow, () => {})
        return end
      },
    },
    onSystemWake: (callback: () => void) => void client.subscribe(internalApi.systemWake, () => callback()),
    onWindowVisibility(callback: (visible: boolean) => void) {
      const end = client.subscribe(internalApi.windowVisibility, (visible) => callback(visible as boolean))
      client.request(internalApi.getWindowVisibility, []).then(
        (visible) => callback(visible !== false),
        () => callback(true),
      )
      return end
    },
    onMemorySample(
      onSample: (sample: MemorySample) => void,
      onWarning: (warning: MemoryWarning, sample: MemorySample) => void,
    ) {
      const ends = [
        client.subscribe(internalApi.memorySample, (sample) => onSample(sample as MemorySample)),
        client.subscribe(internalApi.memoryGrowth, (warning, sample) =>
          onWarning(warning as MemoryWarning, sample as MemorySample),
        ),
      ]
      return () => ends.forEach((end) => end())
    },
    asset: { toProtocolUrl },
    permissions: { platform: platformOf(globalThis.navigator?.platform ?? '') },
    liveInputs: {
      ndi: {
        onSources: (callback: (sources: NdiSourceInfo[]) => void) =>
          client.subscribe(internalApi.ndiSources, (push) => callback((push as { sources: NdiSourceInfo[] }).sources)),
      },
      game: createGameFeed(client),
    },
  }
}

const firstReportMs = 5000
const reportEveryMs = 30_000

/** The host's memory log learns each page's script heap this way; it reads the size of the process itself. */
export function reportFootprint(client: PageClient): void {
  const report = () => {
    const { memory } = performance as { memory?: { usedJSHeapSize: number } }
    if (memory)
      client.send(internalApi.memoryFootprint, [{ privateKb: 0, heapKb: Math.round(memory.usedJSHeapSize / 1024) }])
  }
  setTimeout(report, firstReportMs)
  setInterval(report, reportEveryMs)
}
