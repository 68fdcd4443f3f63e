import type { Fill } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import { rendererPorts } from '../ports.ts'
import type { SubScene } from './SubScene.ts'

export interface VideoFillEntry {
  layerId: string
  fillId: string
  mediaKey: string | null
  fill: Fill
}
/** What played on the slide before, so that the same media goes on under its new fill. */
export interface MediaState {
  prevLayerIds: ReadonlySet<string> | null
  /** The video fills on screen. */
  entries: readonly VideoFillEntry[]
  prevVideoFillByMedia: ReadonlyMap<string, string>
  prevVideoLayerIdsByMedia: ReadonlyMap<string, readonly string[]>
  liveInputKeys: ReadonlySet<string>
  /** Fills whose clip waits for the slide to be seen, and those that were started on it, with what they play. */
  waiting: Set<string>
  started: Map<string, string | null>
}
export const createMediaState = (): MediaState => ({
  prevLayerIds: null,
  entries: [],
  prevVideoFillByMedia: new Map(),
  prevVideoLayerIdsByMedia: new Map(),
  liveInputKeys: new Set(),
  waiting: new Set(),
  started: new Map(),
})

export const paintFills = (layer: Layer): Fill[] =>
  [layer.fills, layer.shape?.fills, layer.text?.fills, layer.vector?.fills].flatMap((fills) => fills ?? [])

/** A layer is the same after a change, and so is its copy on another slide, where it has other ids. */
export function motionMarksOf(layer: Layer): string[] {
  const paint = paintFills(layer).map((fill) => ({ ...fill, id: undefined }))
  return [layer.id, [layer.image, paint]].map((what) => JSON.stringify([layer.motion, what]))
}

interface MediaReference {
  literal?: string | { protocol: string; source: string }
  library?: { projectId: string; relPath: string }
  swatchId?: string
  variable?: string
  binding?: { providerId: string; variableId: string }
  brandRole?: string
}

function mediaReferenceKey(ref: MediaReference): string | null {
  if (typeof ref.literal === 'string') return `lit:${ref.literal}`
  if (ref.library) return `lib:${ref.library.projectId}/${ref.library.relPath}`
  if (ref.swatchId) return `sw:${ref.swatchId}`
  if (ref.variable) return `var:${ref.variable}`
  return ref.binding ? `bind:${ref.binding.providerId}/${ref.binding.variableId}` : null
}
function liveReferenceKey(ref: MediaReference): string | null {
  if (typeof ref.literal === 'object') return `live:${ref.literal.protocol}:${ref.literal.source}`
  if (ref.swatchId) return `live-swatch:${ref.swatchId}`
  if (ref.variable) return `live-var:${ref.variable}`
  if (ref.binding) return `live-bind:${ref.binding.providerId}/${ref.binding.variableId}`
  return ref.brandRole ? `live-role:${ref.brandRole}` : null
}

/** Names what a video fill plays, whichever fill and slide it lies on. */
export function mediaKeyOf({ video }: Fill): string | null {
  if (!video) return null
  if (video.liveInput) return `live:${video.liveInput.protocol}:${video.liveInput.source}`
  if (video.source?.kind === 'live-input') return liveReferenceKey((video.source.ref ?? {}) as MediaReference)
  const reference = video.assetRef && mediaReferenceKey(video.assetRef as MediaReference)
  if (reference) return reference
  if (video.assetHash) return `hash:${video.assetHash}`
  return video.src ? `src:${video.src}` : null
}

export const collectVideoFills = (layers: readonly Layer[]): VideoFillEntry[] =>
  layers.flatMap((layer) =>
    paintFills(layer)
      .filter((fill) => fill.type === 'video' && fill.visible)
      .map((fill) => ({ layerId: layer.id, fillId: fill.id, mediaKey: mediaKeyOf(fill), fill })),
  )

export const liveKeysOf = (entries: readonly VideoFillEntry[]): ReadonlySet<string> =>
  new Set(entries.map(({ mediaKey }) => mediaKey).filter((key) => key !== null && key.startsWith('live')) as string[])

/** Keeps what plays on playing, starts what is new from its beginning, and tells the players what is on screen. */
export function continueMedia(scene: SubScene, layers: readonly Layer[]): void {
  const { video } = rendererPorts
  const entries = collectVideoFills(layers)
  syncLiveInputs(scene, liveKeysOf(entries))
  if (layers.length) {
    if (scene.media.prevLayerIds) handOver(scene, layers, entries)
    remember(scene, layers, entries)
  }
  keepStarted(scene, entries)
  scene.media.entries = entries
  video.setPinnedFills(scene.videoPinOwner, shownFillIds(scene))
}

const shownFillIds = ({ media, transition }: SubScene): ReadonlySet<string> =>
  new Set([...media.entries.map((entry) => entry.fillId), ...transition.carryVideoFillIds])

/** What stays on the slide is started only once: a rebuild must not start what was paused. */
function keepStarted({ media }: SubScene, entries: readonly VideoFillEntry[]): void {
  const kept = entries.filter(({ fillId, mediaKey }) => media.started.get(fillId) === mediaKey)
  media.started = new Map(kept.map(({ fillId, mediaKey }) => [fillId, mediaKey]))
  media.waiting.clear()
}

/** Once the slide is painted: its clips start with their first frame, and those of the slide before fall silent. */
export function startShownMedia(scene: SubScene): void {
  const { video } = rendererPorts
  const { waiting, started, entries } = scene.media
  for (const { fillId, mediaKey } of entries) {
    if (!waiting.delete(fillId) || started.has(fillId)) continue
    started.set(fillId, mediaKey)
    video.play(fillId)
  }
  video.setOnGlassFills(scene.videoPinOwner, shownFillIds(scene))
}

function handOver(scene: SubScene, layers: readonly Layer[], entries: readonly VideoFillEntry[]): void {
  const { video } = rendererPorts
  const { prevLayerIds, prevVideoFillByMedia, started } = scene.media
  const sameSlide = layers.some((layer) => prevLayerIds!.has(layer.id))
  for (const { fillId, mediaKey, fill } of entries) {
    const before = mediaKey ? prevVideoFillByMedia.get(mediaKey) : undefined
    const goesOn = before && before !== fillId && video.reassignFill(before, fillId)
    if (goesOn && started.has(before)) started.set(fillId, mediaKey)
    if (!before && !sameSlide && !video.resolveResidentFillId(fill)) video.seek(fillId, fill.video?.startTime ?? 0)
  }
}

function remember(scene: SubScene, layers: readonly Layer[], entries: readonly VideoFillEntry[]): void {
  const keyed = entries.filter((entry) => entry.mediaKey !== null)
  const layerIdsByMedia = new Map<string, string[]>()
  for (const { mediaKey, layerId } of keyed)
    layerIdsByMedia.set(mediaKey!, [...(layerIdsByMedia.get(mediaKey!) ?? []), layerId])
  scene.media.prevLayerIds = new Set(layers.map((layer) => layer.id))
  scene.media.prevVideoFillByMedia = new Map(keyed.map((entry) => [entry.mediaKey!, entry.fillId]))
  scene.media.prevVideoLayerIdsByMedia = layerIdsByMedia
}

/** Live inputs stay open while a scene shows them or carries them through a change. */
export function syncLiveInputs(scene: SubScene, keys: ReadonlySet<string>): void {
  const { liveInputs } = rendererPorts
  const carried = scene.transition.carryLiveInputKeys
  for (const key of keys) if (!scene.media.liveInputKeys.has(key)) liveInputs.retain(key, scene.videoPinOwner)
  for (const key of scene.media.liveInputKeys)
    if (!keys.has(key) && !carried.has(key)) liveInputs.release(key, scene.videoPinOwner)
  scene.media.liveInputKeys = new Set([...keys, ...[...scene.media.liveInputKeys].filter((key) => carried.has(key))])
}

export function forgetMedia(scene: SubScene): void {
  syncLiveInputs(scene, new Set())
  Object.assign(scene.media, createMediaState())
  const { video } = rendererPorts
  video.setPinnedFills(scene.videoPinOwner, new Set())
  video.setOnGlassFills(scene.videoPinOwner, new Set())
}
