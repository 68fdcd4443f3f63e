import type { VideoFill } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import { assetPorts, type LibraryAssetRef } from '../projectFolder/assets/assetPorts.ts'
import { isHostMediaUrl, pathOfHostMediaUrl } from '../projectFolder/assets/assetSources.ts'
import { resolveLibraryAssetRef } from '../projectFolder/assets/libraryAssets.ts'
import type { SourceReplacement } from '../projectFolder/assets/mediaLayers.ts'

interface WithLayers {
  layers?: readonly Layer[]
  variants?: Record<string, { layers?: readonly Layer[] }>
}

const proxyOf = (url: string) =>
  isHostMediaUrl(url) ? /\/Downloads\/([^/]+)\/(previews\/videos\/[^/]+)$/.exec(pathOfHostMediaUrl(url)) : null
/** The small clip by which a pack is browsed. */
export const isPackProxyVideoSrc = (url: string): boolean => proxyOf(url) !== null

async function libraryRefForProxySrc(url: string): Promise<LibraryAssetRef | null> {
  const [, packSlug = '', previewVideoRel] = proxyOf(url) ?? []
  const { listProjectMotionClips } = await import('../packs/packClips.ts')
  const clip = (await listProjectMotionClips(packSlug)).find(({ previewVideo }) => previewVideo === previewVideoRel)
  return clip ? { projectId: clip.projectId, relPath: clip.renditions.hd!.relPath, packSlug } : null
}

/** The address of a pack's file, which is downloaded first when it is not here; null when it still isn't. */
export async function fetchPackMedia(library: LibraryAssetRef): Promise<string | null> {
  const { packSlug, relPath, expectedSize: sizeBytes } = library
  const local = await resolveLibraryAssetRef(library, { reportMissing: false })
  if (local || !packSlug) return local
  assetPorts.markLibraryAssetComing(library, true)
  try {
    const [sync, folder] = await Promise.all([import('../packs/packSync.ts'), import('../packs/packFolder.ts')])
    await sync.hydratePackExports(packSlug, [{ relPath, sizeBytes }])
    folder.notifyPackInstalled(packSlug)
  } finally {
    assetPorts.markLibraryAssetComing(library, false)
  }
  return resolveLibraryAssetRef(library)
}

async function heal(fromSrc: string, known: LibraryAssetRef | undefined): Promise<SourceReplacement | null> {
  try {
    const library = known ?? (await libraryRefForProxySrc(fromSrc))
    const toSrc = library?.packSlug && (await fetchPackMedia(library))
    return toSrc && toSrc !== fromSrc ? { fromSrc, toSrc, library } : null
  } catch (error) {
    if (known) assetPorts.reportMissingLibraryRefs([known])
    console.warn('[proxyVideoHeal] rendition download failed — keeping the preview', fromSrc, error)
    return null
  }
}
const healing = new Map<string, Promise<SourceReplacement | null>>()
function healProxyVideo(src: string, { assetRef }: VideoFill) {
  const library = assetRef && 'library' in assetRef ? assetRef.library : undefined
  const run = healing.get(src) ?? heal(src, library).finally(() => healing.delete(src))
  healing.set(src, run)
  return run
}

/** Downloads the full clip for every preview that the slides show, and answers what to put in their place. */
export async function healProxyVideoFillsInSlides(slides: readonly WithLayers[]): Promise<SourceReplacement[]> {
  const layers = slides.flatMap((slide) =>
    [slide, ...Object.values(slide.variants ?? {})].flatMap((one) => one.layers ?? []),
  )
  const proxies = new Map<string, VideoFill>()
  for (const { type, video } of layers.flatMap(({ fills = [], shape }) => [...fills, ...(shape?.fills ?? [])]))
    if (type === 'video' && video?.src && isPackProxyVideoSrc(video.src) && !proxies.has(video.src))
      proxies.set(video.src, video)
  const upgrades: SourceReplacement[] = []
  for (const [src, video] of proxies) {
    const upgrade = await healProxyVideo(src, video)
    if (upgrade) upgrades.push(upgrade)
  }
  return upgrades
}
