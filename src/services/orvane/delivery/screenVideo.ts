import type { VideoFill } from '../../../fills/fill.ts'
import { needsTvBake, tvBakeIsFaded, type ClipEdit } from '../../../fills/videoBakeEdit.ts'
import { mapLayerFills } from '../../../layers/fillLists.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { classifyVideoVariant } from '../../packs/video/videoPackLayout.ts'
import { ensureTvBakedVideo, knownTvBakedVideo } from '../../transcode/tvBakedClipEdits.ts'
import { isLiveInputFill } from '../snapshot/adaptation.ts'
import { videoRefsOnLayer } from '../snapshot/fidelity.ts'
import type { LiveSnapshot, SnapshotLayer } from '../snapshot/records.ts'
import { canvasOf, mapVariantsInTurn, withWarnings } from '../snapshot/variants.ts'
import { videoDisposition } from './clips.ts'
import type { DeliveryContext } from './context.ts'
import { pictureLayer, type FlatRenderer } from './flatRenders.ts'

export function clipEditOf(clip: VideoFill, { flipX, flipY }: Layer): ClipEdit {
  const { startTime, endTime, playbackRate, fadeIn, fadeOut, playbackMode } = clip
  return {
    startTime,
    endTime,
    playbackRate,
    fadeIn,
    fadeOut,
    playbackMode,
    ...(flipX && { flipX }),
    ...(flipY && { flipY }),
  }
}

/** Where the clip lies with its edit burnt in. Without an address it is being made. */
function resolveTvBake(sourceHash: string, edit: ClipEdit, context: DeliveryContext): string | null {
  const url = knownTvBakedVideo(sourceHash, edit, context)
  if (!url && context.assets) void ensureTvBakedVideo(sourceHash, edit, context.assets, context)
  return url
}

/** A television plays a plain file. True when the clip now has its edit burnt in. */
function takeBakedEdit(clip: VideoFill, edit: ClipEdit, context: DeliveryContext): boolean {
  const url = clip.assetHash && context.assets ? resolveTvBake(clip.assetHash, edit, context) : null
  if (!url) return false
  const fades = tvBakeIsFaded(edit) && { fadeIn: undefined, fadeOut: undefined }
  Object.assign(clip, { src: url, startTime: undefined, endTime: undefined, playbackRate: undefined, ...fades })
  return true
}

/** The address of each clip for a screen of that size; null while one of them has none. */
function resolveRuntimeVideoRefs(
  clips: readonly VideoFill[],
  canvasSize: Size,
  context: DeliveryContext,
): string[] | null {
  const wanted = { prefers4K: classifyVideoVariant(canvasSize) === '4K' }
  const urls = clips.map((video) =>
    isLiveInputFill({ video }) ? undefined : videoDisposition(video, 'tv', context, wanted).url,
  )
  return urls.every(Boolean) ? (urls as string[]) : null
}

/** A copy whose clips a screen can load; null while one of them has not arrived. */
function playableCopy(
  given: Layer,
  canvasSize: Size,
  context: DeliveryContext,
  warnUnedited: () => void,
): Layer | null {
  const layer = structuredClone(given)
  const clips = videoRefsOnLayer(layer)
  const urls = resolveRuntimeVideoRefs(clips, canvasSize, context)
  if (!urls) return null
  const baked = clips.map((clip, index) => {
    const edit = clipEditOf(clip, given)
    clip.src = urls[index]!
    if (needsTvBake(edit) && !clip.assetHash) warnUnedited()
    return needsTvBake(edit) && takeBakedEdit(clip, edit, context)
  })
  return baked.every(Boolean) ? { ...layer, flipX: undefined, flipY: undefined } : layer
}

const unplayableVideoPlaceholder = (layer: Layer): Layer =>
  mapLayerFills(layer, (fill) =>
    fill.type === 'video' ? { ...fill, type: 'color', color: '#000000', video: undefined } : fill,
  )

interface DegradeOptions {
  screenFormatIds: readonly string[]
  /** Their clips become pictures whether they could play or not. */
  stillFormatIds: readonly string[]
  renderer: FlatRenderer
  context: DeliveryContext
}
async function withPicture(
  layer: SnapshotLayer,
  slideId: string,
  canvasSize: Size,
  { renderer, context }: DegradeOptions,
): Promise<SnapshotLayer> {
  // In a group or frame a layer keeps its place and its clipping, so only its clips give way.
  if (layer.parentId) return context.withStills(layer).catch(() => layer)
  const isMomentary = videoRefsOnLayer(layer).some((video) => isLiveInputFill({ video }))
  const poster = await renderer.renderFlat({ slideId, layers: [layer], canvasSize, isMomentary })
  if (!poster) return layer
  const picture = pictureLayer(`${layer.id}-poster`, poster.url, canvasSize, layer.zIndex ?? 0, layer.id)
  return { ...picture, tier: layer.tier }
}

/** On a screen every clip plays as it was sent, or stands as a picture until it has arrived, or is black. */
export async function degradeRuntimeVideoLayers(
  snapshot: LiveSnapshot,
  options: DegradeOptions,
): Promise<LiveSnapshot> {
  const { screenFormatIds, stillFormatIds, context } = options
  const warnings: string[] = []
  const degraded = await mapVariantsInTurn(snapshot, async ({ slide, formatId, variant }) => {
    const isStill = stillFormatIds.includes(formatId)
    if (!isStill && (!screenFormatIds.includes(formatId) || formatId === snapshot.phoneFormatId)) return variant
    const canvasSize = canvasOf(snapshot, formatId)
    const degrade = async (layer: SnapshotLayer): Promise<SnapshotLayer> => {
      if (layer.visible === false || !videoRefsOnLayer(layer).length) return layer
      const warnUnedited = () =>
        warnings.push(
          `tv-bake-not-available: slide ${slide.id} layer ${layer.id} — no local source to bake (a pack/library clip); plays unedited`,
        )
      const playable = !isStill && playableCopy(layer, canvasSize, context, warnUnedited)
      if (playable) return playable
      const still = await withPicture(layer, slide.id, canvasSize, options)
      if (!videoRefsOnLayer(still).length) return still
      warnings.push(`video-poster-not-available: slide ${slide.id} layer ${layer.id}`)
      return unplayableVideoPlaceholder(still)
    }
    const layers: SnapshotLayer[] = []
    for (const layer of variant.layers) layers.push(await degrade(layer))
    return layers.some((layer, index) => layer !== variant.layers[index]) ? { ...variant, layers } : variant
  })
  return withWarnings(degraded, warnings)
}
