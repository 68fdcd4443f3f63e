import type { SwatchRef } from '../../fills/swatchRef.ts'
import type { Layer } from '../../layers/layer.ts'
import { sliceContentHash, streamHashOf } from '../../model/contentFingerprints.ts'
import { findSpineStamp } from '../../model/contentRules.ts'
import { repairContentSourceBlocks } from '../../model/contentSourceHeals.ts'
import type { ContentSource, FontPin, ProjectionStamp, StoreSlide } from '../../model/records.ts'
import { applyStyleOverrides, styleOverridesFor } from '../../model/styleOverrides.ts'
import { getPrimaryKey, parseVariantKey, type VariantAddress, type VariantKey } from '../../model/variantKeys.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import type { Measurer } from '../pour/textSlots.ts'
import { fontPinKey } from './fontPins.ts'
import { findSpineLayer, sectionOfSlice, stampSongLines } from './lyricsSource.ts'
import { projectContent, type ProjectedSlide, type ProjectionInput, type ProjectionTemplate } from './projectContent.ts'
import { decideProjectionAction, type ProjectionDecision, type ProjectionTrigger } from './projectionAction.ts'
import { reflowStream, type Placement } from './reflowStream.ts'
import { groupIntoStreams, isRetyped, programLookId, projectedKeysOf, withoutSlice } from './streams.ts'

export interface ProjectionDeps {
  availableFonts(): Promise<readonly FontPin[]>
  resolveTemplate(
    slide: Pick<StoreSlide, 'contentSource'> & Partial<StoreSlide>,
    key: VariantKey,
  ): Promise<ProjectionTemplate | null>
  measure(): Measurer
  projectedAt?: string
  newSlideId?(count: number): string
  /** Keeps the file as it is as a version. */
  snapshot?(): Promise<boolean>
}
export interface DrainRequest {
  slides: readonly StoreSlide[]
  trigger: ProjectionTrigger
  deps: ProjectionDeps
  variantKeys?: readonly VariantKey[]
  currentThemeId?: string | undefined
  themeChangeConsented?: boolean | undefined
  /** Whoever changed the words has moved the slides' slices with them. */
  slicesHold?: boolean | undefined
}
export interface ProjectionWrite extends VariantAddress {
  layers: Layer[]
  meta: ProjectionStamp
  contentSource: ContentSource
  background: { backgroundColor?: string | undefined; backgroundColorRef?: SwatchRef | undefined }
  name?: string
  /** These three only for a slide that doesn't exist yet. */
  cloneFromSlideId?: string
  insertAfterSlideId?: string
  insertBeforeSlideId?: string
}
/** A variant that was laid out from words which its slide no longer holds. */
export interface ErodedSlide extends VariantAddress {
  role?: string | undefined
  contentHash?: string | undefined
  streamId?: string | undefined
}
export interface ProjectionDrainResult {
  verdicts: (VariantAddress & ProjectionDecision)[]
  writes: ProjectionWrite[]
  removedSlideIds: string[]
  eroded: ErodedSlide[]
  /** Variants that show other words than their source gave them: they are designs now. */
  retyped: VariantAddress[]
  notes: string[]
  snapshotted: boolean
  degraded: (VariantAddress & { flags: string[] })[]
}

interface Drain extends DrainRequest {
  fonts: readonly FontPin[]
  result: ProjectionDrainResult
  isConsidered: (key: VariantKey) => boolean
  nextSlideId(): string
}
interface Stream {
  members: readonly StoreSlide[]
  source: ContentSource
  /** By the keys that take part; the first one decides where the words are cut. */
  templates: Map<VariantKey, ProjectionTemplate | null>
  /** A theme can have a template of its own for a group, as for every chorus. */
  templateOf: (slide: StoreSlide, key: VariantKey) => ProjectionTemplate | null
}

function findEroded({ slides, isConsidered }: Drain): ErodedSlide[] {
  return slides.flatMap((slide) =>
    Object.keys(slide.contentSource ? {} : slide.variants).flatMap((variantKey) => {
      const spine = isConsidered(variantKey) ? findSpineStamp(getVariantLayers(slide, variantKey)) : undefined
      const { role, contentHash, streamId } = spine ?? {}
      return spine ? { slideId: slide.id, variantKey, role, contentHash, ...(streamId && { streamId }) } : []
    }),
  )
}
const erosionNote = (count: number) =>
  `${count} ${count === 1 ? "slide's" : "slides'"} re-themeable source was dropped by an older version of Hesk Editor. The slides still show exactly what they showed before.`

function decideStream({ members, source, templates, templateOf }: Stream, drain: Drain) {
  const { trigger, themeChangeConsented, currentThemeId: themeId } = drain
  const streamHash = streamHashOf(source)
  const availableFontPins = new Set(drain.fonts.map(fontPinKey))
  return [...templates.keys()].flatMap((variantKey) =>
    members.flatMap((slide) => {
      if (!projectedKeysOf(slide).includes(variantKey)) return []
      const { projection } = slide.variants[variantKey]!
      const template = templateOf(slide, variantKey)
      const contentHash = sliceContentHash(slide.contentSource!, streamHash)
      const theme = {
        themeResolves: template !== null,
        themeVersion: template?.themeVersion,
        // A song that was made without a theme lacks none.
        themeId: projection?.themeId === programLookId && !themeChangeConsented ? undefined : themeId,
        themeChangeConsented,
      }
      const hasSameWords = contentHash === projection?.contentHash
      const isHandmade = hasSameWords && isRetyped(slide, variantKey)
      if (isHandmade) drain.result.retyped.push({ slideId: slide.id, variantKey })
      const input = {
        ...theme,
        source,
        contentHash,
        availableFontPins,
        trigger,
        projection: isHandmade ? undefined : projection,
      }
      return { verdict: { slideId: slide.id, variantKey, ...decideProjectionAction(input) }, hasSameWords }
    }),
  )
}

/** The layers as the slide is to have them: with its own changes of style, and a song's with their section. */
function finishLayers(
  projected: ProjectedSlide,
  { target, near }: Placement,
  key: VariantKey,
  source: ContentSource,
): Layer[] {
  const layers = applyStyleOverrides(
    projected.layers,
    styleOverridesFor((target ?? near).styleOverrides, projected.meta.themeId, key),
  )
  const section = sectionOfSlice(source, projected.slice)
  if (!section) return layers
  const isKnown = sectionOfSlice(source, near.contentSource!.slice)?.key === section.key
  const known = isKnown ? findSpineLayer(getVariantLayers(near, key))?.text?.['sectionId'] : undefined
  return stampSongLines(layers, {
    id: typeof known === 'string' ? known : `section-${section.key}`,
    name: section.name,
  })
}

function placeOfNewSlide(
  { near, after, projected }: Placement,
  ids: ReadonlyMap<unknown, string>,
  source: ContentSource,
) {
  const afterId = after && ('projected' in after ? ids.get(after) : after.id)
  const name = sectionOfSlice(source, projected.slice)?.name
  const place = afterId ? { insertAfterSlideId: afterId } : { insertBeforeSlideId: near.id }
  return { cloneFromSlideId: near.id, ...place, ...(name && { name }) }
}

function writeStream({ members, source, templates, templateOf }: Stream, drain: Drain, slicesHold: boolean): void {
  const { deps, result } = drain
  const follows = (slide: StoreSlide, key: VariantKey) =>
    projectedKeysOf(slide).includes(key) &&
    !result.retyped.some((one) => one.slideId === slide.id && one.variantKey === key)
  const project = (key: VariantKey, part: Partial<ProjectionInput>) => {
    const { formatId = 'widescreen', languageCode = 'en' } = parseVariantKey(key) ?? {}
    const given = { source, formatId, languageCode, fonts: drain.fonts, projectedAt: deps.projectedAt }
    return projectContent({ ...given, template: templates.get(key), measure: deps.measure(), ...part })
  }
  const write = (placement: Placement, slideId: string, variantKey: VariantKey, given: ProjectedSlide, more = {}) => {
    const template = templateOf(placement.near, variantKey)!
    const { backgroundColor, backgroundColorRef } = template
    const isUsual = template.slideId === templates.get(variantKey)!.slideId
    const projected = isUsual
      ? given
      : project(variantKey, { template, slice: given.slice, onOneSlide: true }).slides[0]!
    const layers = finishLayers(projected, placement, variantKey, source)
    const contentSource = { ...source, slice: projected.slice }
    result.writes.push({
      slideId,
      variantKey,
      layers,
      meta: projected.meta,
      contentSource,
      background: { backgroundColor, backgroundColorRef },
      ...more,
    })
    if (projected.meta.degraded) result.degraded.push({ slideId, variantKey, flags: [...projected.meta.degraded] })
  }
  const [leadKey, ...otherKeys] = [...templates.keys()] as [VariantKey, ...VariantKey[]]
  const isPinned = (slide: StoreSlide) =>
    !follows(slide, leadKey) ||
    Object.keys(slide.variants).some((key) => slide.variants[key]!.projection && !follows(slide, key))
  const flow = reflowStream(source, members, { isPinned, slicesHold, project: (part) => project(leadKey, part) })
  const ids = new Map(flow.placements.map((placement) => [placement, placement.target?.id ?? drain.nextSlideId()]))
  for (const [placement, slideId] of ids) {
    const { projected, target, near } = placement
    write(placement, slideId, leadKey, projected, target ? {} : placeOfNewSlide(placement, ids, source))
    // A slide has one slice: its other formats show the same words.
    for (const key of otherKeys.filter((one) => follows(near, one)))
      write(placement, slideId, key, project(key, { slice: projected.slice, onOneSlide: true }).slides[0]!)
  }
  for (const slide of members.filter((one) => isPinned(one) && one.contentSource!.slice))
    for (const key of [leadKey, ...otherKeys].filter((one) => follows(slide, one))) {
      const [projected] = project(key, { slice: slide.contentSource!.slice, onOneSlide: true }).slides
      write({ projected: projected!, target: slide, near: slide }, slide.id, key, projected!)
    }
  result.removedSlideIds.push(...flow.surplus.map(({ id }) => id))
  result.notes.push(...flow.notes)
}

async function drainStream(members: readonly StoreSlide[], drain: Drain): Promise<void> {
  const projectedKeys = members.flatMap(projectedKeysOf).filter((key) => drain.isConsidered(key))
  const leadOf = (key: VariantKey) => members.find((slide) => projectedKeysOf(slide).includes(key))!
  if (!projectedKeys.length) return
  const lead = leadOf(projectedKeys[0]!)
  const templates: Stream['templates'] = new Map()
  for (const key of new Set([...projectedKeys.filter((one) => one === getPrimaryKey(lead)), ...projectedKeys]))
    templates.set(key, await drain.deps.resolveTemplate({ ...leadOf(key), groupId: '' }, key))
  const ofGroups = new Map<string, ProjectionTemplate | null>()
  for (const slide of members.filter(({ groupId }) => groupId))
    for (const key of templates.keys())
      if (!ofGroups.has(slide.groupId + key))
        ofGroups.set(
          slide.groupId + key,
          await drain.deps.resolveTemplate({ ...leadOf(key), groupId: slide.groupId! }, key),
        )
  const templateOf = ({ groupId = '' }: StoreSlide, key: VariantKey) =>
    ofGroups.get(groupId + key) ?? templates.get(key) ?? null
  const stream = {
    members,
    templates,
    templateOf,
    source: repairContentSourceBlocks(withoutSlice(lead.contentSource!)).source,
  }
  const decided = decideStream(stream, drain)
  const verdicts = decided.map(({ verdict }) => verdict)
  drain.result.verdicts.push(...verdicts)
  drain.result.notes.push(...verdicts.map(({ note }) => note))
  if (verdicts.some(({ impossible }) => impossible) || !verdicts.some(({ action }) => action.startsWith('reproject')))
    return
  writeStream(stream, drain, drain.slicesHold === true || decided.every(({ hasSameWords }) => hasSameWords))
}

function slideIdMaker({ slides, deps }: DrainRequest): () => string {
  let [made, number] = [0, 0]
  return () => {
    if (deps.newSlideId) return deps.newSlideId(made++)
    while (slides.some(({ id }) => id === `slide-projected-${number}`)) number++
    return `slide-projected-${number++}`
  }
}

/** Decides for every projected variant of a file, and lays out anew the streams that need it. It changes nothing. */
export async function drainProjections(request: DrainRequest): Promise<ProjectionDrainResult> {
  const lists = { verdicts: [], writes: [], removedSlideIds: [], eroded: [], retyped: [], notes: [], degraded: [] }
  const result: ProjectionDrainResult = { ...lists, snapshotted: false }
  const drain: Drain = {
    ...request,
    result,
    fonts: await request.deps.availableFonts(),
    isConsidered: (key) => request.variantKeys?.includes(key) ?? true,
    nextSlideId: slideIdMaker(request),
  }
  result.eroded = findEroded(drain)
  if (result.eroded.length) result.notes.push(erosionNote(result.eroded.length))
  for (const members of groupIntoStreams(request.slides)) await drainStream(members, drain)
  try {
    if (result.writes.length) result.snapshotted = (await request.deps.snapshot?.()) ?? false
  } catch (error) {
    console.warn('[projection] version snapshot failed; re-projection continues', error)
  }
  return { ...result, notes: [...new Set(result.notes)].filter(Boolean) }
}
