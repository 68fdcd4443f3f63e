import type { SwatchRef } from '../../fills/swatchRef.ts'
import { nextZIndex } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { stampTemplateProvenance } from '../../layers/templates/lendTemplate.ts'
import { DEFAULT_CANVAS_SIZE } from '../../model/canvasFormats.ts'
import { fingerprintOf, sliceContentHash, streamHashOf } from '../../model/contentFingerprints.ts'
import { projectorVersion } from '../../model/contentRules.ts'
import { repairContentSourceBlocks } from '../../model/contentSourceHeals.ts'
import type { ContentSlice, ContentSource, FontPin, ProjectionStamp, StyleOverrideEntry } from '../../model/records.ts'
import { applyStyleOverrides } from '../../model/styleOverrides.ts'
import { isLiveBound, withWords } from '../pour/pourItem.ts'
import { defaultRoleSchema, roleSchemaFor, type RoleSchema } from '../pour/roleSchemas.ts'
import { roleCategoryOf } from '../pour/roles.ts'
import { largestFittingFontSize, resolveTextReflowOptions } from '../pour/textFit.ts'
import { describeTextSlot, type Measurer } from '../pour/textSlots.ts'
import { wholeLinesSize } from '../songs/wholeLines.ts'
import { placeChordMarks } from './chordMarks.ts'
import { pinSlideFonts } from './fontPins.ts'
import { packBlocksIntoSlides, type PackedSlide } from './packText.ts'
import {
  cutAtSlice,
  prepareBlocks,
  sliceOfUnits,
  textOfUnit,
  wholeUnit,
  type DegradedFlag,
  type Unit,
} from './prepareBlocks.ts'
import { bindSlots, defaultSlotLayer, slotOfBlock } from './slotBindings.ts'
import { shownWordsHash } from './streams.ts'

/** The variant of a template slide that a stream is laid out with. */
export interface ProjectionTemplate {
  slideId: string
  layers: readonly Layer[]
  canvasSize: Size
  backgroundColor?: string
  backgroundColorRef?: SwatchRef
  themeId?: string
  themeVersion?: string
  themeProjectPath?: string
}
export interface ProjectionInput {
  source: ContentSource
  template?: ProjectionTemplate | null | undefined
  formatId: string
  languageCode: string
  measure: Measurer
  fonts: readonly FontPin[]
  /** Only these words. */
  slice?: ContentSlice
  /** However many they are. */
  onOneSlide?: boolean
  /** Of slides that were edited by hand: their words stay out of the flow. */
  pinnedSlices?: readonly ContentSlice[]
  projectedAt?: string | undefined
  styleOverrides?: readonly StyleOverrideEntry[]
}
export interface ProjectedSlide {
  slice: ContentSlice
  /** With the ids of the template's layers. */
  layers: Layer[]
  meta: ProjectionStamp
  /** The pinned slice that it follows. */
  insertAfter?: ContentSlice
}
export interface ProjectionResult {
  slides: ProjectedSlide[]
  degraded: DegradedFlag[]
  pinned: ContentSlice[]
  notes: string[]
}

/** Where a source's words go on a template. */
interface Layout {
  input: ProjectionInput
  streamHash: string
  canvasSize: Size
  flags: Set<DegradedFlag>
  layers: readonly Layer[]
  primary: Layer
  running: Unit[]
  /** The texts that every slide repeats, such as a reference, by their box. */
  sideTexts: Map<Layer, string>
}

function planLayout(
  input: ProjectionInput,
  units: readonly Unit[],
  schema: RoleSchema,
  flags: Set<DegradedFlag>,
): Layout {
  const { template, source } = input
  const { layers = [], canvasSize = DEFAULT_CANVAS_SIZE } = template ?? {}
  const inSlot = (slot: string) => units.filter(({ block }) => slotOfBlock(block, schema) === slot)
  const worded = units
    .filter((unit) => textOfUnit(unit).trim())
    .flatMap(({ block }) => slotOfBlock(block, schema) ?? [])
  const [, ...sideSlots] = new Set([schema.primarySlot, ...worded])
  const bound = bindSlots([schema.primarySlot, ...sideSlots], layers, source, flags)
  const own = bound.get(schema.primarySlot)
  const homeless = sideSlots.filter((slot) => !bound.has(slot))
  if (homeless.length || (!own && layers.length)) flags.add('slot-degraded')
  const plain = defaultSlotLayer(template?.slideId ?? 'content', schema.primarySlot, '', canvasSize)
  const primary = own ?? { ...plain, zIndex: layers.length ? nextZIndex(layers) : 0 }
  const sideTexts = sideSlots
    .filter((slot) => bound.has(slot))
    .map((slot) => [bound.get(slot)!, inSlot(slot).map(textOfUnit).join('\n')] as const)
  return {
    input,
    streamHash: streamHashOf(source),
    canvasSize,
    flags,
    primary,
    layers: own ? layers : [...layers, primary],
    running: [schema.primarySlot, ...homeless].flatMap(inSlot),
    sideTexts: new Map(sideTexts),
  }
}

/** The words between the pinned slices, each run with the slice that it follows. */
function runsAround(
  units: Unit[],
  pinnedSlices: readonly ContentSlice[] = [],
): { units: Unit[]; after?: ContentSlice }[] {
  const startOf = ({ from }: ContentSlice) => units.findIndex(({ block }) => block.id === from)
  const runs: { units: Unit[]; after?: ContentSlice }[] = [{ units }]
  for (const slice of pinnedSlices.toSorted(
    (a, b) => startOf(a) - startOf(b) || (a.fromOffset ?? 0) - (b.fromOffset ?? 0),
  )) {
    const last = runs.at(-1)!
    const cut = cutAtSlice(last.units, slice)
    if (!cut) continue
    last.units = cut[0]
    runs.push({ units: cut[2], after: slice })
  }
  return runs
}

function fillLayers({ input, layers, primary, sideTexts, flags }: Layout, packed: PackedSlide | undefined): Layer[] {
  return layers.map((layer) => {
    const { spineOrigin: _former, ...copy } = structuredClone(layer)
    if (!layer.text || isLiveBound(layer)) return copy
    if (layer === primary && packed) {
      const songLines = placeChordMarks(layer.id, packed, input.source, flags) ?? undefined
      return withWords(copy, { content: packed.text, fontSize: packed.fontSize, songLines })
    }
    const content = sideTexts.get(layer) ?? ''
    const fontSize = largestFittingFontSize(content, describeTextSlot(layer, ''), input.measure, 12)
    return withWords(copy, { content, fontSize })
  })
}

function buildProjectedSlide(layout: Layout, slice: ContentSlice, packed?: PackedSlide): ProjectedSlide {
  const { source, template, formatId, languageCode, projectedAt, styleOverrides = [] } = layout.input
  const layers = applyStyleOverrides(fillLayers(layout, packed), styleOverrides)
  stampTemplateProvenance(layers, template?.themeId, template?.slideId ?? 'content')
  const contentHash = sliceContentHash({ ...source, slice }, layout.streamHash)
  const { fonts, flags } = pinSlideFonts(layers, layout.input.fonts)
  for (const flag of [...flags, ...(packed?.flags ?? [])]) layout.flags.add(flag)
  const { role, streamId } = source
  const time = projectedAt ? { projectedAt } : {}
  layers[layout.layers.indexOf(layout.primary)]!.spineOrigin = {
    role,
    contentHash,
    ...(streamId && { streamId }),
    ...time,
  }
  const { themeId, themeVersion } = template ?? {}
  const theme = [themeId ?? null, themeVersion ?? '', fonts.map(({ binaryHash }) => binaryHash)]
  const meta: ProjectionStamp = {
    origin: 'projected',
    contentHash,
    projectorVersion,
    hash: fingerprintOf([contentHash, projectorVersion, ...theme, formatId, languageCode, layout.canvasSize]),
    wordsHash: shownWordsHash(layers),
    ...(themeId && { themeId }),
    ...(themeVersion && { themeVersion }),
    ...(fonts.length && { fonts }),
    ...(layout.flags.size && { degraded: [...layout.flags].sort() }),
    ...time,
  }
  return { slice, layers, meta }
}

function constraintsOf({ input, primary, canvasSize, running }: Layout, schema: RoleSchema) {
  const constraints = resolveTextReflowOptions(primary, roleCategoryOf(schema.primarySlot), canvasSize.height)
  if (input.source.role !== 'lyrics') return constraints
  const autofitMax = wholeLinesSize(primary, running.map(textOfUnit), input.measure)
  return { ...constraints, autofitMax, autofitMin: Math.min(autofitMax, constraints.autofitMin) }
}

function packRun(units: readonly Unit[], layout: Layout, schema: RoleSchema): PackedSlide[] {
  const { input, primary } = layout
  const { flow } = input.source
  return packBlocksIntoSlides({
    units,
    box: describeTextSlot(primary, schema.primarySlot, input.languageCode),
    constraints: constraintsOf(layout, schema),
    measure: input.measure,
    streaming: schema.streaming && !input.onOneSlide,
    forcedBreaks: new Set(input.onOneSlide ? [] : flow?.slideBreaks?.map(({ blockId }) => blockId)),
    blocksPerSlide: input.onOneSlide ? 0 : flow?.linesPerSlide,
  })
}

const pinnedNote = (pinned: number, packed: number) =>
  `${pinned} ${pinned === 1 ? 'slide was' : 'slides were'} left alone because they were edited; the rest re-flowed into ${packed} ${packed === 1 ? 'slide' : 'slides'}.`

/** Lays words out through a template, on as many slides as they need. What is wrong with the input becomes a flag. */
export function projectContent(given: ProjectionInput): ProjectionResult {
  const input = { ...given, source: repairContentSourceBlocks(given.source).source }
  const flags = new Set<DegradedFlag>()
  const schema = roleSchemaFor(input.source.role) ?? defaultRoleSchema
  if (!roleSchemaFor(input.source.role)) flags.add('unknown-role')
  if (!input.template?.layers.length) flags.add('theme-missing')
  const units = prepareBlocks(input.source, flags).map(wholeUnit)
  const layout = planLayout(input, units, schema, flags)
  const wanted = (input.slice && cutAtSlice(layout.running, input.slice)?.[1]) || layout.running
  const runs = runsAround(wanted, input.pinnedSlices)
  const pinned = runs.flatMap(({ after }) => after ?? [])
  const slides = runs.flatMap(({ units: run, after }) =>
    packRun(run, layout, schema).map((packed) => ({
      ...buildProjectedSlide(layout, (input.onOneSlide && input.slice) || sliceOfUnits(packed.units), packed),
      ...(after && { insertAfter: after }),
    })),
  )
  const notes = pinned.length ? [pinnedNote(pinned.length, slides.length)] : []
  if (!slides.length && !input.pinnedSlices?.length && (input.slice ?? units.length))
    slides.push(buildProjectedSlide(layout, input.slice ?? sliceOfUnits(units)))
  return { slides, degraded: [...flags], pinned, notes }
}
