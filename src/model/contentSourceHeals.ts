import { roleSchemaFor } from '../content/pour/roleSchemas.ts'
import {
  blockKindForSlot,
  findSpineStamp,
  layersOfRole,
  normalizeFlowRole,
  projectorVersion,
  reconcileFlowKeys,
} from './contentRules.ts'
import { createStreamHasher, sliceContentHash, streamHashOf } from './contentFingerprints.ts'
import { jsonValuesEqual } from './equality.ts'
import type { ContentBlock, ContentSource, ProjectionStamp, StoreSlide, StoreVariant, TextFlow } from './records.ts'
import { getVariantLayers } from './variantLayers.ts'
import type { VariantKey } from './variantKeys.ts'

interface FieldBlock {
  key: string
  text: string
  slot?: string
  kind: string
}

/** The blocks that a source's named fields call for. A field's richer twin is called like it, ending in "Text". */
export function collectFieldBlocks(source: ContentSource): FieldBlock[] {
  const { fields } = source
  if (!fields) return []
  const schema = roleSchemaFor(source.role)?.fields ?? []
  const keys = new Set([...schema.map((field) => field.key).filter((key) => key in fields), ...Object.keys(fields)])
  return [...keys].flatMap((key) => {
    const base = key.replace(/Text$/, '')
    if (base !== key && base && base in fields) return []
    const twin = fields[`${key}Text`]
    const text = typeof twin === 'string' && twin ? twin : fields[key]
    if (typeof text !== 'string') return []
    const slot = schema.find((field) => field.key === key)?.slot
    return [{ key, text, ...(slot && { slot }), kind: blockKindForSlot(slot) }]
  })
}

interface RepairedSource {
  source: ContentSource
  repaired: boolean
  repairedKeys: string[]
}

export function repairContentSourceBlocks(source: ContentSource): RepairedSource {
  const expected = collectFieldBlocks(source)
  const blocks = source.blocks ?? []
  const found = new Map(expected.map(({ key }) => [key, blocks.findIndex((block) => block?.fieldKey === key)]))
  const places = [...found.values()].filter((index) => index >= 0)
  const positions = places.toSorted((a, b) => a - b)
  const ids = new Set(blocks.map((block) => block?.id))
  const repairedKeys: string[] = []
  const mirrored = expected.map(({ key, text, slot, kind }): ContentBlock => {
    const block = blocks[found.get(key)!]
    if (block?.text === text) return block
    repairedKeys.push(key)
    return block ? { ...block, text } : { id: newBlockId(key, ids), kind, text, fieldKey: key, ...(slot && { slot }) }
  })
  const inOrder = places.every((place, index) => place === positions[index])
  if (!repairedKeys.length && inOrder) return { source, repaired: false, repairedKeys }
  const next = [...blocks]
  positions.forEach((position, index) => (next[position] = mirrored[index]!))
  next.splice((positions.at(-1) ?? next.length - 1) + 1, 0, ...mirrored.slice(positions.length))
  return { source: { ...source, blocks: next }, repaired: true, repairedKeys }
}

function newBlockId(key: string, taken: Set<string>): string {
  let id = `field-${key}`
  for (let number = 2; taken.has(id); number++) id = `field-${key}-${number}`
  taken.add(id)
  return id
}

type FlowSlide = Pick<StoreSlide, 'layers' | 'textFlows' | 'contentSource'>

/** The flow's keys in line with the role's layers; what is empty is left out. */
function reconciled(flow: TextFlow, role: string, layers: StoreSlide['layers']): TextFlow {
  const keys = (list: string[] | undefined) => reconcileFlowKeys(list ?? [], layers)
  const excluded = keys(flow.excluded)
  return {
    role,
    members: keys(flow.members),
    ...(excluded.length && { excluded }),
    ...(flow.overflow !== undefined && flow.overflow !== null && { overflow: flow.overflow }),
    ...(typeof flow.touchedAt === 'number' && { touchedAt: flow.touchedAt }),
  }
}

/** The copy of a text flow that the slide's content source keeps. */
export function normalizeTextFlow(slide: FlowSlide, flow: TextFlow): TextFlow | null {
  const role = normalizeFlowRole(flow.role)
  if (!slide.contentSource || !role) return null
  const layers = layersOfRole(slide.layers, role)
  return layers.length ? reconciled(flow, role, layers) : null
}

const sameFlow = (a: TextFlow, b: TextFlow) =>
  jsonValuesEqual([a.members, a.excluded ?? [], a.overflow ?? null], [b.members, b.excluded ?? [], b.overflow ?? null])
const withFlow = (flows: TextFlow[], role: string, flow: TextFlow) => {
  const index = flows.findIndex((entry) => normalizeFlowRole(entry.role) === role)
  return index < 0 ? [...flows, flow] : flows.with(index, flow)
}
const freshness = (flow: TextFlow | undefined) => (flow ? (flow.touchedAt ?? 0) : -1)

/** A slide and its content source each keep the text flows; where they differ, the one set last wins. */
export function repairTextFlowMirror<T extends FlowSlide>(slide: T): { slide: T; repairedRoles: string[] } {
  const source = slide.contentSource
  const flows = slide.textFlows ?? []
  const boxes = source?.flow?.boxes ?? []
  const roles = new Set([...flows, ...boxes].map((flow) => normalizeFlowRole(flow.role)))
  let [nextFlows, nextBoxes] = [flows, boxes]
  const repairedRoles: string[] = []
  for (const role of source ? roles : []) {
    const layers = role ? layersOfRole(slide.layers, role) : []
    if (!role || !layers.length) continue
    const entry = flows.find((flow) => normalizeFlowRole(flow.role) === role)
    const box = boxes.find((flow) => normalizeFlowRole(flow.role) === role)
    const own = entry && reconciled(entry, role, layers)
    if (own && box && sameFlow(own, box)) continue
    if (own && freshness(entry) >= freshness(box)) nextBoxes = withFlow(nextBoxes, role, own)
    else if (box) nextFlows = withFlow(nextFlows, role, reconciled(box, role, layers))
    repairedRoles.push(role)
  }
  if (!repairedRoles.length) return { slide, repairedRoles }
  const repaired = { ...slide }
  if (nextFlows !== flows) repaired.textFlows = nextFlows
  if (nextBoxes !== boxes) repaired.contentSource = { ...source!, flow: { ...source!.flow, boxes: nextBoxes } }
  return { slide: repaired, repairedRoles }
}

export type StaleReason =
  | 'spine-eroded'
  | 'stream-diverged'
  | 'mirror-repaired'
  | 'flow-mirror-repaired'
  | 'meta-missing'
  | 'content-changed'
  | 'projector-newer'
  | 'projector-older'
export interface StaleProjection {
  slideId: string
  variantKey: VariantKey
  reason: StaleReason
  erodedRole?: string
  erodedContentHash?: string
}
interface VerdictInput {
  slide: StoreSlide
  variantKey: VariantKey
  variant: StoreVariant
  source: ContentSource | undefined
  /** The hash of the words that the source holds now. */
  recomputed: string | undefined
  mirrorRepaired: boolean
  flowRepaired: boolean
  diverged: boolean
}

export function projectionStaleVerdict(input: VerdictInput): StaleReason | undefined {
  const { projection } = input.variant
  if (!input.source && findSpineStamp(getVariantLayers(input.slide, input.variantKey))) return 'spine-eroded'
  if (projection?.origin !== 'projected') return undefined
  if (input.diverged) return 'stream-diverged'
  if (input.mirrorRepaired) return 'mirror-repaired'
  if (input.flowRepaired) return 'flow-mirror-repaired'
  if (!projection.contentHash) return 'meta-missing'
  if (!input.recomputed) return undefined
  if (input.recomputed !== projection.contentHash) return 'content-changed'
  const version = projection.projectorVersion
  if (typeof version !== 'number' || version === projectorVersion) return undefined
  return version < projectorVersion ? 'projector-newer' : 'projector-older'
}

/** Indexes of slides whose copy of their stream's words differs from the copy that most slides hold. */
function divergedSlides(slides: readonly StoreSlide[], hashes: readonly (string | undefined)[]): Set<number> {
  const streams = new Map<string, number[]>()
  slides.forEach((slide, index) => {
    const id = slide.contentSource?.streamId
    if (id) streams.set(id, [...(streams.get(id) ?? []), index])
  })
  const diverged = new Set<number>()
  for (const members of streams.values()) {
    const counts = new Map<string | undefined, number>()
    for (const index of members) counts.set(hashes[index], (counts.get(hashes[index]) ?? 0) + 1)
    const top = Math.max(...counts.values())
    const majority = [...counts].find(([, count]) => count === top)![0]
    for (const index of members) if (hashes[index] !== majority) diverged.add(index)
  }
  return diverged
}

function withVerdict(variant: StoreVariant, reason: StaleReason | undefined): StoreVariant {
  const detaches = reason === 'stream-diverged' && variant.projection !== undefined
  if (variant.projectionStale === reason && !detaches) return variant
  const { projectionStale: _earlier, ...rest } = variant
  const projection: ProjectionStamp | undefined = detaches ? { ...variant.projection!, origin: 'detached' } : undefined
  return { ...rest, ...(reason && { projectionStale: reason }), ...(projection && { projection }) }
}

function healMirrors(slide: StoreSlide) {
  const blocks = slide.contentSource && repairContentSourceBlocks(slide.contentSource)
  const mirrored = blocks?.repaired ? { ...slide, contentSource: blocks.source } : slide
  const flows = repairTextFlowMirror(mirrored)
  return { slide: flows.slide, mirrorRepaired: blocks?.repaired ?? false, flowRepaired: flows.repairedRoles.length > 0 }
}

/** Brings content sources in line with their mirrors and marks variants that no longer show the words they hold. */
export function healProjectionStamps(
  slides: StoreSlide[],
  { streamHash = streamHashOf }: { streamHash?: (source: ContentSource) => string } = {},
): { slides: StoreSlide[]; staleVariantKeys: StaleProjection[]; streamHashCount: number } {
  const hasher = createStreamHasher(streamHash)
  const mirrors = slides.map(healMirrors)
  const hashes = mirrors.map(({ slide }) => slide.contentSource && hasher.hashOf(slide.contentSource))
  const diverged = divergedSlides(
    mirrors.map((mirror) => mirror.slide),
    hashes,
  )
  const staleVariantKeys: StaleProjection[] = []
  const healed = mirrors.map(({ slide, ...repairs }, index) => {
    const source = slide.contentSource
    const recomputed = source && sliceContentHash(source, hashes[index]!)
    const variants = { ...slide.variants }
    for (const [variantKey, variant] of Object.entries(slide.variants)) {
      const facts = { slide, variantKey, variant, source, recomputed, diverged: diverged.has(index), ...repairs }
      const reason = projectionStaleVerdict(facts)
      variants[variantKey] = withVerdict(variant, reason)
      if (!reason) continue
      const spine = reason === 'spine-eroded' ? findSpineStamp(getVariantLayers(slide, variantKey)) : undefined
      staleVariantKeys.push({
        slideId: slide.id,
        variantKey,
        reason,
        ...(spine?.role && { erodedRole: spine.role }),
        ...(spine?.contentHash && { erodedContentHash: spine.contentHash }),
      })
    }
    const changed = Object.keys(variants).some((key) => variants[key] !== slide.variants[key])
    return changed ? { ...slide, variants } : slide
  })
  const changed = healed.some((slide, index) => slide !== slides[index])
  return { slides: changed ? healed : slides, staleVariantKeys, streamHashCount: hasher.count }
}
