import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import {
  builtInCanvasFormat,
  CANVAS_FORMAT_PRESETS,
  DEFAULT_CANVAS_SIZE,
  getCanvasFormat,
  normalizeFormatId,
  sameFormat,
  type CanvasFormat,
  type CanvasIntent,
} from './canvasFormats.ts'
import { detectCanvasFormat, synthesizeCanvasFormat } from './formatOfSize.ts'
import type { HeskFile, HeskSlideVariant, StoreVariant } from './records.ts'
import { filterVariantKeys, getVariantKey, parseVariantKey, type VariantKey } from './variantKeys.ts'

type AnyFormat = Partial<CanvasFormat> & { id: string; name?: string }
const namedIntents: [RegExp, CanvasIntent][] = [
  [/stage|confidence/i, 'stage'],
  [/signage|lobby/i, 'signage'],
  [/broadcast|stream/i, 'broadcast'],
  [/letter|\ba[3-6]\b|print|postcard|card|flyer/i, 'print'],
]

/** From the preset of the id, else from the name, else from the shape. */
export function inferFormatIntent(format: AnyFormat): CanvasIntent {
  if (format.intent) return format.intent
  const preset = builtInCanvasFormat(format.id)
  const name = `${format.id} ${format.label ?? ''}`
  const named = namedIntents.find(([pattern]) => pattern.test(name))?.[1]
  const { width = 0, height = 0 } = format
  return preset?.intent ?? named ?? synthesizeCanvasFormat(format.id, { width, height }).intent
}

/** A record of any version, completed; a complete one is answered as it is. */
export function normalizeCanvasFormat(format: AnyFormat): CanvasFormat {
  const preset = CANVAS_FORMAT_PRESETS.find((candidate) => candidate.id === format.id)
  const { width, height } = { ...(preset ?? DEFAULT_CANVAS_SIZE), ...format }
  const label = format.label ?? format.name ?? preset?.label ?? format.id
  const whole = {
    label,
    shortLabel: preset && label === preset.label ? preset.shortLabel : label,
    width,
    height,
    ratio: detectCanvasFormat({ width, height }).ratio,
    intent: inferFormatIntent({ ...format, label, width, height }),
    isBuiltIn: preset?.width === width && preset.height === height,
  }
  const missing = Object.entries(whole).filter(([key]) => (format as Record<string, unknown>)[key] === undefined)
  return (missing.length ? { ...format, ...Object.fromEntries(missing) } : format) as CanvasFormat
}

/** Each id once, entries without one left out. */
export function normalizeFormatList(formats: readonly CanvasFormat[] | null | undefined): CanvasFormat[] {
  const ids = new Set<string>()
  return (formats ?? []).filter((format) => format?.id && !ids.has(format.id) && ids.add(format.id))
}

/** The presenting console's list of {id, name, width, height}. */
export const normalizePresentationFormats = (formats: unknown): CanvasFormat[] =>
  (Array.isArray(formats) ? (formats as AnyFormat[]) : [])
    .filter((format) => format?.id)
    .map((format) => normalizeCanvasFormat({ ...getCanvasFormat(format.id), ...withoutEmpty(format) }))
const withoutEmpty = (format: AnyFormat): AnyFormat => {
  const { id, name, width, height } = format
  return { id, ...(name && { label: name }), ...(width && height && { width, height }) }
}

export const withPresentationFormats = (
  formats: readonly CanvasFormat[],
  added: readonly CanvasFormat[] | null | undefined,
): CanvasFormat[] =>
  (added ?? []).reduce(
    (list, format) => (list.some((known) => sameFormat(known.id, format.id)) ? list : [...list, format]),
    [...formats],
  )

/** The format part of a key in canonical form, or empty. */
export const formatIdOfVariantKey = (key: VariantKey): string => {
  const formatId = parseVariantKey(key)?.formatId
  return formatId ? normalizeFormatId(formatId) : ''
}

/** A file without a list offers every format. */
export const isFormatAvailable = (formatId: string, formats: readonly { id: string }[] | undefined): boolean =>
  !formats?.length || formats.some((format) => sameFormat(format.id, formatId))

/** What a presentation is shown in when nobody asks for a format. */
export const defaultFormatIdOf = (
  file: Partial<Pick<HeskFile, 'slides' | 'formats' | 'availableFormats'>>,
): string | undefined => {
  const id = file.slides?.[0]?.primaryFormatId || file.availableFormats?.[0]?.id || file.formats?.[0]
  return id ? normalizeFormatId(id) : undefined
}

type AnyVariant = HeskSlideVariant | StoreVariant

/** A format made from the canvas of a slide that uses it, for an id that nobody describes. */
export function synthesizeVariantFormat(
  formatId: string,
  formats: readonly CanvasFormat[],
  variant: Pick<AnyVariant, 'canvasSize'> | undefined,
): CanvasFormat | undefined {
  return getCanvasFormat(formatId, formats) ?? (variant && synthesizeCanvasFormat(formatId, variant.canvasSize))
}

/** The formats that the variants use and the file does not declare yet. */
export function declareOnWriteFormats(
  variants: Record<VariantKey, AnyVariant>,
  formats: readonly CanvasFormat[],
): CanvasFormat[] {
  const used = Object.entries(variants).flatMap(([key, variant]) => {
    const formatId = parseVariantKey(key)?.formatId
    return formatId ? [synthesizeVariantFormat(formatId, formats, variant)!] : []
  })
  return withPresentationFormats(formats, used).slice(formats.length)
}

export interface FillFormatsOptions {
  variants: Record<VariantKey, StoreVariant>
  formats: readonly CanvasFormat[]
  primaryFormatId: string
  languageCode: string
  /** Lays the layers out for another canvas. */
  reflow: (layers: Layer[], from: Size, to: Size) => Layer[]
}
/** Adds a variant for each of the file's formats that a slide lacks, made from its primary one. */
export function fillFileFormats({
  variants,
  formats,
  primaryFormatId,
  languageCode,
  reflow,
}: FillFormatsOptions): Record<VariantKey, StoreVariant> {
  const keys = filterVariantKeys(variants, { languageCode, snapshotId: 'main' })
  const primaryKey = keys.find((key) => formatIdOfVariantKey(key) === normalizeFormatId(primaryFormatId)) ?? keys[0]
  const primary = primaryKey ? variants[primaryKey] : Object.values(variants)[0]
  const missing = formats.filter((format) => !keys.some((key) => sameFormat(formatIdOfVariantKey(key), format.id)))
  if (!primary || !missing.length) return variants
  const { thumbnail: _picture, projection: _stamp, ...shared } = primary
  const added = missing.map((format) => {
    const canvasSize = { width: format.width, height: format.height }
    const layers = reflow(primary.layers, primary.canvasSize, canvasSize)
    const variant = { ...shared, languageCode, formatId: format.id, snapshotId: 'main', snapshotName: 'Main' }
    return [getVariantKey(languageCode, format.id, 'main'), { ...variant, canvasSize, layers }] as const
  })
  return { ...variants, ...Object.fromEntries(added) }
}
