import { rollUpCredits } from '../../../content/credits.ts'
import { isPaintFill } from '../../../fills/fill.ts'
import { mapLayerFills } from '../../../layers/fillLists.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { parseVariantKey } from '../../../model/variantKeys.ts'
import { resolveTextContent } from '../../../text/resolveText.ts'
import { VIDEO_WARNING_TAG } from '../../transcode/videoWarnings.ts'
import { filterLayerFills, stripEditorOnlyFields } from '../snapshot/adaptation.ts'
import { videoRefsOnLayer } from '../snapshot/fidelity.ts'
import type { LiveSnapshot, SnapshotLayer, SnapshotVariant } from '../snapshot/records.ts'
import {
  canvasOf,
  jsonBytes,
  listVariants,
  mapLayers,
  mapVariants,
  mapVariantsInTurn,
  withWarnings,
} from '../snapshot/variants.ts'
import { layersOfBake, listPieces, planReceiverBakes, blendsThrough, type Bake, type Piece } from './bakePlan.ts'
import { pictureLayer, type FlatRenderer } from './flatRenders.ts'

/** 85 % of what the service takes. */
export const ORIGINALS_BUDGET_BYTES = 348_160
/** From so many pictures on, one of the whole slide is less for a phone to load. */
const FLAT_FROM_BAKES = 3

export interface TierOptions extends Pick<FlatRenderer, 'renderFlat'> {
  screenFormatIds: readonly string[]
  excludeLanguages?: readonly string[]
  resolvePhoneVideo: (clip: object) => { url?: string; reason?: string }
}
interface Job extends TierOptions {
  mayFlatten: boolean
  /** Words that were translated for one attendee stay words, and nothing is drawn for them in the middle of the show. */
  keepsWords: boolean
  slideId: string
  canvasSize: Size
  warnings: string[]
}

export function extractVariantText(layers: readonly Layer[]): string {
  const wordsOf = ({ text, visible }: Layer) => {
    const lines = ((text?.['songLines'] ?? []) as { lyrics: string }[]).map(({ lyrics }) => lyrics).filter(Boolean)
    return visible === false ? '' : lines.join('\n') || resolveTextContent(text?.content).trim()
  }
  return layers.map(wordsOf).filter(Boolean).join('\n\n')
}

function creditsOf(layers: readonly Layer[]): Pick<SnapshotLayer, 'credits'> {
  const credits = rollUpCredits({ variants: { all: { layers } } })
  return credits.length ? { credits } : {}
}

/** Without the effects and blends that a phone can't draw. */
function demoteUndrawableBlends(layer: Layer): Layer {
  const plain = mapLayerFills(filterLayerFills(layer, isPaintFill), (fill) => ({ ...fill, blendMode: 'normal' }))
  return { ...plain, blendMode: 'normal' }
}
/** Points a layer's clips at the files that phones play. False while one of them can't go. */
function resolvePhoneVideoRefs(layer: Layer, job: Job): boolean {
  const urls = videoRefsOnLayer(layer).map((clip) => {
    const { url, reason } = job.resolvePhoneVideo(clip)
    if (reason) job.warnings.push(`${VIDEO_WARNING_TAG}: slide ${job.slideId} layer ${layer.id} — ${reason}`)
    // A phone starts a clip only silent; its owner can turn the sound on.
    if (url) Object.assign(clip, { src: url, muted: true, ...(clip.muted === false && { audible: true }) })
    return url
  })
  return urls.every(Boolean)
}
/** A piece with clips as a phone plays it; null while a clip can't go. */
function liveCopies({ layers }: Piece, job: Job): Layer[] | null {
  const copies = layers.map((layer) => stripEditorOnlyFields(demoteUndrawableBlends(layer)))
  const arrived = copies.map((layer) => resolvePhoneVideoRefs(layer, job))
  return arrived.every(Boolean) ? copies : null
}

/** The picture that stands for a bake, with what a phone may show in its place. */
function bakedLayerFor(
  bake: Bake,
  drawn: readonly Layer[],
  picture: { url: string; signature: string },
  live: readonly Layer[] | null,
  canvasSize: Size,
): SnapshotLayer {
  const { top } = bake.at(-1)!
  return {
    ...pictureLayer(`${top.id}-baked`, picture.url, canvasSize, top.zIndex ?? 0, top.id),
    bakedSignature: picture.signature,
    ...(top.tier && { tier: top.tier }),
    ...(bake.length === 1 && top.motion !== undefined && { motion: top.motion }),
    ...creditsOf(drawn),
    ...(live && { bakedOriginal: live.map((layer) => ({ layer })) }),
  }
}

/** The layers with a picture in the place of each bake. Where none could be had, its layers stay. */
async function withBakes(layers: SnapshotLayer[], bakes: Bake[], job: Job): Promise<SnapshotLayer[]> {
  let result = layers
  for (const bake of bakes) {
    const [piece, drawn] = [bake.at(-1)!, layersOfBake(bake, layers)]
    const live = piece.hasVideo ? liveCopies(piece, job) : null
    const picture = await job.renderFlat({ slideId: job.slideId, layers: drawn, canvasSize: job.canvasSize })
    if (!picture) continue
    const baked = bakedLayerFor(bake, drawn, picture, live, job.canvasSize)
    const taken = bake.flatMap((one) => one.layers)
    result = result.flatMap((layer) => (layer === piece.top ? [baked] : taken.includes(layer) ? [] : [layer]))
  }
  return result
}

/** What phones show in the place of the one picture. Worth its weight where something in it moves. */
async function buildFlatOriginals(
  { layers }: SnapshotVariant,
  bakes: Bake[],
  job: Job,
): Promise<Pick<SnapshotLayer, 'bakedOriginal'>> {
  if (!bakes.flat().some(({ hasVideo }) => hasVideo)) return {}
  const mixed = await withBakes(layers, bakes, job)
  if (mixed.some(({ bakedOriginal }) => bakedOriginal))
    return {
      bakedOriginal: mixed.flatMap((layer) => layer.bakedOriginal ?? [{ layer: stripEditorOnlyFields(layer) }]),
    }
  job.warnings.push(`originals-not-sent: slide ${job.slideId} — its clip has not arrived; the flat stands`)
  return {}
}

async function flatten(variant: SnapshotVariant, bakes: Bake[], job: Job): Promise<SnapshotVariant> {
  const { slideId, canvasSize } = job
  const picture = await job.renderFlat({ slideId, layers: variant.layers, canvasSize, isOpaque: true })
  if (!picture) return variant
  const flat = { ...pictureLayer(`${slideId}-flat`, picture.url, canvasSize, 0, 'slide'), ...creditsOf(variant.layers) }
  const textContent = extractVariantText(variant.layers)
  const layers = [{ ...flat, ...(await buildFlatOriginals(variant, bakes, job)) }]
  return { ...variant, layers, deliveryTier: 'flat', ...(textContent && { textContent }) }
}

async function tierOf(variant: SnapshotVariant, isPhone: boolean, job: Job): Promise<SnapshotVariant> {
  const receiver = isPhone ? 'phone' : 'tv'
  const pieces = listPieces(variant.layers, receiver)
  const bakes = planReceiverBakes(pieces, receiver, job.slideId, job.warnings).filter(
    (bake) => !job.keepsWords || !extractVariantText(bake.flatMap(({ layers }) => layers)),
  )
  const isMostlyBaked = bakes.length >= FLAT_FROM_BAKES || (bakes.length > 0 && blendsThrough(pieces.at(-1)!))
  if (isPhone && job.mayFlatten && isMostlyBaked && !pieces.some(({ isLive }) => isLive))
    return flatten(variant, bakes, job)
  const layers = await withBakes(variant.layers, bakes, job)
  return layers === variant.layers ? variant : { ...variant, layers, deliveryTier: 'hybrid' }
}

/** Over the budget, the largest originals go first. */
export function withinOriginalsBudget(snapshot: LiveSnapshot): LiveSnapshot {
  let bytes = jsonBytes(snapshot)
  const carriers = listVariants(snapshot)
    .flatMap(({ slide, variant }) =>
      variant.layers.filter((layer) => layer.bakedOriginal).map((layer) => ({ slide, layer })),
    )
    .map((one) => ({ ...one, size: jsonBytes(one.layer.bakedOriginal) }))
    .toSorted((a, b) => b.size - a.size)
  // One that is too long even without them goes in parts, which have room for them.
  if (carriers.reduce((least, { size }) => least - size, bytes) > ORIGINALS_BUDGET_BYTES) return snapshot
  const dropped = carriers.filter(({ size }) => bytes > ORIGINALS_BUDGET_BYTES && (bytes -= size))
  const lighter = mapVariants(snapshot, ({ variant }) =>
    mapLayers(variant, (layer) => [
      dropped.some((one) => one.layer === layer) ? { ...layer, bakedOriginal: undefined } : layer,
    ]),
  )
  const warningOf = ({ slide }: (typeof dropped)[number]) =>
    `originals-over-budget: slide ${slide.id} — the snapshot is over 340 KB (85% of the server's 400 KB limit), so phones show this slide's flattened image instead of its live layers`
  return withWarnings(lighter, dropped.map(warningOf))
}

/** What a receiver can't draw goes to it as pictures. */
export async function applyDeliveryTiers(snapshot: LiveSnapshot, options: TierOptions): Promise<LiveSnapshot> {
  const warnings: string[] = []
  const excluded = (options.excludeLanguages ?? []).map((code) => code.toLowerCase())
  const tiered = await mapVariantsInTurn(snapshot, async ({ slide, key, formatId, variant, isOverlay }) => {
    const isPhone = formatId === snapshot.phoneFormatId
    if (!isPhone && !options.screenFormatIds.includes(formatId)) return variant
    const keepsWords = excluded.includes(parseVariantKey(key)?.languageCode.toLowerCase() ?? '')
    return tierOf(variant, isPhone, {
      ...options,
      keepsWords,
      mayFlatten: !isOverlay && !keepsWords,
      slideId: slide.id,
      canvasSize: canvasOf(snapshot, formatId),
      warnings,
    })
  })
  return withWarnings(tiered, warnings)
}
