import type { Fill, ImageFill, VideoFill } from '../../fills/fill.ts'
import { fillsOfLayer, mapLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import { getWorkspaceRoot } from '../app/workspaceRoot.ts'
import { pathOfHostMediaUrl } from '../projectFolder/assets/assetSources.ts'
import { isAtOrBelow } from '../projectFolder/library/folderPaths.ts'
import { fingerprintOf } from '../../model/contentFingerprints.ts'
import { getProjectFileService } from '../projectFolder/project/ProjectFileService.ts'
import { projectPorts } from '../projectFolder/project/projectPorts.ts'

export interface PosterStillDeps {
  resolveSrc(video: VideoFill): Promise<string | null | undefined> | string | null | undefined
  /** The address of a picture of the clip at that second; null when there is none. */
  extractStill(url: string, seconds: number): Promise<string | null>
}

/** Many clips begin black. */
export const DEFAULT_POSTER_OFFSET_SECONDS = 1
const startOf = ({ startTime = 0 }: VideoFill) => Math.max(0, startTime)

export function posterSecondsFor(video: VideoFill): number {
  const { posterTime, endTime } = video
  if (typeof posterTime === 'number' && posterTime >= 0) return posterTime
  const start = startOf(video)
  const middle = typeof endTime === 'number' && endTime > start ? (start + endTime) / 2 : Infinity
  return Math.min(start + DEFAULT_POSTER_OFFSET_SECONDS, middle)
}
export const posterStillPath = (videoPath: string, seconds: number): string =>
  `${videoPath.replace(/\.[^/\\.]*$/, '')}.poster.${seconds.toFixed(1).replace('.', '_')}.jpg`

export function localPathOf(url: string): string | null {
  if (url.startsWith('/')) return url
  const address = url.replace(/^(hesk-asset:\/local|file:\/\/)/, 'hesk-asset://local')
  return address.startsWith('hesk-asset://local') ? pathOfHostMediaUrl(address) : null
}

/** Beside its clip where that is the program's own. A received project can name any clip of this computer. */
async function placeOfStill(clipPath: string, seconds: number): Promise<string> {
  const service = getProjectFileService()
  const workspace = await getWorkspaceRoot()
  const own = [workspace, service.projectPath]
  const isOwn = !/[/\\]\.\.[/\\]/.test(clipPath) && own.some((folder) => folder && isAtOrBelow(clipPath, folder))
  if (isOwn || projectPorts.sharedProjectForPath(clipPath)) return posterStillPath(clipPath, seconds)
  return posterStillPath(`${await stillsFolder()}/${fingerprintOf(clipPath)}.clip`, seconds)
}

/** For pictures of clips that can be made again. It is there afterwards. */
export async function stillsFolder(): Promise<string> {
  const service = getProjectFileService()
  const folder = `${service.projectPath === null ? `${await getWorkspaceRoot()}/Settings` : service.previewsRoot}/previews/stills`
  await globalThis.desktopAPI!.fs.mkdir(folder)
  return folder
}

async function extract(path: string, seconds: number): Promise<string | null> {
  const { fs, ffmpeg, asset } = globalThis.desktopAPI!
  const posterPath = await placeOfStill(path, seconds)
  if (!(await fs.exists(posterPath))) {
    if (projectPorts.sharedProjectForPath(path)?.readOnly) return null
    await ffmpeg.still(path, posterPath, seconds)
  }
  extracting.delete(posterStillPath(path, seconds))
  return asset.toProtocolUrl(posterPath)
}
/** As the host says it. The caller then asks for the clip's start. */
const isPastTheEnd = (error: unknown) => String(error).includes('nothing came out')
const extracting = new Map<string, Promise<string | null>>()
/** What could not be had is not tried again in this window. */
function extractStill(src: string, seconds: number): Promise<string | null> {
  const path = localPathOf(src)
  if (!path) return Promise.resolve(null)
  const key = posterStillPath(path, seconds)
  const still =
    extracting.get(key) ??
    extract(path, seconds).catch((err: unknown) => {
      if (!isPastTheEnd(err)) console.warn('[ov] poster still extraction failed', { src, seconds, err })
      return null
    })
  extracting.set(key, still)
  return still
}
/** Null where there is no host to make stills. */
export const desktopVideoStillExtractor = (): PosterStillDeps['extractStill'] | null =>
  globalThis.desktopAPI?.ffmpeg ? extractStill : null

const isLiveInput = ({ source, liveInput }: VideoFill) => source?.kind === 'live-input' || Boolean(liveInput)
const shownClips = (layers: readonly Layer[]): VideoFill[] =>
  layers
    .filter((layer) => layer.visible !== false)
    .flatMap(fillsOfLayer)
    .flatMap(({ type, visible, video }) => (type === 'video' && visible !== false && video ? [video] : []))
    .filter((video) => !isLiveInput(video))

export async function extractPosterStill(video: VideoFill, deps: PosterStillDeps): Promise<string | null> {
  const src = isLiveInput(video) ? null : await deps.resolveSrc(video)
  if (!src) return null
  const [seconds, start] = [posterSecondsFor(video), startOf(video)]
  return (await deps.extractStill(src, seconds)) ?? (seconds === start ? null : deps.extractStill(src, start))
}

const placement = ['align', 'position', 'offset', 'scale', 'transform']
function withPoster({ video, ...fill }: Fill, src: string): Fill {
  const placed = Object.fromEntries(Object.entries(video!).filter(([key]) => placement.includes(key)))
  const image: ImageFill = { ...placed, src, fit: video!.fit ?? 'cover' }
  return { ...fill, type: 'image', image }
}

/** A picture in the place of every clip of which one can be had. Layers without such a clip stay the same objects. */
export async function withVideoPosterStills(layers: readonly Layer[], deps: PosterStillDeps): Promise<Layer[]> {
  const find = async (video: VideoFill) => [video, await extractPosterStill(video, deps)] as const
  const stills = new Map(await Promise.all(shownClips(layers).map(find)))
  return layers.map((layer) =>
    mapLayerFills(layer, (fill) => {
      const still = fill.video && stills.get(fill.video)
      return still ? withPoster(fill, still) : fill
    }),
  )
}

/** For a place that can show no clip at all: null when one is left. A generated background draws itself. */
export async function posterBakeLayers(
  layers: readonly Layer[],
  deps: PosterStillDeps | null,
): Promise<Layer[] | null> {
  const baked = deps ? await withVideoPosterStills(layers, deps) : [...layers]
  return shownClips(baked).some(({ source }) => source?.kind !== 'generative') ? null : baked
}
