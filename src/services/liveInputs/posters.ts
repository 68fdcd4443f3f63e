import type { Fill } from '../../fills/fill.ts'
import { liveInputKeyOfFill, parseLiveInputKey } from '../../fills/liveInput.ts'
import { fillsOfLayer, mapLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import { readLocal, writeLocal } from '../app/localValues.ts'
import { getCurrentProjectService } from '../projectFolder/project/ProjectService.ts'
import { getLiveInputManager } from './liveInputManager.ts'

type Resolve = (reference: unknown) => unknown
type Poster = Required<Pick<NonNullable<Fill['video']>, 'src' | 'assetHash' | 'assetRef'>>

/** A camera's picture is never the same twice, and every poster stays in the project. */
const BAKE_AGAIN_AFTER_MS = 10 * 60_000
const LONGEST_WAIT_MS = 8000
const baked = new WeakMap<object, Map<string, { at: number; poster: Poster }>>()
/** A guest's face stays out of the project's files. */
const isBakeable = (key: string) => !['guest', 'game'].includes(parseLiveInputKey(key).protocol)

function grab(element: HTMLVideoElement, longestEdge: number): HTMLCanvasElement | null {
  const { videoWidth, videoHeight } = element
  if (!videoWidth || !videoHeight) return null
  const scale = Math.min(1, longestEdge / Math.max(videoWidth, videoHeight))
  const [width = 1, height = 1] = [videoWidth, videoHeight].map((side) => Math.max(1, Math.round(side * scale)))
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  canvas.getContext('2d')?.drawImage(element, 0, 0, width, height)
  return canvas
}
export function grabPosterFrame(element: HTMLVideoElement): Promise<Blob | null> {
  const canvas = grab(element, 960)
  return new Promise((resolve) => (canvas ? canvas.toBlob(resolve, 'image/jpeg', 0.8) : resolve(null)))
}

const thumbnailKey = (inputId: string) => `hesk.videoInputs.thumbnail.${inputId}`
/** What its tile shows while the input is away. */
export const videoInputThumbnail = (inputId: string): string | undefined =>
  readLocal<string>(thumbnailKey(inputId)) ?? undefined
export function rememberVideoInputThumbnail(inputId: string, element: HTMLVideoElement): string | undefined {
  const picture = grab(element, 192)?.toDataURL('image/jpeg', 0.7)
  if (picture) writeLocal(thumbnailKey(inputId), picture)
  return picture
}
export const forgetVideoInputThumbnail = (inputId: string): void => void writeLocal(thumbnailKey(inputId), null)

export const liveInputKeysOfLayers = (layers: readonly Layer[], resolve: Resolve): Set<string> =>
  new Set(layers.flatMap(fillsOfLayer).flatMap((fill) => liveInputKeyOfFill(fill, resolve) ?? []))

/** Opens the inputs for as long as the work takes, which begins when each has a picture, or has given none for a while. */
export async function withOpenInputs<Result>(keys: Iterable<string>, work: () => Promise<Result>): Promise<Result> {
  const [manager, owner, wanted] = [getLiveInputManager(), Symbol('picture'), [...keys]]
  const areShown = () => wanted.every((key) => manager.peekElement(key))
  for (const key of wanted) manager.acquire(key, owner)
  try {
    for (const until = Date.now() + LONGEST_WAIT_MS; !areShown() && Date.now() < until;)
      await new Promise((resolve) => setTimeout(resolve, 100))
    return await work()
  } finally {
    for (const key of wanted) manager.release(key, owner)
  }
}

/** Stills of those inputs that are live, as assets of the open project. */
export async function bakeLiveInputPosters(keys: Iterable<string>): Promise<Map<string, Poster>> {
  const posters = new Map<string, Poster>()
  const assets = getCurrentProjectService()?.assetService
  if (!assets) return posters
  const manager = getLiveInputManager()
  const known = baked.get(assets) ?? new Map<string, { at: number; poster: Poster }>()
  baked.set(assets, known)
  for (const key of keys) {
    const element = isBakeable(key) && manager.status(key) === 'live' && manager.peekElement(key)
    if (!element) continue
    try {
      const still = Date.now() - (known.get(key)?.at ?? 0) > BAKE_AGAIN_AFTER_MS && (await grabPosterFrame(element))
      if (still) {
        const { hash, ref } = await assets.importBlob(still, `live-input-poster-${key.replace(/[^\w.-]/g, '_')}.jpg`)
        const src = await assets.getAssetUrl(hash)
        if (src) known.set(key, { at: Date.now(), poster: { src, assetHash: hash, assetRef: ref } })
      }
      if (known.has(key)) posters.set(key, known.get(key)!.poster)
    } catch (error) {
      console.warn('[posterBaker] poster bake failed', error)
    }
  }
  return posters
}

/** Null when no fill changes. */
export function applyLiveInputPosters(layers: readonly Layer[], posters: Map<string, Poster>, resolve: Resolve) {
  const withPoster = (fill: Fill): Fill => {
    const poster = posters.get(liveInputKeyOfFill(fill, resolve) ?? '')
    return poster && poster.assetHash !== fill.video?.assetHash
      ? { ...fill, video: { ...fill.video, ...poster } }
      : fill
  }
  const changed = layers.map((layer) => mapLayerFills(layer, withPoster))
  return changed.some((layer, at) => layer !== layers[at]) ? changed : null
}
