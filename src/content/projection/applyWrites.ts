import { nextZIndex } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { styleSlotOf } from '../../model/contentRules.ts'
import { remapLayerIds } from '../../model/layerIds.ts'
import type { Arrangement, StoreSlide } from '../../model/records.ts'
import { parseVariantKey, type VariantKey } from '../../model/variantKeys.ts'
import { getVariantLayers, withVariantLayers } from '../../model/variantLayers.ts'
import { withWords } from '../pour/pourItem.ts'
import { withLayerIdPrefix } from './lyricsSource.ts'
import type { ProjectionWrite } from './projectionScheduler.ts'
import { isProjectedLayer, programLookId } from './streams.ts'

/** What the user added stays, and a box keeps its id: the selection and whatever names it still find it. */
function mergeWithOwnLayers(laidOut: readonly Layer[], old: readonly Layer[], slideId: string): Layer[] {
  const knowsOwn = old.some((layer) => layer.templateProvenance)
  const own = old.filter((layer) => (knowsOwn || layer.tier === 'background') && !isProjectedLayer(layer))
  const replaced = old.filter((layer) => !own.includes(layer))
  const ids = laidOut.map((layer) => {
    const slot = layer.text && styleSlotOf(layer, laidOut)
    const before = replaced.find((one) => one.text && slot && styleSlotOf(one, replaced) === slot)
    return [layer.id, before?.id ?? `${slideId}_${layer.id}`] as const
  })
  const top = nextZIndex(laidOut)
  const lowestOnTop = Math.max(-Infinity, ...replaced.map(({ zIndex }) => zIndex))
  const lift = Math.max(0, top - 1 - lowestOnTop)
  const kept = own.map((layer) => (layer.zIndex > lowestOnTop ? { ...layer, zIndex: layer.zIndex + lift } : layer))
  return [...remapLayerIds(laidOut, new Map(ids)), ...kept]
}

const languageOf = (key: VariantKey) => parseVariantKey(key)?.languageCode
/** Formats that were made from the projected one keep their design and take its new words. */
function withWordsInCopies(slide: StoreSlide, key: VariantKey, old: readonly Layer[]): StoreSlide {
  const now = getVariantLayers(slide, key)
  const follow = (layer: Layer): Layer => {
    const before = old.find(
      (one) => isProjectedLayer(one) && one.text?.content && one.text.content === layer.text?.content,
    )
    const text = now.find(({ id }) => id === before?.id)?.text
    if (!text || text.content === layer.text!.content) return layer
    const { content, songLines, sectionId, sectionName } = text
    return withWords(layer, { content, songLines, sectionId, sectionName, textFit: 'scale-down' })
  }
  return Object.keys(slide.variants)
    .filter((other) => !slide.variants[other]!.projection && languageOf(other) === languageOf(key))
    .reduce((next, other) => withVariantLayers(next, other, getVariantLayers(slide, other).map(follow)), slide)
}

function withWrite(slide: StoreSlide, write: ProjectionWrite): StoreSlide {
  const { variantKey: key, meta, contentSource, name = slide.name } = write
  if (!slide.variants[key]) return slide
  const { projectionStale: _settled, ...variant } = slide.variants[key]
  const isSameLook =
    variant.projection?.themeVersion === meta.themeVersion && variant.projection?.themeId === meta.themeId
  const stamped = { ...variant, ...(!isSameLook && write.background), projection: meta, thumbnailDirty: true }
  const old = getVariantLayers(slide, key)
  const templateSlideId = write.layers[0]?.templateProvenance?.templateSlideId
  const hasTheme = meta.themeId && meta.themeId !== programLookId && (slide.themeRef || !isSameLook)
  const themeRef = hasTheme ? { themeRef: { themeId: meta.themeId!, templateSlideId } } : {}
  const next = {
    ...slide,
    ...themeRef,
    name,
    contentSource,
    updatedAt: Date.now(),
    variants: { ...slide.variants, [key]: stamped },
  }
  return withWordsInCopies(withVariantLayers(next, key, mergeWithOwnLayers(write.layers, old, slide.id)), key, old)
}

/** With the look and settings of its neighbour, without what was meant for that one slide. */
function cloneSlide(model: StoreSlide, { slideId, variantKey, meta }: ProjectionWrite): StoreSlide {
  const { notes: _notes, actions: _actions, triggers: _triggers, backgroundCue: _cue, ...copy } = structuredClone(model)
  const variants = Object.entries(copy.variants).flatMap(([key, { thumbnail: _picture, ...variant }]) => {
    if (languageOf(key) !== languageOf(variantKey) || (key !== variantKey && variant.projection?.origin === 'detached'))
      return []
    const layers = getVariantLayers(copy, key).filter((layer) => isProjectedLayer(layer) || layer.tier === 'background')
    return [[key, { ...variant, layers: withLayerIdPrefix(layers, slideId) }] as const]
  })
  const { languageCode: primaryLanguage, formatId: primaryFormatId } = parseVariantKey(variantKey)!
  const byKey = Object.fromEntries(variants)
  byKey[variantKey] ??= {
    ...Object.values(model.variants)[0]!,
    ...parseVariantKey(variantKey),
    layers: [],
    projection: meta,
  }
  const layers = byKey[variantKey].layers
  return { ...copy, id: slideId, createdAt: Date.now(), primaryLanguage, primaryFormatId, variants: byKey, layers }
}

/** Puts a new slide's id beside every mention of its neighbour. */
function withNewId(
  ids: readonly string[],
  { slideId, insertAfterSlideId, insertBeforeSlideId }: ProjectionWrite,
): string[] {
  return ids.flatMap((id) =>
    id === insertAfterSlideId ? [id, slideId] : id === insertBeforeSlideId ? [slideId, id] : id,
  )
}
const newSlideWrites = (writes: readonly ProjectionWrite[]) => writes.filter((write) => write.cloneFromSlideId)

/** The slides of a file with the writes made and the new slides in their places. */
export function applyProjectionWrites(slides: readonly StoreSlide[], writes: readonly ProjectionWrite[]): StoreSlide[] {
  const byId = new Map(slides.map((slide) => [slide.id, slide]))
  for (const write of newSlideWrites(writes))
    byId.set(write.slideId, cloneSlide(byId.get(write.cloneFromSlideId!)!, write))
  for (const write of writes) byId.set(write.slideId, withWrite(byId.get(write.slideId)!, write))
  const order = newSlideWrites(writes).reduce(
    withNewId,
    slides.map(({ id }) => id),
  )
  return [...new Set([...order, ...byId.keys()])].map((id, at) =>
    byId.get(id)!.order === at ? byId.get(id)! : { ...byId.get(id)!, order: at },
  )
}

/** Else a slide that a section gained would be skipped when the song is sung. */
export function arrangementsAfter(
  arrangements: readonly Arrangement[],
  writes: readonly ProjectionWrite[],
  removedIds: readonly string[],
): Arrangement[] {
  return arrangements.map((arrangement) => {
    const slideIds = newSlideWrites(writes).reduce(withNewId, arrangement.slideIds)
    return { ...arrangement, slideIds: slideIds.filter((id) => !removedIds.includes(id)) }
  })
}
