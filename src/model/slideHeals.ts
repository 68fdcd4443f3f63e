import type { Layer } from '../layers/layer.ts'
import { sameFormat } from './canvasFormats.ts'
import { isRecord, jsonValuesEqual } from './equality.ts'
import type { StoreSlide, StoreVariant, TextFlow } from './records.ts'
import { getVariantLayers, withVariantLayers } from './variantLayers.ts'

/** The list itself when no layer repeats another one: same id, same content. */
function withoutRepeats(layers: Layer[]): Layer[] {
  const byId = new Map<unknown, Layer[]>()
  const kept = layers.filter((layer) => {
    if (!isRecord(layer)) return true
    const holders = byId.get(layer.id) ?? []
    if (holders.some((holder) => jsonValuesEqual(holder, layer))) return false
    byId.set(layer.id, [...holders, layer])
    return true
  })
  return kept.length === layers.length ? layers : kept
}

/** One entry for each role, each key once; the first one stays. */
export function dedupeTextFlows<T extends readonly TextFlow[] | undefined>(
  textFlows: T,
): { textFlows: T; duplicateTextFlowRolesRemoved: number; duplicateTextFlowKeysRemoved: number } {
  const roles = new Set<string>()
  let duplicateTextFlowKeysRemoved = 0
  const once = (keys: string[] | undefined) => {
    if (!Array.isArray(keys)) return keys
    const unique = [...new Set(keys)]
    duplicateTextFlowKeysRemoved += keys.length - unique.length
    return unique
  }
  const kept = (textFlows ?? []).filter((flow) => !roles.has(flow?.role) && roles.add(flow?.role))
  const cleaned = kept.map((flow) => {
    if (!isRecord(flow)) return flow
    const before = duplicateTextFlowKeysRemoved
    const [members, excluded] = [once(flow.members), once(flow.excluded)]
    return duplicateTextFlowKeysRemoved === before
      ? flow
      : { ...flow, ...(members && { members }), ...(excluded && { excluded }) }
  })
  const duplicateTextFlowRolesRemoved = (textFlows?.length ?? 0) - kept.length
  return {
    textFlows: duplicateTextFlowRolesRemoved || duplicateTextFlowKeysRemoved ? (cleaned as unknown as T) : textFlows,
    duplicateTextFlowRolesRemoved,
    duplicateTextFlowKeysRemoved,
  }
}

const report = (
  name: string,
  layers: number,
  flows: { duplicateTextFlowRolesRemoved: number; duplicateTextFlowKeysRemoved: number },
) =>
  console.warn(
    `[slideCorruptionHeal] healed ${name}: ${layers} duplicate layer(s), ${flows.duplicateTextFlowRolesRemoved} duplicate textFlow ` +
      `role(s), ${flows.duplicateTextFlowKeysRemoved} duplicate textFlow member/excluded key(s)`,
  )

function healSlide(slide: StoreSlide): StoreSlide {
  let duplicateLayersRemoved = 0
  let healed = slide
  for (const key of Object.keys(slide.variants)) {
    const layers = getVariantLayers(healed, key)
    const kept = withoutRepeats(layers)
    if (kept === layers) continue
    duplicateLayersRemoved += layers.length - kept.length
    healed = withVariantLayers(healed, key, kept)
  }
  const flows = dedupeTextFlows(slide.textFlows)
  if (flows.textFlows !== slide.textFlows) healed = { ...healed, textFlows: flows.textFlows! }
  if (healed !== slide) report(`slide "${slide.id}"`, duplicateLayersRemoved, flows)
  return healed
}

export function healSlideCorruption(slides: StoreSlide[]): { slides: StoreSlide[]; healedCount: number } {
  const healed = slides.map(healSlide)
  const healedCount = healed.filter((slide, index) => slide !== slides[index]).length
  return { slides: healedCount ? healed : slides, healedCount }
}

function healStoredSlide(slide: unknown): unknown {
  if (!isRecord(slide)) return slide
  let duplicateLayersRemoved = 0
  const variants = isRecord(slide.variants) ? slide.variants : {}
  const healedVariants = Object.entries(variants).map(([key, variant]) => {
    if (!isRecord(variant) || !Array.isArray(variant.layers)) return [key, variant]
    const kept = withoutRepeats(variant.layers as Layer[])
    duplicateLayersRemoved += variant.layers.length - kept.length
    return [key, kept === variant.layers ? variant : { ...variant, layers: kept }]
  })
  const flows = dedupeTextFlows(Array.isArray(slide.textFlows) ? (slide.textFlows as TextFlow[]) : undefined)
  const flowsChanged = flows.duplicateTextFlowRolesRemoved + flows.duplicateTextFlowKeysRemoved > 0
  if (!duplicateLayersRemoved && !flowsChanged) return slide
  report(`manifest slide "${typeof slide.id === 'string' ? slide.id : '<unknown>'}"`, duplicateLayersRemoved, flows)
  return {
    ...slide,
    ...(duplicateLayersRemoved && { variants: Object.fromEntries(healedVariants) as unknown }),
    ...(flowsChanged && { textFlows: flows.textFlows }),
  }
}

/** The same for a file as it was read, of which nothing can be taken for granted. */
export function healManifestSlides<T>(payload: T): T {
  if (!isRecord(payload) || !Array.isArray(payload.slides)) return payload
  const before: unknown[] = payload.slides
  const slides = before.map(healStoredSlide)
  return slides.some((slide, index) => slide !== before[index]) ? { ...payload, slides } : payload
}

export interface PrimaryVariant {
  primaryFormatId: string
  primaryLanguage: string
  layers: Layer[]
}
/** The variant that a slide shows first when the file doesn't say: language counts before format. */
export function pickPrimaryVariant(
  variants: Record<string, StoreVariant> | undefined,
  { fallbackFormatId = 'hd', fallbackLanguage = 'en' }: { fallbackFormatId?: string; fallbackLanguage?: string } = {},
): PrimaryVariant {
  const all = Object.values(variants ?? {})
  const ofLanguage = all.filter((variant) => variant.languageCode === fallbackLanguage)
  const chosen = ofLanguage.find((variant) => sameFormat(variant.formatId, fallbackFormatId)) ?? ofLanguage[0] ?? all[0]
  return {
    primaryFormatId: chosen?.formatId ?? fallbackFormatId,
    primaryLanguage: chosen?.languageCode ?? fallbackLanguage,
    layers: chosen?.layers ?? [],
  }
}
