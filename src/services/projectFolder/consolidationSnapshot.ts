import { computeTemplateHash } from '../../layers/signatures.ts'
import type { StoreSlide } from '../../model/records.ts'
import type { VariantKey } from '../../model/variantKeys.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'

/** From a slide's id to a text that is equal as long as its layers are. */
export type SignatureMap = Pick<ReadonlyMap<string, string>, 'get'>

/** Computed when it is asked for: the store replaces slides and never writes into them, and opening must not wait. */
export function buildSignatureMap(slides: readonly StoreSlide[]): SignatureMap {
  const byId = new Map(slides.map((slide) => [slide.id, slide]))
  const sign = (slide: StoreSlide) =>
    (Object.keys(slide.variants).sort() as VariantKey[])
      .map((key) => `${key}:${computeTemplateHash({ layers: getVariantLayers(slide, key) })}`)
      .join()
  return {
    get(slideId) {
      const slide = byId.get(slideId)
      return slide && sign(slide)
    },
  }
}

let snapshot: unknown = null

/** The slides' signatures as they were when the project opened; null while none is open. */
export const getConsolidationSnapshot = (): unknown => snapshot
export const setConsolidationSnapshot = (value: unknown): void => void (snapshot = value)
export const clearConsolidationSnapshot = (): void => setConsolidationSnapshot(null)
