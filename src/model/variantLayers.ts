import type { Layer } from '../layers/layer.ts'
import type { StoreSlide } from './records.ts'
import { getPrimaryKey, type VariantKey } from './variantKeys.ts'

type WithVariants = Pick<StoreSlide, 'primaryLanguage' | 'primaryFormatId' | 'variants'> & { layers?: Layer[] }

/** The slide's own `layers` are those of its primary variant. */
export const getVariantLayers = (slide: WithVariants, key: VariantKey): Layer[] =>
  (key === getPrimaryKey(slide) ? slide.layers : undefined) ?? slide.variants[key]?.layers ?? []

/** The slide's fields to merge so that the variant holds the layers and the primary copy stays in step. */
export function variantLayersPatch(
  slide: StoreSlide,
  key: VariantKey,
  layers: Layer[],
): Pick<StoreSlide, 'variants'> & { layers?: Layer[] } {
  const variant = slide.variants[key]
  return {
    variants: variant ? { ...slide.variants, [key]: { ...variant, layers } } : slide.variants,
    ...(key === getPrimaryKey(slide) && { layers }),
  }
}
export const withVariantLayers = (slide: StoreSlide, key: VariantKey, layers: Layer[]): StoreSlide => ({
  ...slide,
  ...variantLayersPatch(slide, key, layers),
})

/** Changes layers in every variant. The slide itself when `change` answers each layer unchanged. */
export const mapSlideLayers = (slide: StoreSlide, change: (layer: Layer) => Layer): StoreSlide =>
  Object.keys(slide.variants).reduce((next, key) => {
    const layers = getVariantLayers(slide, key)
    const changed = layers.map(change)
    return changed.some((layer, index) => layer !== layers[index]) ? withVariantLayers(next, key, changed) : next
  }, slide)
