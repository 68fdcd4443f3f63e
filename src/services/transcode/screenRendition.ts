import { resolveAssetRelPath, type AssetManifest } from '../projectFolder/assets/assetRecords.ts'
import { decodeName, pathOfHostMediaUrl } from '../projectFolder/assets/assetSources.ts'

/** Slides keep pointing at the original. Whoever plays it, in whatever window, asks here what to play in its place. */
export interface ScreenRendition {
  projectPath: string
  /** Of the original. */
  assetHash: string
  /** Null until it has been made. */
  url: string | null
}

const channels = { ready: 'hesk-rendition-ready', wanted: 'hesk-rendition-wanted' }
function post(name: string, message: unknown): void {
  const channel = new BroadcastChannel(name)
  channel.postMessage(message)
  channel.close()
}

/** Null for a clip that plays as it is. Read anew each time: another window writes the list. */
export async function findScreenRendition(source: string): Promise<ScreenRendition | null> {
  const [, project, name] = /^(hesk-asset:.*)\/assets\/([^/?#]+)$/.exec(source) ?? []
  if (!project || !name) return null
  const projectPath = pathOfHostMediaUrl(project)
  try {
    const bytes = await globalThis.desktopAPI?.fs.readFile(`${projectPath}/settings/assets.json`)
    if (!bytes) return null
    const { assets } = JSON.parse(new TextDecoder().decode(bytes)) as AssetManifest
    const entry = Object.values(assets).find(({ storedName }) => storedName === decodeName(name))
    if (entry?.compressed !== false) return null
    const made = assets[entry.renditions?.h264 ?? '']
    return { projectPath, assetHash: entry.hash, url: made ? `${project}/${resolveAssetRelPath(made)}` : null }
  } catch {
    return null
  }
}

export const announceScreenRendition = (): void => post(channels.ready, null)
export function onScreenRenditionReady(listener: () => void): void {
  new BroadcastChannel(channels.ready).addEventListener('message', listener)
}

/** For the one window that makes them, as long as it lives. */
export function onScreenRenditionWanted(listener: (wanted: ScreenRendition) => void): void {
  new BroadcastChannel(channels.wanted).addEventListener('message', ({ data }) => listener(data as ScreenRendition))
}

const waiting = new Map<string, Promise<string>>()
/** Asks for the rendition, and answers its address once there is one. */
export function whenScreenRenditionReady(source: string, wanted: ScreenRendition): Promise<string> {
  const known = waiting.get(source)
  if (known) return known
  const ready = new Promise<string>((resolve) => {
    const channel = new BroadcastChannel(channels.ready)
    const look = async () => {
      const url = (await findScreenRendition(source))?.url
      if (!url) return
      channel.close()
      waiting.delete(source)
      resolve(url)
    }
    channel.addEventListener('message', () => void look())
    void look()
  })
  waiting.set(source, ready)
  post(channels.wanted, wanted)
  return ready
}
