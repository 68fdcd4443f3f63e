import * as Y from 'yjs'
import { isRecord } from '../projectFolder/model/equality.ts'
import { fileKeys, inKeyOrder, slideKeys, variantFileKeys } from '../projectFolder/model/keyOrder.ts'
import type { HeskFile, HeskSlide } from '../projectFolder/model/records.ts'
import { hydrationOrigin } from './origins.ts'
import { isList, isMap, toPlainRecord, toReplicatedValue, type ReplicatedMap } from './replicatedValues.ts'

/** Every editor of a file and its stored state must use the same name. */
export const documentMapOf = (doc: Y.Doc): ReplicatedMap => doc.getMap('manifest')
export const slidesOf = (doc: Y.Doc) => {
  const slides = documentMapOf(doc).get('slides')
  return isList(slides) ? slides : undefined
}

export function hydrateManifest(manifest: unknown, doc = new Y.Doc()): Y.Doc {
  if (!isRecord(manifest)) throw new Error('hydrateManifest: expected a JSON object at the document root')
  doc.transact(() => {
    for (const [key, value] of Object.entries(manifest))
      if (value !== undefined) documentMapOf(doc).set(key, toReplicatedValue(value))
  }, hydrationOrigin)
  return doc
}

/** In the order in which they were made, which all editors see alike: a slide's first variant has a meaning. */
function variantKeysInOrder(slide: ReplicatedMap): string[] {
  const variants = slide.get('variants')
  if (!isMap(variants)) return []
  const maker = slide._item?.id.client
  const madeAt = (key: string) => {
    const id = (variants.get(key) as Partial<ReplicatedMap>)._item?.id
    return id ? ([id.client === maker ? -1 : id.client, id.clock] as const) : ([Infinity, 0] as const)
  }
  return [...variants.keys()]
    .map((key) => ({ key, at: madeAt(key) }))
    .sort((a, b) => a.at[0] - b.at[0] || a.at[1] - b.at[1])
    .map(({ key }) => key)
}

function plainSlide(slide: ReplicatedMap): HeskSlide {
  const record = toPlainRecord(slide) as unknown as HeskSlide
  if (!isRecord(record.variants)) return inKeyOrder(record, slideKeys)
  const variants = variantKeysInOrder(slide).map((key) => {
    const variant = record.variants[key]
    return [key, isRecord(variant) ? inKeyOrder(variant, variantFileKeys) : variant]
  })
  return inKeyOrder({ ...record, variants: Object.fromEntries(variants) as HeskSlide['variants'] }, slideKeys)
}

export function serializeManifest(doc: Y.Doc): HeskFile {
  const record = toPlainRecord(documentMapOf(doc), ['slides'])
  const slides = slidesOf(doc)?.toArray()
  const plain = slides?.map((slide) => (isMap(slide) ? plainSlide(slide) : slide))
  return inKeyOrder({ ...record, ...(plain && { slides: plain }) }, fileKeys) as unknown as HeskFile
}
