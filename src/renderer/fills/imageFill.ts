import type { Texture } from 'pixi.js'
import type { Fill, ImageFill } from '../../fills/fill.ts'
import { loadBackupPicture, loadSlidePicture } from '../engine/slideRenders.ts'
import { destroyNode } from '../gpu/ownership.ts'
import { rendererPorts, type SlideRef } from '../ports.ts'
import { isOpaqueImage, showImage, type DecodeBounds } from './imageDecode.ts'
import { buildAgain, inTime } from './lateMedia.ts'
import { resolveFillMediaUrl, proxyAddress } from './mediaAddress.ts'
import { placeInBox, type Painted } from './mediaNode.ts'
import type { PaintJob } from './paintJob.ts'
import { formatIdOfSize } from '../../model/canvasFormats.ts'

interface Source {
  url: string
  revision?: number
}
interface SlideRender extends Partial<SlideRef> {
  fit?: string
  /** An address or a medium's key, in a literal. */
  backupMediaRef?: unknown
}

function slideBehind({ ctx }: PaintJob, reference: unknown): SlideRender {
  const { literal, ...direct } = (reference ?? {}) as { literal?: SlideRender } & SlideRender
  if (literal || direct.slideId) return literal ?? direct
  return (rendererPorts.values.resolve(reference, ctx.resolver, ctx.resolveScope) ?? {}) as SlideRender
}

/** The stored picture of another slide, or what stands in for it. */
async function slidePicture({ ctx }: PaintJob, slide: SlideRender): Promise<Source | null> {
  const { fileId, slideId, formatId = formatIdOfSize(ctx.slideSize), backupMediaRef } = slide
  const stored = fileId && slideId ? await loadSlidePicture({ fileId, slideId, formatId }, () => buildAgain(ctx)) : null
  const url = stored ? null : await loadBackupPicture(backupMediaRef, ctx.sourceProjectPath)
  return stored ?? (url ? { url } : null)
}

/** The pixels that the picture needs to be sharp. */
function wantedPixels({ ctx, box }: PaintJob, { scale = 1, transform }: ImageFill): DecodeBounds {
  if (transform) return ctx.scale * Math.max(transform.scale ?? 1, transform.scaleX ?? 0, transform.scaleY ?? 0)
  const zoom = ctx.scale * Math.max(1, scale)
  const { width, height } = box.media ?? box
  return { width: width * zoom, height: height * zoom }
}

async function paintPicture(job: PaintJob, { url, revision }: Source, image: ImageFill): Promise<Painted | null> {
  let covers = false
  const draw = (texture: Texture) => {
    const painted = placeInBox(texture, job.box, image, job.missingFit)
    covers = painted.covers && isOpaqueImage(texture)
    return painted.node
  }
  const loading = showImage(url, wantedPixels(job, image), draw, { revision })
  const warn = () => console.warn('[FillCompositor] Failed to load image texture', url.slice(0, 80))
  // One that is only late is drawn when it comes.
  loading.then((node) => node ?? warn(), warn)
  const node = await inTime(job.ctx, loading, destroyNode)
  if (!node) job.ctx.claims.latePaint = job.ctx.claims.late
  return node && { node, covers }
}

export async function createImageFill(job: PaintJob, { image }: Fill): Promise<Painted | null> {
  if (image?.source?.kind === 'slide-render') {
    const slide = slideBehind(job, image.source.ref)
    const source = await slidePicture(job, slide)
    return source && paintPicture(job, source, { fit: slide.fit })
  }
  const url = image && (await resolveFillMediaUrl(job.ctx, image))
  if (!url) {
    console.warn('[FillCompositor] Image fill missing src')
    return null
  }
  return paintPicture(job, { url: await proxyAddress(job.ctx, url, image) }, image)
}
