import type { Layer } from '../layers/layer.ts'
import { DEFAULT_CANVAS_SIZE, getCanvasFormat, type CanvasFormat } from './canvasFormats.ts'
import { healProjectionStamps, type StaleProjection } from './contentSourceHeals.ts'
import { isRecord } from './equality.ts'
import { normalizeCanvasFormat, normalizeFormatList } from './formatLists.ts'
import { dedupeLayerIds } from './layerIds.ts'
import { normalizeLegacyLayers, stripRuntimeLayerFields } from './legacyLayers.ts'
import type {
  FileKind,
  HeskFile,
  HeskSlide,
  HeskSlideVariant,
  SlideFields,
  StoreSlide,
  StoreVariant,
} from './records.ts'
import { healSlideCorruption, pickPrimaryVariant } from './slideHeals.ts'
import { normalizeSlideSlotIds } from './slotIds.ts'
import { evictStyleOverrideBuckets, type ThemeRegistry } from './styleOverrides.ts'
import { getVariantLayers } from './variantLayers.ts'
import { getPrimaryKey, parseVariantKey, type VariantKey } from './variantKeys.ts'

type Records = Record<string, unknown>
type Rule = (value: unknown) => boolean
const present: Rule = (value) => value !== undefined && value !== null
const filled: Rule = (value) => typeof value === 'string' && value !== ''
const list: Rule = (value) => Array.isArray(value) && value.length > 0
const isTrue: Rule = (value) => value === true
const number: Rule = (value) => typeof value === 'number'

/** The slide's optional fields in the order in which files hold them, each with what makes it worth writing. */
const slideFields: Record<keyof SlideFields, Rule> = {
  designRole: filled,
  groupId: filled,
  backgroundCue: present,
  notes: filled,
  tier: present,
  displayDurationMs: number,
  autoAdvance: present,
  textFlows: list,
  themeRef: present,
  stageTemplateRef: present,
  stageOnly: isTrue,
  contentSource: present,
  sourceAnchor: present,
  source: present,
  credits: list,
  styleOverrides: present,
  actions: list,
  quickCreateQuestion: present,
  game: present,
  templateForGame: filled,
  slideType: present,
  overlayFormats: present,
  sourceHighlightText: present,
  previewOnly: present,
  triggers: list,
  variables: present,
}
const variantFields = {
  backgroundColorRef: present,
  backgroundUrl: filled,
  backgroundEnabledOverride: present,
  projection: present,
  reformatRulesVersion: (value: unknown) => Boolean(value),
}

const pick = (source: object, rules: Record<string, Rule>): Records =>
  Object.fromEntries(
    Object.entries(rules)
      .map(([name, isWorthIt]) => [name, (source as Records)[name], isWorthIt] as const)
      .filter(([, value, isWorthIt]) => isWorthIt(value))
      .map(([name, value]) => [name, value]),
  )

const knownOfSlide = new Set(['id', 'name', 'order', 'primaryLanguage', 'primaryFormatId', 'variants', 'layers'])
const knownOfVariant = new Set(
  ['canvasSize', 'backgroundColor', 'layers', 'transition', 'textBuild', 'autoAdvance', 'snapshotName'].concat(
    Object.keys(variantFields),
  ),
)
/** Fields of another version or program: kept aside while the slide is open, written back as they were. */
function unknownFields(stored: object, known: Set<string>, rules: object = {}): { unknownFields?: Records } {
  const entries = Object.entries(stored).filter(([key]) => !known.has(key) && !(key in rules))
  return entries.length ? { unknownFields: Object.fromEntries(entries) } : {}
}

const nameOfSnapshot = (id: string) => id.charAt(0).toUpperCase() + id.slice(1)

export interface WriteOptions {
  /** True by default; false keeps what only the running editor can read, for the replicated document. */
  stripRuntime?: boolean
  themeRegistry?: ThemeRegistry
}

function toStoredVariant(variant: StoreVariant, layers: Layer[], stripRuntime: boolean): HeskSlideVariant {
  const { transition, autoAdvance } = variant
  const stored: HeskSlideVariant = {
    canvasSize: { ...variant.canvasSize },
    ...(variant.backgroundColor && { backgroundColor: variant.backgroundColor }),
    layers: stripRuntime ? layers.map(stripRuntimeLayerFields) : layers,
    ...pick(variant, variantFields),
  }
  if (transition) {
    const { type, durationMs, ...rest } = transition
    stored.transition = { type, duration: durationMs, ...rest }
  }
  if (variant.textBuild) stored.textBuild = variant.textBuild
  if (autoAdvance?.enabled) stored.autoAdvance = autoAdvance.afterMs
  if (variant.snapshotName !== nameOfSnapshot(variant.snapshotId)) stored.snapshotName = variant.snapshotName
  return { ...stored, ...variant.unknownFields }
}

export function storeSlideToHeskSlide(slide: StoreSlide, options: WriteOptions = {}): HeskSlide {
  const { stripRuntime = true, themeRegistry } = options
  const styleOverrides = evictStyleOverrideBuckets(slide.styleOverrides, themeRegistry)
  const hasOverrides = styleOverrides && Object.keys(styleOverrides.byTheme ?? {}).length > 0
  return {
    id: slide.id,
    name: slide.name,
    order: slide.order,
    ...pick({ ...slide, styleOverrides: hasOverrides ? styleOverrides : undefined }, slideFields),
    ...slide.unknownFields,
    primaryLanguage: slide.primaryLanguage,
    primaryFormatId: slide.primaryFormatId,
    variants: Object.fromEntries(
      Object.entries(slide.variants).map(([key, variant]) => [
        key,
        toStoredVariant(variant, getVariantLayers(slide, key), stripRuntime),
      ]),
    ),
  }
}
export const toStoredSlides = (slides: readonly StoreSlide[], options?: WriteOptions): HeskSlide[] =>
  slides.map((slide) => storeSlideToHeskSlide(slide, options))

const canvasOf = (formatId: string) => {
  const { width, height } = getCanvasFormat(formatId) ?? DEFAULT_CANVAS_SIZE
  return { width, height }
}

function toStoreVariant(key: VariantKey, stored: HeskSlideVariant, createdAt: number): StoreVariant {
  const parts = parseVariantKey(key) ?? { languageCode: 'en', formatId: 'widescreen', snapshotId: 'main' }
  const layers = Array.isArray(stored.layers) ? stored.layers : []
  normalizeLegacyLayers(layers)
  const variant: StoreVariant = {
    ...parts,
    snapshotName: stored.snapshotName || nameOfSnapshot(parts.snapshotId),
    layers,
    canvasSize: { ...(stored.canvasSize ?? canvasOf(parts.formatId)) },
    ...(stored.backgroundColor && { backgroundColor: stored.backgroundColor }),
    ...pick(stored, variantFields),
    createdAt,
  }
  if (stored.transition) {
    const { type, duration, ...rest } = stored.transition
    variant.transition = { type, durationMs: duration ?? 500, ...rest }
  }
  if (stored.textBuild?.type) variant.textBuild = stored.textBuild
  if (typeof stored.autoAdvance === 'number') variant.autoAdvance = { enabled: true, afterMs: stored.autoAdvance }
  return { ...variant, ...unknownFields(stored, knownOfVariant) }
}

/** Slides of the first versions had layers but no variants. */
function storedVariants(slide: HeskSlide & { layers?: Layer[] }, format?: CanvasFormat): HeskSlide['variants'] {
  if (Object.keys(slide.variants ?? {}).length || !slide.layers?.length) return slide.variants ?? {}
  const { width, height } = format ?? DEFAULT_CANVAS_SIZE
  const key = getPrimaryKey({
    primaryLanguage: slide.primaryLanguage || 'en',
    primaryFormatId: slide.primaryFormatId || format?.id || 'hd',
  })
  return { [key]: { canvasSize: { width, height }, layers: slide.layers } }
}

/** Old shapes inside the stored slide are repaired in place. */
export function heskSlideToStoreSlide(
  stored: HeskSlide,
  fileId: string,
  fileType: FileKind,
  formats?: readonly CanvasFormat[],
): StoreSlide {
  normalizeSlideSlotIds(stored)
  const createdAt = Date.now()
  const variants = Object.fromEntries(
    Object.entries(storedVariants(stored, formats?.[0]))
      .filter(([, variant]) => isRecord(variant))
      .map(([key, variant]) => [key, toStoreVariant(key, variant, createdAt)]),
  )
  const { primaryLanguage, primaryFormatId } = stored
  const primary =
    filled(primaryLanguage) && filled(primaryFormatId)
      ? { primaryLanguage, primaryFormatId, layers: variants[getPrimaryKey(stored)]?.layers ?? [] }
      : pickPrimaryVariant(variants, { fallbackFormatId: formats?.[0]?.id ?? 'hd', fallbackLanguage: 'en' })
  return {
    id: stored.id,
    name: stored.name,
    order: stored.order,
    fileId,
    fileType,
    createdAt,
    ...pick(stored, slideFields),
    ...primary,
    variants,
    ...unknownFields(stored, knownOfSlide, slideFields),
  }
}

export interface LoadedSlides {
  /** Their `fileType` is "design" until the caller, who knows the file's kind, sets it. */
  slides: StoreSlide[]
  availableFormats: CanvasFormat[]
  staleProjections: StaleProjection[]
}

const readFormats = (file: HeskFile) =>
  normalizeFormatList(
    (file.availableFormats ?? []).filter((format) => isRecord(format)).map((format) => normalizeCanvasFormat(format)),
  )
const soundSlides = (file: HeskFile) => (file.slides ?? []).filter((slide) => isRecord(slide))

function healSlides(converted: StoreSlide[], availableFormats: CanvasFormat[], fileId: string): LoadedSlides {
  const { slides: renumbered, remappedSlideCount } = dedupeLayerIds(converted)
  if (remappedSlideCount)
    console.info(`[layerIdDedup] healed ${remappedSlideCount} slide(s) with duplicate layer ids in file ${fileId}`)
  const healed = healProjectionStamps(healSlideCorruption(renumbered).slides)
  return { slides: healed.slides, availableFormats, staleProjections: healed.staleVariantKeys }
}

/** From a file as it was read to healed slides. The payload's own records are repaired in place and taken over. */
export function loadFileSlides(file: HeskFile, fileId: string): LoadedSlides {
  const formats = readFormats(file)
  const converted = soundSlides(file).map((slide) => heskSlideToStoreSlide(slide, fileId, 'design', formats))
  return healSlides(converted, formats, fileId)
}
/** The same slide by slide, for a large file that must not keep the window from drawing. */
export async function loadFileSlidesInSteps(
  file: HeskFile,
  fileId: string,
  breathe: () => Promise<void> | void,
): Promise<LoadedSlides> {
  const formats = readFormats(file)
  const converted: StoreSlide[] = []
  for (const slide of soundSlides(file)) {
    converted.push(heskSlideToStoreSlide(slide, fileId, 'design', formats))
    await breathe()
  }
  return healSlides(converted, formats, fileId)
}
