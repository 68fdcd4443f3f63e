import type { Fill, VideoFill } from '../../fills/fill.ts'
import { getLayerContentFrame, isCropped, layerContentToCanvasPoint } from '../../geometry/contentFrame.ts'
import { boundsOfPoints, type Rect } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { paintFills } from '../../renderer/engine/mediaContinuity.ts'
import { movesByItself } from '../../renderer/fills/ownMotion.ts'
import { coversCanvas } from '../opaqueCover.ts'

export type StillReason =
  | 'clip-overlay'
  | 'clip-not-full-bleed'
  | 'generative-fill'
  | 'clip-live-source'
  | 'clip-effects'

/** What a film can make of a slide: a piece of its clip's file, one picture, or a picture for every frame. */
export type SlideVerdict =
  | { kind: 'clip'; layer: Layer; video: VideoFill }
  | { kind: 'still'; reason?: StillReason }
  | { kind: 'moving' }

const isVideo = (fill: Fill) => fill.visible && fill.type === 'video' && Boolean(fill.video)
const movesOnItsOwn = (layer: Layer) =>
  Boolean(layer.motion) ||
  movesByItself(paintFills(layer).filter(({ type }) => type !== 'video')) ||
  [...(layer.shape?.strokes ?? []), ...(layer.frame?.strokes ?? [])].some(({ enabled, flow }) => enabled && flow?.speed)

/** Where the clip's own box lies on its slide, in shares of that; a cropped layer shows a part of it. */
export function clipBoxOn(canvas: Size, layer: Layer): Rect {
  const frame = getLayerContentFrame(layer, canvas)
  const whole = isCropped(layer) ? layer.originalBounds! : layer
  const corners = [layerContentToCanvasPoint(frame, null, 0, 0)]
  corners.push(layerContentToCanvasPoint(frame, null, whole.width, whole.height))
  const box = boundsOfPoints(corners)
  return {
    x: box.x / canvas.width,
    y: box.y / canvas.height,
    width: box.width / canvas.width,
    height: box.height / canvas.height,
  }
}

/** Whatever changes the clip's picture on the slide is lost when its file is cut. */
const isPlain = (layer: Layer, video: VideoFill, canvas: Size) => {
  const { masks, rotation, opacity, blendMode = 'normal', shape, fx } = layer
  const isPlaced = Boolean(video.transform || video.offset || (video.scale ?? 1) !== 1)
  // The whole of it would have to be drawn, however little is seen.
  const box = clipBoxOn(canvas, layer)
  const isHuge = Math.max(box.width, box.height) > 4
  const isShaped = shape ? shape.type !== 'rect' || Boolean(shape.cornerRadius) : false
  return (
    !masks?.length &&
    !rotation &&
    opacity >= 1 &&
    blendMode === 'normal' &&
    !Object.keys(fx ?? {}).length &&
    !isPlaced &&
    !isHuge &&
    !isShaped
  )
}

export function classifySlideForQuickExport(layers: readonly Layer[], canvas: Size): SlideVerdict {
  const visible = layers.filter((layer) => layer.visible !== false)
  const holders = visible.filter((layer) => paintFills(layer).some(isVideo))
  if (!holders.length) return visible.some(movesOnItsOwn) ? { kind: 'moving' } : { kind: 'still' }
  if (visible.length > 1) return { kind: 'still', reason: 'clip-overlay' }
  const [layer] = holders as [Layer]
  if (!coversCanvas(layer, canvas)) return { kind: 'still', reason: 'clip-not-full-bleed' }
  const fills = paintFills(layer)
  const video = fills.find(isVideo)!.video!
  if (video.source?.kind === 'generative') return { kind: 'still', reason: 'generative-fill' }
  if (video.source?.kind === 'live-input' || video.liveInput) return { kind: 'still', reason: 'clip-live-source' }
  const isCut = fills.length === 1 && !video.chromaKey && video.src && isPlain(layer, video, canvas)
  return isCut ? { kind: 'clip', layer, video } : { kind: 'still', reason: 'clip-effects' }
}
