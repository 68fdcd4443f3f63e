import type { Fill } from '../../fills/fill.ts'
import { normalizeFormatId } from '../../services/projectFolder/model/canvasFormats.ts'
import { generateUuid } from '../../services/projectFolder/model/ids.ts'
import { remapLayerIds } from '../../services/projectFolder/model/layerIds.ts'
import type { StoreSlide, StoreVariant } from '../../services/projectFolder/model/records.ts'
import { getVariantLayers } from '../../services/projectFolder/model/variantLayers.ts'
import { getPrimaryKey, parseVariantKey, type VariantKey } from '../../services/projectFolder/model/variantKeys.ts'
import { resolveLayerAnchors } from '../anchors.ts'
import { getLayerFills, withLayerFills } from '../fillLists.ts'
import { fitLayersIntoCanvas } from '../fitLayers.ts'
import type { Layer } from '../layer.ts'
import type { Size } from '../mask.ts'
import { pourWords } from './pourWords.ts'

export interface MergeOptions {
  themeId?: string
  fitText?: (layer: Layer) => Layer
}
export type MergedSlide = Pick<StoreSlide, 'variants'> & { layers?: Layer[] }

const mainFirst = (key: VariantKey) => (parseVariantKey(key)?.snapshotId === 'main' ? 0 : 1)
/** The template's variant for a format, in the same language where it has that. */
export function findTemplateVariant(template: StoreSlide, key: VariantKey): VariantKey | null {
  if (template.variants[key]) return key
  const wanted = parseVariantKey(key)
  if (!wanted) return null
  const format = normalizeFormatId(wanted.formatId)
  const found = Object.keys(template.variants)
    .filter((one) => normalizeFormatId(parseVariantKey(one)?.formatId ?? '') === format)
    .toSorted((a, b) => mainFirst(a) - mainFirst(b))
  return found.find((one) => parseVariantKey(one)?.languageCode === wanted.languageCode) ?? found[0] ?? null
}

interface Parts {
  texts: Layer[]
  media: Layer[]
  /** The slide's own design, with everything that belongs to it. */
  own: Layer[]
}
const mediaFillOf = (layer: Layer): Fill | undefined =>
  layer.type === 'text' ? undefined : getLayerFills(layer).find(({ type }) => type === 'image' || type === 'video')
const assetHashOf = (layer: Layer): string | undefined => {
  const fill = mediaFillOf(layer)
  return (fill?.image ?? fill?.video)?.assetHash || undefined
}
/** Lent by a template, unless the user has put a picture of his own into it since. */
const isLent = (layer: Layer) =>
  layer.templateProvenance !== undefined && layer.templateProvenance.assetHash === assetHashOf(layer)

/** Its frame goes with the old template: the layer stays where it was on the canvas. */
function released(layer: Layer, parent: Layer | undefined): Layer {
  if (!parent || !isLent(parent)) return layer
  const { parentId: _gone, ...free } = layer
  return parent.type === 'frame' ? { ...free, x: layer.x + parent.x, y: layer.y + parent.y } : free
}

/**
 * What the slide brings along. Texts inside a group or frame of its own stay there, as does a text that is the shape of a
 * mask: a question's answers or a button would otherwise fall apart.
 */
function takeApart(layers: readonly Layer[]): Parts {
  const byId = new Map(layers.map((layer) => [layer.id, layer]))
  const parentOf = (layer: Layer) => (layer.parentId ? byId.get(layer.parentId) : undefined)
  const staysInside = (layer: Layer): boolean => {
    const parent = parentOf(layer)
    return parent !== undefined && (!isLent(parent) || staysInside(parent))
  }
  const parts: Parts = { texts: [], media: [], own: [] }
  for (const layer of layers) {
    const isInside = staysInside(layer)
    const isFree = !isInside && !layer.isMaskSourceFor?.length && layer.visible !== false
    if (layer.type === 'text' && (isFree || (isLent(layer) && layer.visible !== false))) parts.texts.push(layer)
    else if (isLent(layer) && !isInside && layer.type !== 'text') continue
    else if (isFree && mediaFillOf(layer) && !layer.masks?.length) parts.media.push(layer)
    else parts.own.push(isInside ? layer : released(layer, parentOf(layer)))
  }
  return parts
}

/** Puts a picture or video into a box of the template, which keeps saying how it lies there. */
function placeMedia(box: Layer, source: Layer): Layer {
  const media = structuredClone(mediaFillOf(source)!)
  const isSameBox = box.width === source.width && box.height === source.height
  const fills = getLayerFills(box).map((fill) => {
    if (fill !== mediaFillOf(box)) return fill
    const { image: _image, video: _video, ...look } = fill
    const placed = media.image ?? media.video
    if (placed && !isSameBox) {
      for (const field of ['position', 'offset', 'scale', 'transform', 'rotation'])
        delete (placed as Record<string, unknown>)[field]
    }
    return {
      ...look,
      type: media.type,
      ...(media.image && { image: media.image }),
      ...(media.video && { video: media.video }),
    }
  })
  const { templateProvenance: _lent, ...own } = box
  return { ...own, ...withLayerFills(box, fills) }
}

const byDepth = (layers: readonly Layer[]) => layers.toSorted((a, b) => a.zIndex - b.zIndex)

/** The slide's own layers lie as they did: those above all its words on top, the others behind the template's words. */
function stack(template: readonly Layer[], own: readonly Layer[], topText: number): Layer[] {
  const merged = byDepth(template)
  const above = own.filter((layer) => layer.zIndex > topText)
  const below = own.filter((layer) => layer.zIndex <= topText)
  const firstText = merged.findIndex((layer) => layer.type === 'text')
  merged.splice(firstText < 0 ? merged.length : firstText, 0, ...byDepth(below))
  return [...merged, ...byDepth(above)].map((layer, zIndex) => ({ ...layer, zIndex }))
}

/** A layer that followed a text which now stands in the template's box follows that box. */
function followBoxes(own: readonly Layer[], texts: readonly Layer[], merged: readonly Layer[]): Layer[] {
  const known = new Set([...own, ...merged].map(({ id }) => id))
  const role = new Map(texts.map((layer) => [layer.id, layer.role]))
  return own.map((layer) => {
    const target = layer.anchor?.targetLayerId
    if (!target || known.has(target)) return layer
    const box = merged.find((one) => one.type === 'text' && one.role === role.get(target))
    const { anchor, ...free } = layer
    return box ? { ...free, anchor: { ...anchor!, targetLayerId: box.id } } : free
  })
}

function mergeLayers(template: Layer[], target: readonly Layer[], options: Parameters<typeof pourWords>[2]): Layer[] {
  const { texts, media, own } = takeApart(target)
  const waiting = [...media]
  const boxes = template.map((layer) => {
    if (!mediaFillOf(layer) || layer.tier === 'background') return layer
    const at = Math.max(
      0,
      waiting.findIndex((one) => one.role && one.role === layer.role),
    )
    const [source] = waiting.splice(at, 1)
    return source ? placeMedia(layer, source) : layer
  })
  const merged = pourWords(boxes, texts, options)
  const carried = followBoxes(structuredClone([...own, ...waiting]), texts, merged)
  return resolveLayerAnchors(stack(merged, carried, Math.max(-Infinity, ...texts.map((text) => text.zIndex))))
}

/** Copies for a slide that has none of them yet. No two slides of a file may share a layer's id; its variants do. */
function lendLayers(
  template: StoreSlide,
  key: VariantKey,
  to: Size,
  ids: ReadonlyMap<string, string>,
  themeId?: string,
) {
  const layers = structuredClone(getVariantLayers(template, key))
  const from = template.variants[key]!.canvasSize
  const isSameSize = from.width === to.width && from.height === to.height
  const lent = { templateSlideId: template.id, ...(themeId && { themeId }) }
  return remapLayerIds(isSameSize ? layers : fitLayersIntoCanvas(layers, from, to), ids).map((layer): Layer => {
    const assetHash = assetHashOf(layer)
    return { ...layer, templateProvenance: { ...lent, ...(assetHash && { assetHash }) } }
  })
}
const freshIds = (template: StoreSlide) =>
  new Map(
    Object.keys(template.variants)
      .flatMap((key) => getVariantLayers(template, key))
      .map(({ id }) => [id, generateUuid()]),
  )

/** A new slide's content in each format, with the template's own words to be written over. */
export function startFromTemplate(template: StoreSlide, formats: ReadonlyMap<VariantKey, Size>, themeId?: string) {
  const ids = freshIds(template)
  const variants = Array.from(formats, ([wanted, canvasSize]) => {
    const key = findTemplateVariant(template, wanted) ?? Object.keys(template.variants)[0]!
    const { backgroundColor, backgroundUrl } = template.variants[key]!
    const background = { ...(backgroundColor && { backgroundColor }), ...(backgroundUrl && { backgroundUrl }) }
    return [wanted, { canvasSize, ...background, layers: lendLayers(template, key, canvasSize, ids, themeId) }] as const
  })
  return Object.fromEntries(variants)
}

/** The background that the user gave the slide himself; one that came with a theme goes with it. */
const ownBackground = (slide: StoreSlide, variant: StoreVariant): Partial<StoreVariant> => {
  const { backgroundUrl, backgroundMedia } = variant
  return slide.themeRef
    ? {}
    : { ...(backgroundUrl && { backgroundUrl }), ...(backgroundMedia !== undefined && { backgroundMedia }) }
}

/**
 * The slide's words, pictures and own design in the look of a template, format by format. A format that the template has
 * no layout for stays as it is.
 */
export function mergeTemplateIntoTarget(
  target: StoreSlide,
  template: StoreSlide,
  { themeId, fitText = (layer) => layer }: MergeOptions = {},
): MergedSlide {
  const variants = { ...target.variants }
  const ids = freshIds(template)
  for (const [key, variant] of Object.entries(target.variants)) {
    const donorKey = findTemplateVariant(template, key)
    if (!donorKey) continue
    const {
      layers: _own,
      thumbnail: _old,
      transition: _given,
      ...donor
    } = structuredClone(template.variants[donorKey]!)
    const { canvasSize, transition } = variant
    const { languageCode, formatId, snapshotId, snapshotName, createdAt } = variant
    const layers = lendLayers(template, donorKey, canvasSize, ids, themeId)
    variants[key] = {
      ...donor,
      ...ownBackground(target, variant),
      languageCode,
      formatId,
      snapshotId,
      snapshotName,
      createdAt,
      canvasSize,
      ...(transition && { transition }),
      updatedAt: Date.now(),
      thumbnailDirty: true,
      layers: mergeLayers(layers, getVariantLayers(target, key), {
        designRole: target.designRole,
        canvas: canvasSize,
        fitText,
      }),
    }
  }
  const primary = variants[getPrimaryKey(target)]
  return { variants, ...(primary && primary !== target.variants[getPrimaryKey(target)] && { layers: primary.layers }) }
}
