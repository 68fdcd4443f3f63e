import type { Layer } from '../../layers/layer.ts'
import { fingerprintOf } from '../../model/contentFingerprints.ts'
import type { ContentSource, StoreSlide } from '../../model/records.ts'
import type { VariantKey } from '../../model/variantKeys.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'

/** Stands for the theme of words that were laid out without one, in the program's own look. */
export const programLookId = 'program-default'

/** Slides with the same key hold the same words and flow together. */
export const streamKeyOf = (slide: StoreSlide): string => slide.contentSource?.streamId ?? slide.id
/** The slides that have a content source, by stream, in their order. */
export function groupIntoStreams(slides: readonly StoreSlide[]): StoreSlide[][] {
  const streams = new Map<string, StoreSlide[]>()
  for (const slide of slides.filter(({ contentSource }) => contentSource))
    streams.set(streamKeyOf(slide), [...(streams.get(streamKeyOf(slide)) ?? []), slide])
  return [...streams.values()]
}
export function withoutSlice({ slice: _own, ...source }: ContentSource): ContentSource {
  return source
}

/** The variants that follow the slide's words. */
export const projectedKeysOf = (slide: StoreSlide): VariantKey[] =>
  Object.keys(slide.contentSource ? slide.variants : {}).filter(
    (key) => slide.variants[key]!.projection?.origin === 'projected',
  )
export const projectorOwnsSlide = (slide: StoreSlide): boolean => projectedKeysOf(slide).length > 0

/** What the projector put on a slide, as against what the user added to it. */
export const isProjectedLayer = (layer: Layer): boolean => Boolean(layer.templateProvenance ?? layer.spineOrigin)
export const shownWordsHash = (layers: readonly Layer[]): string =>
  fingerprintOf(layers.flatMap((layer) => (isProjectedLayer(layer) && layer.text?.content) || []))
/**
 * Its words were changed on a way that didn't lead through the source, as by a crash in the middle of typing. Laying it out
 * anew would take them away.
 */
export function isRetyped(slide: StoreSlide, key: VariantKey): boolean {
  const { wordsHash } = slide.variants[key]!.projection ?? {}
  return wordsHash !== undefined && wordsHash !== shownWordsHash(getVariantLayers(slide, key))
}

export function withOrigin(slide: StoreSlide, key: VariantKey, origin: 'projected' | 'detached'): StoreSlide {
  const { projectionStale: _settled, ...variant } = slide.variants[key]!
  const { wordsHash: _outdated, ...stamp } = variant.projection!
  const variants = { ...slide.variants, [key]: { ...variant, projection: { ...stamp, origin } } }
  return { ...slide, variants, updatedAt: Date.now() }
}
