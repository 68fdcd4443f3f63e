import { pickSlidePassthroughFields } from '../../services/projectFolder/model/slides.ts'
import type {
  HeskSlide,
  HeskSlideVariant,
  StoreSlide,
  StoreVariant,
} from '../../services/projectFolder/model/records.ts'
import { getVariantLayers } from '../../services/projectFolder/model/variantLayers.ts'

const present = <T extends object>(record: T): T =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T

export const storedVariantFields: readonly (keyof HeskSlideVariant)[] = [
  'canvasSize',
  'backgroundColor',
  'backgroundColorRef',
  'backgroundUrl',
  'backgroundEnabledOverride',
  'projection',
  'reformatRulesVersion',
  'transition',
  'textBuild',
  'autoAdvance',
]

function storedVariant(variant: StoreVariant, layers: HeskSlideVariant['layers']): HeskSlideVariant {
  const { transition, autoAdvance } = variant
  const { durationMs, ...motion } = transition ?? { durationMs: 0, type: '' }
  return present({
    canvasSize: variant.canvasSize,
    backgroundColor: variant.backgroundColor,
    layers,
    backgroundColorRef: variant.backgroundColorRef,
    backgroundUrl: variant.backgroundUrl,
    backgroundEnabledOverride: variant.backgroundEnabledOverride,
    projection: variant.projection,
    reformatRulesVersion: variant.reformatRulesVersion,
    transition: transition && { ...motion, duration: durationMs },
    textBuild: variant.textBuild,
    autoAdvance: autoAdvance?.enabled ? autoAdvance.afterMs : undefined,
  }) as HeskSlideVariant
}

export function storedSlide(slide: StoreSlide): HeskSlide {
  const variants = Object.keys(slide.variants).map((key) => [
    key,
    storedVariant(slide.variants[key]!, getVariantLayers(slide, key)),
  ])
  return {
    id: slide.id,
    name: slide.name,
    order: slide.order,
    ...pickSlidePassthroughFields(slide),
    ...(slide.source !== undefined && { source: slide.source }),
    primaryLanguage: slide.primaryLanguage,
    primaryFormatId: slide.primaryFormatId,
    variants: Object.fromEntries(variants) as HeskSlide['variants'],
  }
}
