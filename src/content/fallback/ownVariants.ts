import { fitLayersToCanvas } from '../../layers/fitLayers.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { reflowLayers } from '../../layers/reflow/reflowLayers.ts'
import { builtInCanvasFormat, sameFormat, type CanvasIntent } from '../../model/canvasFormats.ts'
import { formatIdOfVariantKey } from '../../model/formatLists.ts'
import { pickVariantEntry } from '../../model/pickVariantEntry.ts'
import type { HeskSlide, HeskSlideVariant } from '../../model/records.ts'
import { getVariantKey, type VariantKey } from '../../model/variantKeys.ts'

export interface VariantEntry {
  variantKey: VariantKey
  variant: HeskSlideVariant
}
/** Stage screens and broadcasts show a slide in a layout of their own; all other screens show its design. */
export type IntentClass = 'stage' | 'broadcast' | 'audience'
export const intentClassOf = (intent: CanvasIntent | undefined): IntentClass =>
  intent === 'stage' ? intent : intent === 'broadcast' || intent === 'lower-third' ? 'broadcast' : 'audience'
export const intentClassOfKey = (key: VariantKey): IntentClass =>
  intentClassOf(builtInCanvasFormat(formatIdOfVariantKey(key))?.intent)

const aspectTolerance = 0.01
const reformatRulesVersion = 2

export function primaryEntry(slide: HeskSlide): VariantEntry | null {
  const entry = pickVariantEntry(slide)
  return entry && { variantKey: entry[0], variant: entry[1] }
}
/** An empty variant beside a designed one is a format that nobody has laid out yet. */
const isUsable = (slide: HeskSlide, { layers }: HeskSlideVariant) =>
  layers.length > 0 || !primaryEntry(slide)?.variant.layers.length

export function findOwnVariant(slide: HeskSlide, formatId: string): VariantEntry | null {
  const [variantKey = '', variant] = pickVariantEntry(slide, formatId) ?? []
  return variant && sameFormat(formatIdOfVariantKey(variantKey), formatId) && isUsable(slide, variant)
    ? { variantKey, variant }
    : null
}

/** One of the same size, else of the same shape. What was laid out for the stage or a broadcast is no design for the room. */
export function findSameShapeVariant(slide: HeskSlide, { width, height }: Size): VariantEntry | null {
  const entries = Object.keys(slide.variants)
    .filter((key) => intentClassOfKey(key) === 'audience')
    .flatMap((key) => findOwnVariant(slide, formatIdOfVariantKey(key)) ?? [])
  const all = [primaryEntry(slide) ?? [], entries].flat()
  const hasSize = ({ variant: { canvasSize } }: VariantEntry) =>
    canvasSize.width === width && canvasSize.height === height
  const hasShape = ({ variant: { canvasSize } }: VariantEntry) =>
    Math.abs(canvasSize.width / canvasSize.height - width / height) < aspectTolerance
  return all.find(hasSize) ?? all.find(hasShape) ?? null
}

export interface ReformatResult extends VariantEntry {
  rung: 'reflow' | 'letterbox'
}
function tryReflow(
  slide: HeskSlide,
  { layers, canvasSize }: HeskSlideVariant,
  to: Size,
  formatId: string,
): Layer[] | null {
  try {
    const reflowed = reflowLayers(layers, canvasSize, to, {
      type: 'reflow',
      reflowOptions: { role: slide.designRole ?? null },
    })
    return reflowed.length === layers.length ? reflowed : null
  } catch (err) {
    console.warn('[reformat-rung] reflow failed — falling back to letterbox', { slideId: slide.id, formatId, err })
    return null
  }
}

/** The slide's own design in another shape; whole and in the middle where it can't be reflowed. */
export function reformatVariant(
  slide: HeskSlide,
  source: HeskSlideVariant,
  { width, height }: Size,
  formatId: string,
): ReformatResult {
  const canvasSize = { width, height }
  const reflowed = tryReflow(slide, source, canvasSize, formatId)
  const layers = reflowed ?? fitLayersToCanvas(source.layers, source.canvasSize, canvasSize)
  const { transition: _own, projection: _stamp, ...rest } = source
  const variant: HeskSlideVariant = { ...rest, canvasSize, layers, reformatRulesVersion }
  const variantKey = getVariantKey(slide.primaryLanguage || 'en', formatId, 'main')
  return { variantKey, variant, rung: reflowed ? 'reflow' : 'letterbox' }
}
