import { buildPourItemsFromLayers, hasWords } from '../../content/pour/carryText.ts'
import { fillTextIntoLayers } from '../../content/pour/fillText.ts'
import { isLiveBound, withWords } from '../../content/pour/pourItem.ts'
import { roleFamilyOf, roleOfLayer } from '../../content/pour/roles.ts'
import type { TextEngine } from '../../content/pour/textSlots.ts'
import { formatIdOfVariantKey } from '../../model/formatLists.ts'
import type { StoreSlide, StoreVariant } from '../../model/records.ts'
import { getPrimaryKey, getVariantKey, parseVariantKey, type VariantKey } from '../../model/variantKeys.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import { resolveLayerAnchors } from '../anchors.ts'
import { hasBroadcastMask } from '../broadcastMask.ts'
import { getLayerFills, withLayerFills } from '../fillLists.ts'
import { fitLayersToCanvas } from '../fitLayers.ts'
import type { Layer } from '../layer.ts'
import { textBindingOf } from '../textBinding.ts'
import { assetHashOf, findTemplateVariant, freshIds, lendLayers, mediaFillOf } from './lendTemplate.ts'
import { pickTemplateForSlide } from './pickTemplate.ts'
import { applyableTemplateSlides, templateCandidates } from './themeApplyPlan.ts'

export interface MergeOptions {
  engine: TextEngine
  themeId?: string | undefined
  /** The slide's own design comes along, not only its words and pictures. */
  carryDecorations?: boolean
  /** The slide also gets the formats that only the template has. */
  carryOverTemplateFormats?: boolean
  /** Words without a box are left out, as on stage screens. */
  noAutoCreateTextBoxes?: boolean
}
export type MergedSlide = Pick<StoreSlide, 'variants'> & { layers?: Layer[] }

interface Parts {
  texts: Layer[]
  media: Layer[]
  /** The slide's own design, with everything that belongs to it. */
  own: Layer[]
}
/** Such as the code for joining: it shows a live value, not a picture of the slide. */
const isBoundPicture = (layer: Layer) => 'binding' in (mediaFillOf(layer)?.image?.assetRef ?? {})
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
    // A broadcast mask holds a whole slide, its template's parts too.
    const isInside =
      staysInside(layer) && !(isLent(layer) && hasBroadcastMask(parentOf(layer) ? [parentOf(layer)!] : []))
    const isFree = !isInside && !layer.isMaskSourceFor?.length && layer.visible !== false
    if (layer.type === 'text' && (isFree || (isLent(layer) && layer.visible !== false))) parts.texts.push(layer)
    else if (isLent(layer) && !isInside && layer.type !== 'text') continue
    else if (isFree && mediaFillOf(layer) && !layer.masks?.length) parts.media.push(layer)
    else parts.own.push(isInside ? layer : released(layer, parentOf(layer)))
  }
  return parts
}

/** Puts a picture or video into a box of the template, which keeps saying how it lies there. */
function placeMediaInLayer(box: Layer, source: Layer): Layer {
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
  return { ...own, ...(source.buildStep && { buildStep: source.buildStep }), ...withLayerFills(box, fills) }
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
function retargetCarriedAnchors(own: readonly Layer[], texts: readonly Layer[], merged: readonly Layer[]): Layer[] {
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

/** A text that repeated one whose words now stand in the template's box repeats that box. */
function relinkRepeats(layers: readonly Layer[]): Layer[] {
  const known = new Set(layers.map(({ id }) => id))
  const wordsOf = ({ text }: Layer) => JSON.stringify(text?.content)
  return layers.map((layer) => {
    const binding = textBindingOf(layer)
    const { sourceLayer } = binding ?? {}
    if (binding?.source !== 'layer' || !sourceLayer || known.has(sourceLayer.layerId)) return layer
    const leader = layers.find((one) => textBindingOf(one)?.source !== 'layer' && wordsOf(one) === wordsOf(layer))
    if (!leader) return layer
    const dataBinding = { ...binding, sourceLayer: { ...sourceLayer, layerId: leader.id } }
    return { ...layer, text: { ...layer.text!, dataBinding } }
  })
}

type MergeContext = MergeOptions & { designRole: string | undefined }

function carryTextIntoTemplate(variant: StoreVariant, texts: readonly Layer[], context: MergeContext): Layer[] {
  const boxes = variant.layers.filter((layer) => layer.text)
  // The clocks and scores of the former template go with it, unless this one shows them too.
  const isChrome = (layer: Layer) =>
    isLent(layer) &&
    isLiveBound(layer) &&
    roleFamilyOf(roleOfLayer(layer)) === 'other' &&
    !boxes.some((box) => roleOfLayer(box) === roleOfLayer(layer))
  const words = texts.filter((layer) => !isChrome(layer))
  const noAutoCreate = context.noAutoCreateTextBoxes
  if (boxes.length && boxes.every(isLiveBound) && !noAutoCreate)
    return [...variant.layers, ...structuredClone(words.filter((layer) => hasWords(layer) && !isLiveBound(layer)))]
  const items = buildPourItemsFromLayers(variant.layers, words, context.designRole)
  if (items.length) return fillTextIntoLayers(variant, items, { engine: context.engine, noAutoCreate }).layers
  return variant.layers.map((layer) => (layer.text && !isLiveBound(layer) ? withWords(layer, { content: '' }) : layer))
}

/** The slide's pictures in the template's boxes, those of the same role first. Who gets a box no longer waits. */
function substituteLayersByRole(template: readonly Layer[], waiting: Layer[]): Layer[] {
  return template.map((layer) => {
    if (!mediaFillOf(layer) || layer.tier === 'background' || isBoundPicture(layer)) return layer
    const sameRole = waiting.findIndex((one) => one.role && one.role === layer.role)
    const [source] = waiting.splice(Math.max(0, sameRole), 1)
    return source ? placeMediaInLayer(layer, source) : layer
  })
}

function mergeLayers(variant: StoreVariant, target: readonly Layer[], context: MergeContext): Layer[] {
  const { media, own, ...parts } = takeApart(target)
  const texts = context.carryDecorations ? parts.texts : target.filter((one) => one.text && one.visible !== false)
  const waiting = [...media]
  const boxes = substituteLayersByRole(variant.layers, waiting)
  const merged = carryTextIntoTemplate({ ...variant, layers: boxes }, texts, context)
  const carried = context.carryDecorations
    ? retargetCarriedAnchors(structuredClone([...own, ...waiting]), texts, merged)
    : []
  const topText = Math.max(-Infinity, ...texts.map((text) => text.zIndex))
  return resolveLayerAnchors(relinkRepeats(stack(merged, carried, topText)))
}

/** What stays the slide's own in every look. A background that came with a theme goes with it. */
function ownFields(slide: StoreSlide, variant: StoreVariant): Partial<StoreVariant> {
  const { languageCode, formatId, snapshotId, snapshotName, createdAt, canvasSize, projection } = variant
  const { transition, textBuild, autoAdvance, backgroundUrl, backgroundMedia } = variant
  const own = {
    languageCode,
    formatId,
    snapshotId,
    snapshotName,
    createdAt,
    canvasSize,
    transition,
    textBuild,
    autoAdvance,
    ...(!slide.themeRef && { backgroundUrl, backgroundMedia }),
    // The camera stays in sight, whatever ground the template has.
    ...(formatId === 'broadcast' && variant.backgroundColor === 'transparent' && { backgroundColor: 'transparent' }),
    ...(projection?.origin === 'detached' && { projection }),
  }
  return Object.fromEntries(Object.entries(own).filter(([, value]) => value !== undefined))
}

/** For each language of the slide, the template's formats that the slide lacks, with the variant that gives the words. */
function missingFormats(target: StoreSlide, template: StoreSlide): Map<VariantKey, VariantKey> {
  const keys = [getPrimaryKey(target), ...Object.keys(target.variants)].filter((key) => target.variants[key])
  const known = new Set(keys.map(formatIdOfVariantKey))
  const formats = Object.keys(template.variants).map(formatIdOfVariantKey)
  const missing = new Map<VariantKey, VariantKey>()
  for (const formatId of formats.filter((id) => id && !known.has(id)))
    for (const source of keys) {
      const key = getVariantKey(parseVariantKey(source)?.languageCode ?? 'en', formatId, 'main')
      if (!missing.has(key)) missing.set(key, source)
    }
  return missing
}

/**
 * The slide's words and pictures in the look of a template, format by format. A designed format that the template has no
 * layout for stays as it is.
 */
export function mergeTemplateIntoTarget(target: StoreSlide, template: StoreSlide, options: MergeOptions): MergedSlide {
  const variants = { ...target.variants }
  const ids = freshIds(template)
  const merge = (donorKey: VariantKey, own: Partial<StoreVariant>, content: readonly Layer[]): StoreVariant => {
    const { thumbnail: _old, transition: _given, layers: _lent, ...donor } = template.variants[donorKey]!
    const variant = { ...structuredClone(donor), ...own, updatedAt: Date.now(), thumbnailDirty: true }
    const layers = lendLayers(template, donorKey, variant.canvasSize, ids, options.themeId, target.id)
    return {
      ...variant,
      layers: mergeLayers({ ...variant, layers }, content, { ...options, designRole: target.designRole }),
    }
  }
  for (const [key, variant] of Object.entries(target.variants)) {
    const layers = getVariantLayers(target, key)
    const donorKey = findTemplateVariant(template, key) ?? (layers.length ? null : Object.keys(template.variants)[0])
    if (donorKey) variants[key] = merge(donorKey, ownFields(target, variant), layers)
  }
  for (const [key, source] of options.carryOverTemplateFormats ? missingFormats(target, template) : []) {
    const donorKey = findTemplateVariant(template, key)!
    const sizes = [target.variants[source]!.canvasSize, template.variants[donorKey]!.canvasSize] as const
    const layers = getVariantLayers(target, source)
    const content = options.carryDecorations ? fitLayersToCanvas(layers, ...sizes) : layers
    variants[key] = merge(donorKey, { ...parseVariantKey(key), snapshotName: 'Main' }, content)
  }
  const primary = variants[getPrimaryKey(target)]
  return { variants, ...(primary && primary !== target.variants[getPrimaryKey(target)] && { layers: primary.layers }) }
}

/** Every slide in the template that a theme has for it; one that it has none for stays the same object. */
export function applyTemplatesToSlides(
  slides: readonly StoreSlide[],
  themeSlides: readonly StoreSlide[],
  groupTemplates: Readonly<Record<string, { slideId: string }>> | undefined,
  options: MergeOptions,
): StoreSlide[] {
  const templates = applyableTemplateSlides(themeSlides)
  const candidates = templateCandidates(templates)
  return slides.map((slide, index) => {
    const picked = pickTemplateForSlide(slide, candidates, index, groupTemplates?.[slide.groupId ?? '']?.slideId)
    const template = templates.find(({ id }) => id === picked?.slideId)
    return !template || template.id === slide.id
      ? slide
      : { ...slide, ...mergeTemplateIntoTarget(slide, template, options) }
  })
}
