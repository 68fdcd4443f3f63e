import type { Fill, VideoFill } from '../../fills/fill.ts'
import { getLayerFills, mapLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import type { StoreSlide } from '../../model/records.ts'
import { mapSlideLayers } from '../../model/variantLayers.ts'

/** The video that gives a slide its length. Times are seconds of its file. */
export interface SlideClip {
  layerId: string
  fillId: string
  /** Of its file, under which that file's length is known. */
  key: string
  src: string
  startTime: number
  endTime: number | undefined
  rate: number
}

/** A loop behind the words is no clip: it has no end. */
const isClip = ({ type, visible, video }: Fill) =>
  type === 'video' &&
  visible !== false &&
  Boolean(video?.src) &&
  !video!.source &&
  !['loop', 'bounce', undefined].includes(video!.playbackMode)

export function clipOfLayers(layers: readonly Layer[]): SlideClip | null {
  const layer = layers.find((one) => one.visible !== false && getLayerFills(one).some(isClip))
  if (!layer) return null
  const { id: fillId, video } = getLayerFills(layer).find(isClip)!
  const { src = '', assetHash, startTime = 0, endTime, playbackRate } = video!
  return { layerId: layer.id, fillId, key: assetHash ?? src, src, startTime, endTime, rate: playbackRate || 1 }
}

export function clipLengthOfLayers(
  layers: readonly Layer[],
  fileSeconds: Readonly<Record<string, number>> = {},
): number | null {
  const clip = clipOfLayers(layers)
  const end = clip && (clip.endTime ?? fileSeconds[clip.key])
  return end ? Math.round(((end - clip.startTime) * 1000) / clip.rate) : null
}

const mapClips = (slide: StoreSlide, change: (video: VideoFill) => VideoFill): StoreSlide =>
  !clipOfLayers(slide.layers)
    ? slide
    : mapSlideLayers(slide, (layer) =>
        mapLayerFills(layer, (fill) => (isClip(fill) ? { ...fill, video: change(fill.video!) } : fill)),
      )

/** Where a clip is split, its picture goes on. */
export const withoutClipFade = (slide: StoreSlide, side: 'fadeIn' | 'fadeOut'): StoreSlide =>
  mapClips(slide, (video) => (video[side] ? { ...video, [side]: 0 } : video))

/** Its points by milliseconds on the timeline, counted from its present in point; in every variant. */
export const withClipPoints = (slide: StoreSlide, inMs: number, outMs: number): StoreSlide =>
  mapClips(slide, ({ posterTime, ...video }) => {
    const { startTime = 0, playbackRate } = video
    const at = (ms: number) => Math.max(0, Math.round(startTime * 1000 + ms * (playbackRate || 1)) / 1000)
    const trim = { startTime: at(inMs), endTime: at(outMs) }
    // A frame that was cut off stands for this part no longer.
    const hasPoster = posterTime !== undefined && posterTime >= trim.startTime && posterTime <= trim.endTime
    return { ...video, ...trim, ...(hasPoster && { posterTime }) }
  })
