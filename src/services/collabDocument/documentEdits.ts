import type { Layer } from '../../layers/layer.ts'
import type { HeskFile, HeskSlide, HeskSlideVariant } from '../../model/records.ts'
import type { VariantAddress, VariantKey } from '../../model/variantKeys.ts'

/** Who made a change; the document's own undo history records only some of them. */
export type EditOrigin = unknown
export type Patch<T> = { [K in keyof T]?: T[K] | undefined }

/** What the editor asks of the replicated copy of an open file. Unknown slides and variants make an edit throw. */
export interface DocumentEdits {
  hasVariant(address: VariantAddress): boolean
  getLayers(address: VariantAddress): Layer[]
  getSlideIds(): string[]
  getSlideMeta(slideId: string): Omit<HeskSlide, 'variants'>
  getVariantMeta(slideId: string, variantKey: VariantKey): Omit<HeskSlideVariant, 'layers'>
  getDocumentMeta(): Omit<HeskFile, 'slides'>
  serialize(): HeskFile
  updateLayerProps(address: VariantAddress, layerId: string, patch: Patch<Layer>, origin?: EditOrigin): void
  insertLayer(address: VariantAddress, layer: Layer, index?: number, origin?: EditOrigin): void
  removeLayers(address: VariantAddress, layerIds: readonly string[], origin?: EditOrigin): void
  reorderLayers(address: VariantAddress, layerIds: readonly string[], origin?: EditOrigin): void
  setVariantLayers(address: VariantAddress, layers: readonly Layer[], origin?: EditOrigin): void
  insertSlide(slide: HeskSlide, index?: number, origin?: EditOrigin): void
  removeSlides(slideIds: readonly string[], origin?: EditOrigin): void
  reorderSlides(slideIds: readonly string[], origin?: EditOrigin): void
  updateSlideMeta(slideId: string, patch: Patch<Omit<HeskSlide, 'variants'>>, origin?: EditOrigin): void
  addVariant(slideId: string, variantKey: VariantKey, variant: HeskSlideVariant, origin?: EditOrigin): void
  removeVariant(slideId: string, variantKey: VariantKey, origin?: EditOrigin): void
  updateVariantMeta(
    slideId: string,
    variantKey: VariantKey,
    patch: Patch<Omit<HeskSlideVariant, 'layers'>>,
    origin?: EditOrigin,
  ): void
  updateDocumentMeta(patch: Patch<Omit<HeskFile, 'slides'>>, origin?: EditOrigin): void
  /** Edits made inside are one undo step and one notice. */
  transact<T>(work: () => T, origin?: EditOrigin): T
}
