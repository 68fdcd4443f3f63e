import type { ResolverContext } from '../fills/resolveValue.ts'
import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import { toDataUrl } from '../services/projectFolder/storage/dataUrl.ts'
import { withPosterStills } from './posterStills.ts'
import { previewPorts, type StillRequest } from './previewPorts.ts'
import { enqueueThumbnailRender } from './renderQueue.ts'
import { bytesOf } from './stillFiles.ts'
import { whenIdle } from './whenIdle.ts'

interface Background {
  backgroundColor?: string
  backgroundUrl?: string
}
type DisplayOptions = Omit<StillRequest, 'layers' | 'canvasSize' | 'targetSize'>
export interface ThumbnailOptions extends Background {
  size?: keyof typeof boxes
  format?: 'webp' | 'png' | 'jpeg' | 'jpg'
  /** 0 to 1. */
  quality?: number
  backgroundEnabled?: boolean
  resolverCtx?: ResolverContext
  /** Whose media the layers show, when it is not the open project. */
  sourceProjectPath?: string
}
export interface ThumbnailItem extends Background {
  slideId: string
  variantKey: string
  layers: readonly Layer[]
  canvasSize: Size
}
type Priority = 'high' | 'normal' | 'low'
interface ThumbnailJob extends ThumbnailItem {
  priority: Priority
  resolve: (dataUrl: string) => void
  reject: (error: Error) => void
}

const boxes = {
  small: { width: 160, height: 120 },
  medium: { width: 320, height: 240 },
  large: { width: 640, height: 480 },
}
function fitInto(canvas: Size, box: Size): Size {
  const scale = Math.min(box.width / canvas.width, box.height / canvas.height)
  const side = (length: number) => Math.max(1, Math.round(length * scale))
  return { width: side(canvas.width), height: side(canvas.height) }
}

/**
 * Pictures of any layer list, for whoever has no slide of an open file to ask `slideStills` about. Each takes its turn
 * in `enqueueThumbnailRender` by itself: called from a job of that queue, it would wait for ever.
 */
export class ThumbnailGenerator {
  private queue: ThumbnailJob[] = []
  private isProcessing = false

  async renderDisplayResBlob(
    layers: readonly Layer[],
    canvasSize: Size,
    targetSize: Size,
    { backgroundColor, backgroundUrl, ...options }: DisplayOptions = {},
  ): Promise<Blob> {
    const request = {
      layers: await withPosterStills(layers, options.sourceProjectPath, options.resolverCtx),
      canvasSize,
      targetSize,
      quality: 0.9,
      backgroundEnabled: true,
      ...(backgroundColor && { backgroundColor }),
      ...(backgroundUrl && { backgroundUrl }),
      ...options,
    }
    return enqueueThumbnailRender(() => previewPorts.render(request))
  }

  /** A data URL. */
  async generateNow(layers: readonly Layer[], canvasSize: Size, options: ThumbnailOptions = {}): Promise<string> {
    const { size = 'large', format = 'webp', quality = 0.85, ...look } = options
    const mimeType = format === 'webp' || format === 'png' ? `image/${format}` : 'image/jpeg'
    const targetSize = fitInto(canvasSize, boxes[size])
    const image = await this.renderDisplayResBlob(layers, canvasSize, targetSize, { ...look, mimeType, quality })
    return toDataUrl(await bytesOf(image), mimeType)
  }
  private draw = ({ layers, canvasSize, backgroundColor, backgroundUrl }: ThumbnailItem) =>
    this.generateNow(layers, canvasSize, { backgroundColor, backgroundUrl })

  /** Drawn in idle time; the newest wish first, but for the low ones. One that is cancelled fails with "Cancelled". */
  queueThumbnail(
    slideId: string,
    variantKey: string,
    layers: readonly Layer[],
    canvasSize: Size,
    { priority = 'normal', ...background }: Background & { priority?: Priority } = {},
  ): Promise<string> {
    const item = { slideId, variantKey, ...structuredClone({ layers, canvasSize }), ...background }
    const urgent = this.queue.filter((job) => job.priority === 'high').length
    const place = { high: 0, normal: urgent, low: this.queue.length }[priority]
    return new Promise((resolve, reject) => {
      this.queue.splice(place, 0, { ...item, priority, resolve, reject })
      this.scheduleProcessing()
    })
  }
  private scheduleProcessing(): void {
    if (!this.isProcessing) void this.processQueue()
  }
  private async processQueue(): Promise<void> {
    this.isProcessing = true
    while (this.queue.length) {
      await whenIdle()
      const job = this.queue.shift()
      if (!job) break
      await this.draw(job).then(job.resolve, (error: unknown) => {
        console.error('[ThumbnailGenerator] Job failed:', `${job.slideId}-${job.variantKey}`, error)
        job.reject(error instanceof Error ? error : new Error('Unknown error'))
      })
    }
    this.isProcessing = false
  }

  private cancel(isMeant: (job: ThumbnailJob) => boolean): void {
    for (const job of this.queue.filter(isMeant)) job.reject(new Error('Cancelled'))
    this.queue = this.queue.filter((job) => !isMeant(job))
  }
  cancelForSlide = (slideId: string): void => this.cancel((job) => job.slideId === slideId)
  cancelAll = (): void => this.cancel(() => true)
  getQueueStatus = () => ({ pending: this.queue.length, isProcessing: this.isProcessing })

  /** By "<slide>-<variant>"; one that fails is left out. */
  async generateBatch(items: readonly ThumbnailItem[], onProgress?: (done: number, total: number) => void) {
    const pictures = new Map<string, string>()
    for (const [index, item] of items.entries()) {
      try {
        pictures.set(`${item.slideId}-${item.variantKey}`, await this.draw(item))
      } catch (error) {
        console.error('[ThumbnailGenerator] Batch item failed:', item.slideId, error)
      }
      onProgress?.(index + 1, items.length)
    }
    return pictures
  }
}

let generator: ThumbnailGenerator | undefined
export const getThumbnailGenerator = (): ThumbnailGenerator => (generator ??= new ThumbnailGenerator())
