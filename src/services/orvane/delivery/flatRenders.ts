import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { readLocal, writeLocal } from '../../app/localValues.ts'
import type { SnapshotLayer } from '../snapshot/records.ts'
import type { DeliveryContext, Focus } from './context.ts'
import { hashOfBytes, uploadBlob, verifiedObjectOf } from './uploader.ts'

export interface FlatJob {
  slideId: string
  layers: readonly Layer[]
  canvasSize: Size
  /** A whole slide, on black. */
  isOpaque?: boolean
  mimeType?: 'image/png'
  /** Of a camera: the same layers look different every time. */
  isMomentary?: boolean
}
export interface FlatRenderer {
  /** The public address of a picture of the layers; null when there is none, or none yet. */
  renderFlat(job: FlatJob): Promise<{ url: string; signature: string } | null>
  /** Pictures left for later, as their slide is out of focus. */
  deferred: number
  /** Slides of which a picture could not be made or sent. */
  failures: string[]
}

const STORAGE_KEY = 'hesk_orvane_flat_renders'
const MOST_REMEMBERED = 1000
const LONGEST_SIDE = 2048
/** By the signature of account and layers. It lasts: next Sunday's countdown is the same. */
let known: Map<string, string> | undefined
const knownRenders = () => (known ??= new Map(readLocal<[string, string][]>(STORAGE_KEY) ?? []))

const MOMENT_LASTS_MS = 10 * 60_000
const moments = new Map<string, { url: string; at: number }>()
function recall(signature: string, isMomentary: boolean): string | undefined {
  const moment = moments.get(signature)
  if (!isMomentary) return knownRenders().get(signature)
  return moment && Date.now() - moment.at < MOMENT_LASTS_MS ? moment.url : undefined
}

function remember(signature: string, url: string, isMomentary: boolean): void {
  if (isMomentary) return void moments.set(signature, { url, at: Date.now() })
  knownRenders().set(signature, url)
  if (!verifiedObjectOf(url)) return
  writeLocal(STORAGE_KEY, [...(readLocal<unknown[]>(STORAGE_KEY) ?? []), [signature, url]].slice(-MOST_REMEMBERED))
}

export function capLongEdge({ width, height }: Size): Size {
  const scale = Math.min(1, LONGEST_SIDE / Math.max(width, height))
  return { width: Math.round(width * scale), height: Math.round(height * scale) }
}

/** A picture is sent as soon as it is drawn: a snapshot never holds one that receivers can't load. */
export function createFlatRenderCache(context: DeliveryContext, focus?: Focus): FlatRenderer {
  const renderer: FlatRenderer = {
    deferred: 0,
    failures: [],
    async renderFlat({ slideId, layers, canvasSize, isOpaque = false, mimeType = 'image/webp', isMomentary = false }) {
      const request = { layers, canvasSize, targetSize: capLongEdge(canvasSize), isOpaque, mimeType }
      const signature = (await hashOfBytes(new TextEncoder().encode(JSON.stringify([context.account, request])))).slice(
        0,
        32,
      )
      const before = recall(signature, isMomentary)
      if (before) return { url: before, signature }
      if (focus && !focus.has(slideId)) {
        renderer.deferred++
        return null
      }
      try {
        const url = await uploadBlob(context.uploader, await context.render(request), mimeType.slice('image/'.length))
        remember(signature, url, isMomentary)
        return { url, signature }
      } catch (error) {
        console.warn('[ov] flat render failed (variant stays native):', error)
        renderer.failures.push(slideId)
        return null
      }
    },
  }
  return renderer
}

const BAKED_LAYER_POSE = { opacity: 1, rotation: 0, scaleX: 1, scaleY: 1 }
/** A picture over the whole canvas, in the place of layers. */
export const pictureLayer = (
  id: string,
  src: string,
  size: Size,
  zIndex: number,
  bakedFrom: string,
): SnapshotLayer => ({
  id,
  type: 'image',
  name: '',
  visible: true,
  locked: true,
  ...BAKED_LAYER_POSE,
  x: 0,
  y: 0,
  ...size,
  zIndex,
  image: { src, fit: 'cover' },
  bakedFrom,
})
