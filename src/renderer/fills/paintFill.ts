import { Sprite, type Container } from 'pixi.js'
import type { Fill, MediaSource } from '../../fills/fill.ts'
import type { BuildContext } from '../engine/types.ts'
import { destroyNode, own } from '../gpu/ownership.ts'
import { fillOutline, type FillBox } from './fillBox.ts'
import { createFillGradient } from './gradient.ts'
import { showImage } from './imageDecode.ts'
import { createImageFill } from './imageFill.ts'
import { inTime } from './lateMedia.ts'
import { resolveFillMediaUrl } from './mediaAddress.ts'
import type { Painted } from './mediaNode.ts'
import { colorResolver, type PaintJob } from './paintJob.ts'
import { buildRepeatPattern } from './repeatPattern.ts'
import { resolveRepeatSpec, type Stamp } from './repeatSpec.ts'
import { createVideoFill } from './videoFill.ts'

type Painter = (job: PaintJob, fill: Fill) => Painted | null | Promise<Painted | null>

const createColorFill: Painter = (job, { colorRef, color = '#ffffff' }) => ({
  node: fillOutline(job.box, colorResolver(job)(colorRef, color)),
  covers: true,
})

const createGradientFill: Painter = (job, { gradient }) => {
  if (!gradient?.colorStops?.length) return null
  const resolve = colorResolver(job)
  const stops = gradient.colorStops.map((stop) => ({ ...stop, color: resolve(stop.colorRef, stop.color) }))
  const paint = createFillGradient(gradient, job.box.width, job.box.height, stops)
  const node = fillOutline(job.box, paint)
  own(node, paint.texture)
  const isThin = stops.map(({ opacity }) => (opacity ?? 1) < 0.5)
  // One that is faint all over is a tint, not a cut-out.
  return { node, covers: isThin.every((thin) => thin === isThin[0]) }
}

async function loadStamp({ ctx }: PaintJob, media: MediaSource): Promise<Stamp | null> {
  const url = await resolveFillMediaUrl(ctx, media)
  if (!url) return null
  const loading = showImage(url, { width: 1024, height: 1024 }, (texture) => new Sprite(texture))
  const picture = await inTime(ctx, loading, destroyNode)
  if (!picture) return null
  const { width, height } = picture.texture
  const source = picture.texture.source.resource as CanvasImageSource
  // Only its pixels are needed, and they outlive it.
  destroyNode(picture)
  return { source, width, height }
}

const createRepeatFill: Painter = async (job, fill) => {
  const source = fill.repeat?.source
  const stamp = source?.kind === 'media' ? await loadStamp(job, source) : null
  // Else stripes would stand in for a picture that is missing or late.
  if (source?.kind === 'media' && !stamp) return null
  const spec = resolveRepeatSpec(fill, colorResolver(job), stamp)
  if (!spec) return null
  const pattern = buildRepeatPattern(spec, job.box, job.ctx.scale)
  const node = fillOutline(job.box, pattern)
  own(node, pattern.texture)
  return { node, covers: false }
}

const painters: Record<string, Painter> = {
  color: createColorFill,
  gradient: createGradientFill,
  repeat: createRepeatFill,
  image: createImageFill,
  video: createVideoFill,
}

const isAbortedLoad = (error: unknown) => error instanceof DOMException && error.name === 'AbortError'

/** One that can't be painted is left out: the rest of the stack still shows. */
export async function paintFill(job: PaintJob, fill: Fill): Promise<Painted | null> {
  try {
    return (await painters[fill.type]?.(job, fill)) ?? null
  } catch (error) {
    if (!isAbortedLoad(error)) console.error(`[FillCompositor] Error loading ${fill.type} fill:`, error)
    return null
  }
}

/**
 * What a single fill paints into a box, without its opacity and blend mode. The node owns what it is made of. Null for
 * effect rows, and for media that can't be shown.
 */
export async function createFillDisplay(
  ctx: BuildContext,
  fill: Fill,
  box: FillBox,
  stillT?: number,
): Promise<Container | null> {
  const painted = await paintFill({ ctx, box, missingFit: 'cover', stillT }, fill)
  painted?.settle?.()
  return painted?.node ?? null
}
