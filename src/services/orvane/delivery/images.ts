import type { MediaSource } from '../../../fills/fill.ts'
import { visitMediaSpots } from '../../../model/mediaSpots.ts'
import { inParallel } from '../../app/inParallel.ts'
import { resizeImageToBlob } from '../../projectFolder/assets/resizeImage.ts'
import type { UploadRequest } from '../client/index.ts'
import type { LiveSnapshot } from '../snapshot/records.ts'
import { allLayersOf, listVariants } from '../snapshot/variants.ts'
import {
  isPublicUrl,
  mediaKeyOf,
  mediaNameOf,
  getAssetOrigin,
  readMedia,
  type DeliveryContext,
  type Focus,
} from './context.ts'
import { describeUpload } from './uploader.ts'

export interface MediaProgress {
  onProgress?: (done: number, total: number, failed: number) => void
  onFileState?: (file: { key: string; name: string; state: 'uploading' | 'done' | 'failed'; bytes?: number }) => void
}
export interface ImagesResult {
  snapshot: LiveSnapshot
  /** Names of those that could not be sent. */
  failures: string[]
  resolved: number
  total: number
  deferred: number
}

const tuning = { atOnce: 3, longestSide: 2560, quality: 0.86, worthFromBytes: 150_000 }
const extFromMime: Record<string, string> = {
  'image/png': 'png',
  'image/jpeg': 'jpg',
  'image/webp': 'webp',
  'image/gif': 'gif',
  'image/svg+xml': 'svg',
  'image/avif': 'avif',
}

/** A photo of twenty megabytes must not go to five hundred phones. */
async function smallerAsWebP(blob: Blob): Promise<Blob> {
  if (blob.size < tuning.worthFromBytes || !['image/png', 'image/jpeg'].includes(blob.type)) return blob
  try {
    const bitmap = await createImageBitmap(blob)
    const scale = Math.min(1, tuning.longestSide / Math.max(bitmap.width, bitmap.height))
    const width = Math.max(1, Math.round(bitmap.width * scale))
    const made = await resizeImageToBlob(bitmap, { width, format: 'webp', quality: tuning.quality }).finally(() =>
      bitmap.close(),
    )
    return made.size && made.size < blob.size ? made : blob
  } catch {
    return blob
  }
}

/** By account and asset. Only what is named by its content is remembered: any other file may change. */
const knownUrls = new Map<string, string>()
const knownKeyOf = (media: MediaSource, { account }: DeliveryContext) =>
  media.assetHash || media.src?.startsWith('data:') ? `${account} ${mediaKeyOf(media)}` : ''

type Prepared = { url: string } | { blob: Blob; request: UploadRequest }
async function prepare(media: MediaSource, context: DeliveryContext): Promise<Prepared | null> {
  const url = knownUrls.get(knownKeyOf(media, context)) ?? (await getAssetOrigin(media, context))?.url
  if (url) return { url }
  const stored = await readMedia(media, context)
  if (!stored) return null
  const blob = await smallerAsWebP(stored)
  return { blob, request: await describeUpload(blob, extFromMime[blob.type] ?? 'bin') }
}

/** The snapshot's own records of pictures that have no public address, by their key. */
function collectAssetRefs(snapshot: LiveSnapshot, context: DeliveryContext, focus?: Focus) {
  const byKey = new Map<string, MediaSource[]>()
  let deferred = 0
  for (const { slide, variant, isOverlay } of listVariants(snapshot))
    for (const layer of allLayersOf(variant).filter(({ visible }) => visible !== false))
      visitMediaSpots(layer, (media, { kind, fill }) => {
        const key = mediaKeyOf(media)
        if (kind === 'video' || fill?.visible === false || !key || isPublicUrl(media.src)) return
        if (focus && !isOverlay && !focus.has(slide.id) && !knownUrls.has(knownKeyOf(media, context))) deferred++
        else byKey.set(key, [...(byKey.get(key) ?? []), media])
      })
  return { byKey, deferred }
}

/** A copy whose pictures have public addresses. With a focus only those of its slides are sent now. Never fails. */
export async function uploadSnapshotImages(
  given: LiveSnapshot,
  context: DeliveryContext,
  { focus, onProgress, onFileState }: MediaProgress & { focus?: Focus | undefined } = {},
): Promise<ImagesResult> {
  const snapshot = JSON.parse(JSON.stringify(given)) as LiveSnapshot
  const { byKey, deferred } = collectAssetRefs(snapshot, context, focus)
  const result: ImagesResult = { snapshot, failures: [], resolved: 0, total: byKey.size, deferred }
  const report = () => onProgress?.(result.resolved, result.total, result.failures.length)
  const prepared = new Map<string, Prepared | null>()
  report()
  await inParallel([...byKey], tuning.atOnce, async ([key, [media]]) =>
    prepared.set(key, await prepare(media!, context).catch(() => null)),
  )
  await context.uploader.prefetchUploads(
    [...prepared.values()].flatMap((one) => (one && 'request' in one ? [one.request] : [])),
  )
  const uploadOneAsset = async ([key, holders]: [string, MediaSource[]]) => {
    const [one, name] = [prepared.get(key), await mediaNameOf(holders[0]!, context)]
    onFileState?.({ key, name, state: 'uploading' })
    const url =
      one && ('url' in one ? one.url : await context.uploader.upload(one.request, () => one.blob).catch(() => null))
    if (url) {
      for (const media of holders) media.src = url
      if (knownKeyOf({ ...holders[0], src: key }, context)) knownUrls.set(`${context.account} ${key}`, url)
      result.resolved++
    } else result.failures.push(name)
    onFileState?.({ key, name, state: url ? 'done' : 'failed', bytes: one && 'blob' in one ? one.blob.size : 0 })
    report()
  }
  await inParallel([...byKey], tuning.atOnce, uploadOneAsset)
  return result
}
