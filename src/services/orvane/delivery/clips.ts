import type { MediaSource } from '../../../fills/fill.ts'
import { formatSize } from '../../app/amountTexts.ts'
import { isPublicAndPlayable } from '../../transcode/videoWarnings.ts'
import type { ReceiverKind } from '../snapshot/records.ts'
import {
  isPublicUrl,
  mediaKeyOf,
  mediaNameOf,
  getAssetOrigin,
  reachPackUpgrade,
  readMedia,
  type DeliveryContext,
} from './context.ts'
import { ensurePhoneRendition } from './phoneRendition.ts'
import { hashOfBytes } from './uploader.ts'

/** As sizes are written everywhere. */
const MEGABYTE = 1_000_000
const MAX_SESSION_VIDEO_BYTES = 512 * MEGABYTE
const MAX_PHONE_VIDEO_BYTES = 50 * MEGABYTE
const MOST_ATTEMPTS = 3
const containers: Record<string, string> = { 'video/mp4': 'mp4', 'video/quicktime': 'mov', 'video/webm': 'webm' }

type Outcome =
  | { state: 'preparing' }
  | { state: 'uploading'; sent: number; total: number }
  | { state: 'done'; url: string; bytes?: number; upgrade4k?: { url: string; bytes?: number } }
  | { state: 'too-large'; bytes: number }
  | { state: 'not-sent'; retryable?: true }
export type ClipState = Outcome & { name: string }

const states = new Map<string, ClipState>()
const underWay = new Map<string, Promise<void>>()
const attempts = new Map<string, number>()
const keyOf = (clip: MediaSource, receiver: ReceiverKind, { account }: DeliveryContext) =>
  `${account} ${receiver} ${mediaKeyOf(clip)}`

/** What failed gets new attempts. What has arrived stays: the storage outlives a session. */
export function retryFailedClips(): void {
  attempts.clear()
  for (const [key, { state }] of states) if (state !== 'done' && !underWay.has(key)) states.delete(key)
}

interface Sendable {
  type: string
  size: number
  hash: () => Promise<string>
  getBlob: () => Promise<Blob>
}
/** A clip in a project is measured and hashed by the host, and read only when the service lacks it. */
async function findSendable(
  clip: MediaSource,
  receiver: ReceiverKind,
  context: DeliveryContext,
): Promise<Sendable | null> {
  const { assets } = context
  const own = clip.assetHash ? await assets?.getAssetEntry(clip.assetHash) : null
  const forPhones = own && receiver === 'phone' ? await ensurePhoneRendition(assets!, own.hash) : null
  const hash = forPhones ?? own?.renditions?.h264 ?? (own?.compressed === false ? null : own?.hash)
  if (own && !hash) return null
  const [entry, path] = hash ? [await assets!.getAssetEntry(hash), await assets!.getAssetFilePath(hash)] : []
  const getBlob = async () => (await readMedia(hash ? { assetHash: hash } : clip, context)) ?? new Blob()
  const hashBlob = async (blob: Blob) => hashOfBytes(await blob.arrayBuffer())
  if (entry && path) {
    const ofHost = async () => (await globalThis.desktopAPI?.fs.sha256File(path))?.hex ?? hashBlob(await getBlob())
    return { type: entry.mimeType, size: entry.fileSize, hash: ofHost, getBlob }
  }
  const blob = await getBlob()
  return blob.size ? { type: blob.type, size: blob.size, hash: () => hashBlob(blob), getBlob: async () => blob } : null
}

async function deliverRuntimeVideo(
  clip: MediaSource,
  receiver: ReceiverKind,
  context: DeliveryContext,
  report: (outcome: Outcome) => void,
): Promise<Outcome> {
  const origin = await getAssetOrigin(clip, context)
  const ofPack = origin && isPublicAndPlayable(origin.url) ? { state: 'done' as const, ...origin } : null
  if (ofPack && receiver === 'tv') {
    const upgrade4k = await reachPackUpgrade(clip)
    return { ...ofPack, ...(isPublicAndPlayable(upgrade4k?.url) && { upgrade4k: upgrade4k! }) }
  }
  if (ofPack && !(clip.assetHash && ofPack.bytes! > MAX_PHONE_VIDEO_BYTES)) return ofPack
  const file = await findSendable(clip, receiver, context)
  // Worth an upload only where there is a small copy.
  if (ofPack && !(file && file.size <= MAX_PHONE_VIDEO_BYTES)) return ofPack
  if (file && file.size > MAX_SESSION_VIDEO_BYTES) return { state: 'too-large', bytes: file.size }
  const ext = containers[file?.type ?? '']
  if (!file || !ext) return { state: 'not-sent' }
  report({ state: 'uploading', sent: 0, total: file.size })
  const request = { contentHash: await file.hash(), ext, contentType: file.type, byteSize: file.size }
  const url = await context.uploader.upload(request, file.getBlob, (sent, total) =>
    report({ state: 'uploading', sent, total }),
  )
  return { state: 'done', url, bytes: file.size }
}

/** Starts a clip on its way unless it is there, is going, or can't go. Nobody has to wait for the answer. */
export function ensureReceiverVideoDelivery(
  given: MediaSource,
  context: DeliveryContext,
  receiver: ReceiverKind = 'tv',
) {
  const clip = { ...given }
  const key = keyOf(clip, receiver, context)
  const known = states.get(key)
  const mayRetry = known?.state === 'not-sent' && known.retryable && attempts.get(key)! < MOST_ATTEMPTS
  if (underWay.has(key) || (known && !mayRetry) || !mediaKeyOf(clip) || isPublicUrl(clip.src)) return underWay.get(key)
  attempts.set(key, (attempts.get(key) ?? 0) + 1)
  const deliver = async () => {
    const name = await mediaNameOf(clip, context).catch(() => 'Clip')
    const report = (outcome: Outcome) => {
      states.set(key, { ...outcome, name })
      context.onClipChange?.(outcome.state === 'done')
    }
    report({ state: 'preparing' })
    const outcome = await deliverRuntimeVideo(clip, receiver, context, report).catch((error: unknown): Outcome => {
      console.warn('[ov] runtime video delivery failed for', name, error)
      return { state: 'not-sent', retryable: true }
    })
    underWay.delete(key)
    report(outcome)
  }
  underWay.set(key, deliver())
  return underWay.get(key)
}
export const runtimeVideoUploadState = (clip: MediaSource, receiver: ReceiverKind, context: DeliveryContext) =>
  states.get(keyOf(clip, receiver, context))
export const settleRuntimeVideoUploads = (): Promise<void> => Promise.all(underWay.values()).then(() => {})

/** A clip that has arrived may still be too large to load over a phone's connection. */
function phoneVideoDisposition({ url, bytes }: { url: string; bytes?: number }): { url?: string; reason?: string } {
  if (bytes === undefined) return { reason: 'the file size could not be determined' }
  if (bytes <= MAX_PHONE_VIDEO_BYTES) return { url }
  return { reason: `over the ${formatSize(MAX_PHONE_VIDEO_BYTES)} phone limit (${formatSize(bytes)})` }
}

/** The address at which a receiver can play the clip now. Without one, the reason, unless it is still on its way. */
export function videoDisposition(
  clip: MediaSource,
  receiver: ReceiverKind,
  context: DeliveryContext,
  { prefers4K = false } = {},
): { url?: string; reason?: string } {
  if (isPublicUrl(clip.src))
    return isPublicAndPlayable(clip.src)
      ? { url: clip.src }
      : { reason: 'the source is public but not in a container this receiver can play' }
  const known = runtimeVideoUploadState(clip, receiver, context)
  void ensureReceiverVideoDelivery(clip, context, receiver)
  if (known?.state === 'too-large')
    return { reason: `over the ${formatSize(MAX_SESSION_VIDEO_BYTES)} session limit (${formatSize(known.bytes)})` }
  if (known?.state === 'not-sent')
    return { reason: 'the clip could not be sent (an unsupported format or a failed upload)' }
  if (known?.state !== 'done') return {}
  return receiver === 'tv' ? { url: (prefers4K && known.upgrade4k?.url) || known.url } : phoneVideoDisposition(known)
}

export interface RuntimeVideoStatus {
  tooLarge: string[]
  notSent: string[]
  preparing: number
  uploading: number
  percent: number
}
export function runtimeVideoStatus(): RuntimeVideoStatus {
  const all = [...states.values()]
  const names = (wanted: string) => [...new Set(all.filter(({ state }) => state === wanted).map(({ name }) => name))]
  const uploads = all.filter((one) => one.state === 'uploading')
  const sum = (field: 'sent' | 'total') => uploads.reduce((bytes, one) => bytes + one[field], 0)
  return {
    tooLarge: names('too-large'),
    notSent: names('not-sent'),
    preparing: names('preparing').length,
    uploading: uploads.length,
    percent: Math.round((100 * sum('sent')) / (sum('total') || 1)),
  }
}
