import { settleTvBakedVideos } from '../../transcode/tvBakedClipEdits.ts'
import { reconcileVideoWarnings } from '../../transcode/videoWarnings.ts'
import { isLiveInputFill } from '../snapshot/adaptation.ts'
import { videoRefsOnLayer } from '../snapshot/fidelity.ts'
import type { LiveSnapshot } from '../snapshot/records.ts'
import { canvasOf, listVariants, variantKeyFor } from '../snapshot/variants.ts'
import { ensureReceiverVideoDelivery, videoDisposition } from './clips.ts'
import type { DeliveryContext, Focus } from './context.ts'
import { createFlatRenderCache, type FlatRenderer } from './flatRenders.ts'
import { deliverRuntimeFonts } from './fonts.ts'
import { uploadSnapshotImages, type ImagesResult, type MediaProgress } from './images.ts'
import { clipEditOf, degradeRuntimeVideoLayers } from './screenVideo.ts'
import { applyDeliveryTiers, withinOriginalsBudget } from './tiers.ts'

export interface MediaOptions extends MediaProgress {
  screenFormatIds: readonly string[]
  stillFormatIds?: readonly string[]
  excludeLanguages?: readonly string[]
  /** Only these slides' pictures are drawn and sent now. */
  focus?: Focus
  /** Else a clip stands as a picture until it has arrived. */
  awaitVideo?: boolean
  /** Only what exists as a file is sent. */
  drawsNothing?: boolean
}
export interface SnapshotMediaResult extends ImagesResult {
  /** Those among the failures that are fonts: the words are there all the same. */
  fontFailures: string[]
  /** Families for which receivers get another's letters. */
  substitutedFonts: string[]
}

async function awaitClipUploads(
  snapshot: LiveSnapshot,
  context: DeliveryContext,
  options: MediaOptions,
): Promise<void> {
  const clips = listVariants(snapshot).flatMap(({ formatId, variant }) => {
    const isPhone = formatId === snapshot.phoneFormatId
    const isPlayed =
      (isPhone || options.screenFormatIds.includes(formatId)) && !options.stillFormatIds?.includes(formatId)
    const layers = isPlayed ? variant.layers.filter(({ visible }) => visible !== false) : []
    return layers.flatMap((layer) => videoRefsOnLayer(layer).map((video) => ({ video, layer, isPhone })))
  })
  const files = clips.filter((clip) => !isLiveInputFill(clip))
  await Promise.all(
    files.map(async ({ video, isPhone }) => ensureReceiverVideoDelivery(video, context, isPhone ? 'phone' : 'tv')),
  )
  const edits = files.flatMap(({ video, layer, isPhone }) =>
    !isPhone && video.assetHash ? [{ sourceHash: video.assetHash, edit: clipEditOf(video, layer) }] : [],
  )
  if (context.assets && edits.length) await settleTvBakedVideos(context.assets, context, edits)
}

/** A picture of each slide for attendees to pass on. A song's words are not theirs to share. */
async function buildShareImages(
  delivered: LiveSnapshot,
  built: LiveSnapshot,
  renderer: FlatRenderer,
): Promise<LiveSnapshot> {
  if (!['behind', 'all'].includes(built.attendeeBrowse ?? '')) return delivered
  const slides = [...delivered.slides]
  for (const [index, slide] of slides.entries()) {
    const key = variantKeyFor(slide, built.phoneFormatId)
    if (!key || slide.creditsRollup?.some(({ kind }) => kind === 'song')) continue
    const flat = slide.variants[key]!.deliveryTier === 'flat' ? slide.variants[key]!.layers[0]?.image?.src : undefined
    const { layers } = built.slides[index]!.variants[key]!
    const job = { slideId: slide.id, layers, canvasSize: canvasOf(built, built.phoneFormatId), isOpaque: true }
    const shareImageUrl = flat ?? (await renderer.renderFlat({ ...job, mimeType: 'image/png' }))?.url
    if (shareImageUrl) slides[index] = { ...slide, shareImageUrl }
  }
  return { ...delivered, slides }
}

/** A pass that fails hands on what it was given. */
const orUnchanged = (pass: Promise<LiveSnapshot>, given: LiveSnapshot, name: string) =>
  pass.catch((error: unknown) => {
    console.warn(`[ov] ${name} pass failed (non-fatal, staying native):`, error)
    return given
  })

/** Makes a snapshot one that receivers can show: clips, pictures of what they can't draw, its own pictures, and fonts. */
export async function resolveSnapshotMedia(
  built: LiveSnapshot,
  context: DeliveryContext,
  options: MediaOptions,
): Promise<SnapshotMediaResult> {
  const { screenFormatIds, stillFormatIds = [], excludeLanguages, focus } = options
  const isOverlay = (slideId: string) => built.overlaySlides?.some(({ id }) => id === slideId)
  const isDrawn = (slideId: string) => !options.drawsNothing && (isOverlay(slideId) || (focus?.has(slideId) ?? true))
  const renderer = createFlatRenderCache(context, { has: isDrawn })
  if (options.awaitVideo)
    await awaitClipUploads(built, context, options).catch((error: unknown) =>
      console.warn('[ov] prepare: clip uploads could not be awaited (the deck keeps its posters):', error),
    )
  const degrading = degradeRuntimeVideoLayers(built, { screenFormatIds, stillFormatIds, renderer, context })
  const playable = await orUnchanged(degrading, built, 'runtime-screen video poster')
  const tiering = applyDeliveryTiers(playable, {
    screenFormatIds,
    excludeLanguages,
    renderFlat: (job) => renderer.renderFlat(job),
    resolvePhoneVideo: (clip) => videoDisposition(clip, 'phone', context),
  })
  const tiered = await orUnchanged(tiering, playable, 'delivery-tier')
  const [images, { fonts, failures: fontFailures, substituted }] = await Promise.all([
    uploadSnapshotImages(tiered, context, options),
    deliverRuntimeFonts(tiered, context),
  ])
  const shared = await buildShareImages({ ...images.snapshot, ...(fonts.length > 0 && { fonts }) }, built, renderer)
  const slideNames = renderer.failures.map((id) => built.slides.find((slide) => slide.id === id)?.name || 'A slide')
  return {
    ...images,
    snapshot: withinOriginalsBudget(reconcileVideoWarnings(shared)),
    failures: [...images.failures, ...new Set(slideNames), ...fontFailures],
    fontFailures,
    deferred: images.deferred + renderer.deferred,
    substitutedFonts: substituted,
  }
}
