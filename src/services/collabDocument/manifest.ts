import * as Y from 'yjs'
import { isRecord } from '../../model/equality.ts'
import { fileKeys, inKeyOrder, slideKeys, variantFileKeys } from '../../model/keyOrder.ts'
import type { HeskFile, HeskSlide } from '../../model/records.ts'
import { hydrationOrigin } from './origins.ts'
import { isList, isMap, toPlainRecord, toReplicatedValue, type ReplicatedMap } from './replicatedValues.ts'

/** Every editor of a file and its stored state must use the same name. */
export const documentMapOf = (doc: Y.Doc): ReplicatedMap => doc.getMap('manifest')
export const slidesOf = (doc: Y.Doc) => {
  const slides = documentMapOf(doc).get('slides')
  return isList(slides) ? slides : undefined
}

/** Tells copies of one document apart that have no history in common; null for an empty one. */
export function editionOf(doc: Y.Doc): string | null {
  const id = slidesOf(doc)?._item?.id
  return id ? `${id.client}-${id.clock}` : null
}

export function hydrateManifest(manifest: unknown, doc = new Y.Doc()): Y.Doc {
  if (!isRecord(manifest)) throw new Error('hydrateManifest: expected a JSON object at the document root')
  doc.transact(() => {
    for (const [key, value] of Object.entries(manifest))
      if (value !== undefined) documentMapOf(doc).set(key, toReplicatedValue(value))
  }, hydrationOrigin)
  return doc
}

/** As above, slide by slide: a large file must not keep the window from drawing while it opens. */
export async function hydrateInSteps(file: HeskFile, breathe: () => Promise<void> | void): Promise<Y.Doc> {
  const doc = hydrateManifest({ ...file, slides: [] })
  for (const slide of file.slides) {
    doc.transact(() => slidesOf(doc)!.push([toReplicatedValue(slide)]), hydrationOrigin)
    await breathe()
  }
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

/** The plain form of slides that have not changed since, by document: a save reads only what was edited. */
const plainSlides = new WeakMap<Y.Doc, WeakMap<object, HeskSlide>>()

function knownSlidesOf(doc: Y.Doc): WeakMap<object, HeskSlide> {
  const held = plainSlides.get(doc)
  if (held) return held
  const known = new WeakMap<object, HeskSlide>()
  plainSlides.set(doc, known)
  // Before the observers: they may read the document.
  doc.on('beforeObserverCalls', (transaction: Y.Transaction) => {
    for (const changed of transaction.changed.keys())
      for (let type: object | null = changed; type; type = parentOf(type)) known.delete(type)
  })
  return known
}
const parentOf = (type: object) => (type as Y.AbstractType<unknown>)._item?.parent as object | null

/** Slides that were edited since they were last read. */
export function editedSlides(doc: Y.Doc): ReplicatedMap[] {
  const known = knownSlidesOf(doc)
  return (slidesOf(doc)?.toArray() ?? []).filter((slide): slide is ReplicatedMap => isMap(slide) && !known.has(slide))
}

/** Reads a document that was just opened slide by slide, so that its first save finds them read. */
export async function readSlidesAhead(doc: Y.Doc, breathe: () => Promise<void> | void): Promise<void> {
  const known = knownSlidesOf(doc)
  for (const slide of slidesOf(doc)?.toArray() ?? []) {
    if (isMap(slide) && slide.parent && !known.has(slide) && !doc._transaction) known.set(slide, plainSlide(slide))
    await breathe()
  }
}

/** As `serializeManifest`, but unedited slides are the same records every time: copy them, never write into them. */
export function readManifest(doc: Y.Doc): HeskFile {
  const record = toPlainRecord(documentMapOf(doc), ['slides'])
  const known = knownSlidesOf(doc)
  const read = (slide: unknown) => {
    if (!isMap(slide)) return slide
    // The edits of a transaction that is still open are not reported yet.
    const plain = (!doc._transaction && known.get(slide)) || plainSlide(slide)
    if (!doc._transaction) known.set(slide, plain)
    return plain
  }
  const slides = slidesOf(doc)?.toArray()
  return inKeyOrder({ ...record, ...(slides && { slides: slides.map(read) }) }, fileKeys) as unknown as HeskFile
}
export const serializeManifest = (doc: Y.Doc): HeskFile => structuredClone(readManifest(doc))
