import * as Y from 'yjs'
import type { Layer } from '../../layers/layer.ts'
import type { HeskFile, HeskSlide, HeskSlideVariant } from '../../model/records.ts'
import type { VariantAddress, VariantKey } from '../../model/variantKeys.ts'
import type { DocumentEdits, EditOrigin, Patch } from './documentEdits.ts'
import { writeLayerList } from './layerLists.ts'
import { documentMapOf, editedSlides, hydrateManifest, readManifest, serializeManifest, slidesOf } from './manifest.ts'
import { localEditOrigin, repairOrigin } from './origins.ts'
import {
  isList,
  isMap,
  repairNumbers,
  toPlainRecord,
  toPlainValue,
  toReplicatedValue,
  writeKey,
  type ReplicatedList,
  type ReplicatedMap,
} from './replicatedValues.ts'
import {
  createSchemaRepairReport,
  dropRepeats,
  geometryKeys,
  repairLayerList,
  type SchemaRepairReport,
} from './schemaRepair.ts'

const refuse = (message: string): never => {
  throw new Error(`CollabDocument: ${message}`)
}
const indexOfId = (list: ReplicatedList, id: string) =>
  list.toArray().findIndex((entry) => isMap(entry) && entry.get('id') === id)

function listUnder(map: ReplicatedMap, key: string): ReplicatedList {
  const held = map.get(key)
  if (isList(held)) return held
  const made: ReplicatedList = new Y.Array()
  map.set(key, made)
  return made
}
function insertAt(list: ReplicatedList, value: unknown, index = list.length): void {
  list.insert(Math.max(0, Math.min(index, list.length)), [toReplicatedValue(value)])
}
function removeIds(list: ReplicatedList, ids: readonly string[]): void {
  const entries = list.toArray()
  for (let index = entries.length - 1; index >= 0; index--) {
    const entry = entries[index]
    if (isMap(entry) && ids.includes(entry.get('id') as string)) list.delete(index, 1)
  }
}
/** Order is a field of each entry; entries never move in their list. */
function writePositions(list: ReplicatedList, ids: readonly string[], key: string): void {
  const entries = list.toArray().filter(isMap)
  const byId = new Map(entries.map((entry) => [entry.get('id'), entry]))
  const named = [...new Set(ids)].flatMap((id) => byId.get(id) ?? [])
  const rest = entries.filter((entry) => !named.includes(entry))
  ;[...named, ...rest].forEach((entry, position) => writeKey(entry, key, position))
}
const applyPatch = (map: ReplicatedMap, patch: object) => {
  for (const [key, value] of Object.entries(patch)) writeKey(map, key, value)
}

/** The replicated copy of one open file: everybody who holds it ends with the same content. */
export class CollabDocument implements DocumentEdits {
  constructor(readonly doc: Y.Doc) {}

  static fromManifest = (file: HeskFile) => new CollabDocument(hydrateManifest(file))
  static fromDoc = (doc: Y.Doc) => new CollabDocument(doc)

  destroy(): void {
    this.doc.destroy()
  }
  transact<T>(work: () => T, origin: EditOrigin = localEditOrigin): T {
    return this.doc.transact(work, origin)
  }

  hasVariant({ slideId, variantKey }: VariantAddress): boolean {
    const variants = this.findSlide(slideId)?.get('variants')
    return isMap(variants) && isMap(variants.get(variantKey))
  }
  /** `read` holds layers that were read before and have not changed since; new ones are added to it. */
  getLayers(address: VariantAddress, read?: WeakMap<object, Layer>): Layer[] {
    return (this.layersOf(address)?.toArray() ?? []).map((entry) => {
      const known = isMap(entry) ? read?.get(entry) : undefined
      const layer = known ?? (toPlainValue(entry) as Layer)
      if (isMap(entry)) read?.set(entry, layer)
      return layer
    })
  }
  getSlideIds(): string[] {
    const ids = (slidesOf(this.doc)?.toArray() ?? []).map((slide) => isMap(slide) && slide.get('id'))
    return ids.filter((id) => typeof id === 'string')
  }
  getSlideMeta(slideId: string): Omit<HeskSlide, 'variants'> {
    return toPlainRecord(this.resolveSlide(slideId), ['variants', 'layers']) as unknown as HeskSlide
  }
  getVariantMeta(slideId: string, variantKey: VariantKey): Omit<HeskSlideVariant, 'layers'> {
    return toPlainRecord(this.resolveVariant({ slideId, variantKey }), ['layers']) as unknown as HeskSlideVariant
  }
  getDocumentMeta(): Omit<HeskFile, 'slides'> {
    return toPlainRecord(documentMapOf(this.doc), ['slides']) as unknown as HeskFile
  }
  serialize(): HeskFile {
    return serializeManifest(this.doc)
  }

  updateLayerProps(address: VariantAddress, layerId: string, patch: Patch<Layer>, origin?: EditOrigin): void {
    const layers = this.layersOf(address)
    const layer = layers?.toArray().find((entry) => isMap(entry) && entry.get('id') === layerId)
    if (!isMap(layer))
      return refuse(`unknown layerId "${layerId}" in variant "${address.variantKey}" on slide "${address.slideId}"`)
    this.transact(() => applyPatch(layer, patch), origin)
  }
  insertLayer(address: VariantAddress, layer: Layer, index?: number, origin?: EditOrigin): void {
    const variant = this.resolveVariant(address)
    this.transact(() => {
      const layers = listUnder(variant, 'layers')
      const held = indexOfId(layers, layer.id)
      if (held >= 0) layers.delete(held, 1)
      insertAt(layers, layer, index)
    }, origin)
  }
  removeLayers(address: VariantAddress, layerIds: readonly string[], origin?: EditOrigin): void {
    const layers = this.layersOf(address)
    if (layers) this.transact(() => removeIds(layers, layerIds), origin)
  }
  reorderLayers(address: VariantAddress, layerIds: readonly string[], origin?: EditOrigin): void {
    const layers = this.layersOf(address)
    if (layers) this.transact(() => writePositions(layers, layerIds, 'zIndex'), origin)
  }
  setVariantLayers(address: VariantAddress, layers: readonly Layer[], origin?: EditOrigin): void {
    const variant = this.resolveVariant(address)
    this.transact(() => writeLayerList(listUnder(variant, 'layers'), layers), origin)
  }

  insertSlide(slide: HeskSlide, index?: number, origin?: EditOrigin): void {
    if ('layers' in slide)
      refuse(
        'insertSlide received a slide record carrying a "layers" key — HeskSlide has no slide-level layers field ' +
          '(only HeskSlideVariant.layers does); convert via storeSlideToHeskSlide (or strip the denorm cache) before ' +
          'inserting.',
      )
    if (this.findSlide(slide.id)) refuse(`duplicate slide id "${slide.id}"`)
    this.transact(() => insertAt(listUnder(documentMapOf(this.doc), 'slides'), slide, index), origin)
  }
  removeSlides(slideIds: readonly string[], origin?: EditOrigin): void {
    const slides = slidesOf(this.doc)
    if (slides) this.transact(() => removeIds(slides, slideIds), origin)
  }
  reorderSlides(slideIds: readonly string[], origin?: EditOrigin): void {
    const slides = slidesOf(this.doc)
    if (slides) this.transact(() => writePositions(slides, slideIds, 'order'), origin)
  }
  updateSlideMeta(slideId: string, patch: Patch<Omit<HeskSlide, 'variants'>>, origin?: EditOrigin): void {
    if ('variants' in patch)
      refuse(
        `updateSlideMeta cannot set "variants" on slide "${slideId}" — variants have their own mutators ` +
          '(addVariant/removeVariant/updateVariantMeta).',
      )
    if ('layers' in patch)
      refuse(
        `updateSlideMeta cannot set "layers" on slide "${slideId}" — HeskSlide has no slide-level layers field — see ` +
          "insertSlide's doc comment.",
      )
    const slide = this.resolveSlide(slideId)
    this.transact(() => applyPatch(slide, patch), origin)
  }

  addVariant(slideId: string, variantKey: VariantKey, variant: HeskSlideVariant, origin?: EditOrigin): void {
    const slide = this.resolveSlide(slideId)
    const held = slide.get('variants')
    if (isMap(held) && held.has(variantKey)) refuse(`duplicate variantKey "${variantKey}" on slide "${slideId}"`)
    this.transact(() => {
      if (!isMap(held)) slide.set('variants', new Y.Map())
      ;(slide.get('variants') as ReplicatedMap).set(variantKey, toReplicatedValue(variant))
    }, origin)
  }
  removeVariant(slideId: string, variantKey: VariantKey, origin?: EditOrigin): void {
    const variants = this.resolveSlide(slideId).get('variants')
    if (isMap(variants)) this.transact(() => variants.delete(variantKey), origin)
  }
  updateVariantMeta(
    slideId: string,
    variantKey: VariantKey,
    patch: Patch<Omit<HeskSlideVariant, 'layers'>>,
    origin?: EditOrigin,
  ): void {
    if ('layers' in patch)
      refuse(
        `updateVariantMeta cannot set "layers" on slide "${slideId}" variant "${variantKey}" — use the layer mutators ` +
          '(insertLayer/removeLayers/reorderLayers/setVariantLayers/updateLayerProps).',
      )
    const variant = this.resolveVariant({ slideId, variantKey })
    this.transact(() => applyPatch(variant, patch), origin)
  }
  updateDocumentMeta(patch: Patch<Omit<HeskFile, 'slides'>>, origin?: EditOrigin): void {
    if ('slides' in patch)
      refuse(
        'updateDocumentMeta cannot set "slides" — slides have their own mutators ' +
          '(insertSlide/removeSlides/reorderSlides/updateSlideMeta).',
      )
    this.transact(() => applyPatch(documentMapOf(this.doc), patch), origin)
  }

  repairVariantLayers(address: VariantAddress, origin: EditOrigin = repairOrigin): SchemaRepairReport {
    const layers = this.layersOf(address)
    return layers ? this.transact(() => repairLayerList(layers), origin) : createSchemaRepairReport()
  }
  /** What is written to disk. Slides that were not edited are the same records every time: never write into them. */
  read(): HeskFile {
    return readManifest(this.doc)
  }
  dropRepeatedSlides(): void {
    const slides = slidesOf(this.doc)
    if (slides) this.transact(() => dropRepeats(slides, 'slide'), repairOrigin)
  }
  /** Before saving: what several editors did at once can leave any variant that was edited in need of it. */
  repairEditedVariants(): void {
    this.dropRepeatedSlides()
    const slides = editedSlides(this.doc)
    this.transact(() => {
      for (const slide of slides) {
        const variants = slide.get('variants')
        for (const variant of isMap(variants) ? variants.values() : []) {
          const layers = isMap(variant) ? variant.get('layers') : undefined
          if (isList(layers)) repairLayerList(layers)
        }
      }
    }, repairOrigin)
  }
  /** Makes the document savable again after a peer wrote a number that is none. Answers how many there were. */
  repairNumbers(): number {
    return this.transact(() => repairNumbers(documentMapOf(this.doc), geometryKeys), repairOrigin)
  }

  private findSlide(slideId: string): ReplicatedMap | undefined {
    return slidesOf(this.doc)
      ?.toArray()
      .find((slide): slide is ReplicatedMap => isMap(slide) && slide.get('id') === slideId)
  }
  private resolveSlide(slideId: string): ReplicatedMap {
    return this.findSlide(slideId) ?? refuse(`unknown slideId "${slideId}"`)
  }
  private resolveVariant({ slideId, variantKey }: VariantAddress): ReplicatedMap {
    const variants = this.resolveSlide(slideId).get('variants')
    const variant = isMap(variants) ? variants.get(variantKey) : undefined
    return isMap(variant) ? variant : refuse(`unknown variantKey "${variantKey}" on slide "${slideId}"`)
  }
  private layersOf(address: VariantAddress): ReplicatedList | undefined {
    const layers = this.resolveVariant(address).get('layers')
    return isList(layers) ? layers : undefined
  }
}
