import { intentClassOfKey } from '../../content/fallback/ownVariants.ts'
import { reflowLayers } from '../../layers/reflow/reflowLayers.ts'

import { buildBroadcastMaskLayers, hasBroadcastMask, type MaskShape } from '../../layers/broadcastMask.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import { analyzeFormatChange, type ReflowOptions } from '../../layers/reflow/reflowChoices.ts'
import { DEFAULT_CANVAS_SIZE, type CanvasFormat } from '../../model/canvasFormats.ts'
import type { StoreSlide, StoreVariant } from '../../model/records.ts'
import { getVariantLayers, withVariantLayers } from '../../model/variantLayers.ts'
import { laidOutHeight } from '../../services/content/textEngine.ts'
import { resolveLocalizedValue } from '../../text/resolveText.ts'
import { filterVariantKeys, type VariantKey, type VariantKeyParts } from '../../model/variantKeys.ts'
import { findVariantKey, placeKey } from '../../model/variantPlaces.ts'

/** How the slides of a file get their variants in another format. */
export interface FormatRequest {
  format: CanvasFormat
  /** The format whose variants are copied first. */
  fromFormatId: string
  languageCodes: readonly string[]
  /** Else only the main one. */
  applyToAllSnapshots: boolean
  reflow?: ReflowOptions | undefined
  mask?: MaskShape | undefined
  /** Texts of the new variants follow those that they were made from. */
  linkText: boolean
}

const scaleWithScreen = { hMode: 'scale', vMode: 'scale' }

/** A text that shows what a layer of another variant says. */
function linkedText(layer: Layer, slideId: string, sourceKey: VariantKey): Layer {
  const binding = layer.text?.['dataBinding'] as { enabled?: boolean } | undefined
  if (layer.type !== 'text' || !layer.text || binding?.enabled) return layer
  const { role } = layer
  // The readers of links look the variant up by its whole key.
  const sourceLayer = { slideId, formatId: sourceKey, layerId: layer.id, ...(role && { role }) }
  return { ...layer, text: { ...layer.text, dataBinding: { enabled: true, source: 'layer', field: '', sourceLayer } } }
}

/** One of the same shape first: each further change of shape would make the words smaller again. */
function findSource(
  slide: StoreSlide,
  place: VariantKeyParts,
  { format, fromFormatId }: FormatRequest,
): VariantKey | undefined {
  const sameLanguage = filterVariantKeys(slide.variants, { languageCode: place.languageCode })
  const shown = findVariantKey(slide, placeKey({ ...place, formatId: fromFormatId }))
  const designs = [shown ?? [], sameLanguage]
    .flat()
    .filter(
      (key) =>
        intentClassOfKey(key) === 'audience' &&
        slide.variants[key]!.snapshotId === place.snapshotId &&
        getVariantLayers(slide, key).length,
    )
  const sameShape = designs.find((key) => analyzeFormatChange(slide.variants[key]!.canvasSize, format).isSameRatio)
  return sameShape ?? designs[0] ?? shown ?? sameLanguage[0] ?? Object.keys(slide.variants)[0]
}

const motionOf = ({ transition, textBuild }: Partial<StoreVariant> = {}): Partial<StoreVariant> => ({
  ...(transition && { transition }),
  ...(textBuild && { textBuild }),
})
const backgroundOf = (source: StoreVariant | undefined): Partial<StoreVariant> => {
  const { backgroundColor, backgroundColorRef, backgroundUrl } =
    source ?? ({ backgroundColor: '#000000' } as StoreVariant)
  return {
    ...(backgroundColor !== undefined && { backgroundColor }),
    ...(backgroundColorRef && { backgroundColorRef }),
    ...(backgroundUrl && { backgroundUrl }),
  }
}

/** What stands beside the layers: a slide looks and moves the same in every format, language and snapshot. */
export const lookOf = (source: StoreVariant | undefined): Partial<StoreVariant> => ({
  ...backgroundOf(source),
  ...motionOf(source),
})

/** A design is laid out by the length of its words: of several languages, those that it will show. */
function inLanguage(layers: readonly Layer[], language: string, layOut: (layers: Layer[]) => Layer[]): Layer[] {
  const contents = new Map<string, TextRecord['content']>()
  const plain = layers.map((layer) => {
    const content = layer.text?.content
    if (typeof content !== 'object' || content === null || !('literal' in content)) return layer
    contents.set(layer.id, content)
    return {
      ...layer,
      text: { ...layer.text!, content: resolveLocalizedValue(content.literal, { activeLanguage: language }) },
    }
  })
  return layOut(plain).map((layer) => {
    const content = contents.get(layer.id)
    return content && layer.text ? { ...layer, text: { ...layer.text, content } } : layer
  })
}

function makeVariant(slide: StoreSlide, place: VariantKeyParts, request: FormatRequest): StoreVariant {
  const { format, reflow, mask, linkText } = request
  const canvasSize = { width: format.width, height: format.height }
  const sourceKey = findSource(slide, place, request)
  const source = sourceKey ? slide.variants[sourceKey] : undefined
  const { languageCode, snapshotId } = place
  const isSameRatio = source && analyzeFormatChange(source.canvasSize, canvasSize).isSameRatio
  const suffix = [format.id, languageCode, snapshotId, slide.id].join('-')
  let layers = inLanguage(sourceKey ? getVariantLayers(slide, sourceKey) : [], languageCode, (given) => {
    const laid = reflowLayers(
      given,
      source?.canvasSize ?? { ...DEFAULT_CANVAS_SIZE },
      canvasSize,
      isSameRatio && reflow?.type === 'reflow' ? undefined : reflow,
    )
    const following =
      format.layoutMode === 'fluid'
        ? laid.map((layer) => ({ ...layer, constraints: layer.constraints ?? { ...scaleWithScreen } }))
        : laid
    return mask ? buildBroadcastMaskLayers(following, mask, format, suffix, laidOutHeight) : following
  })
  if (linkText && sourceKey) layers = layers.map((layer) => linkedText(layer, slide.id, sourceKey))
  return {
    ...place,
    snapshotName: source?.snapshotName ?? 'Main',
    layers,
    canvasSize,
    ...(format.intent === 'broadcast' ? { ...motionOf(source), backgroundColor: 'transparent' } : lookOf(source)),
    createdAt: Date.now(),
  }
}

const snapshotsOf = (slide: StoreSlide, languageCode: string): string[] => {
  const ids = filterVariantKeys(slide.variants, { languageCode }).map((key) => slide.variants[key]!.snapshotId)
  return ids.length ? [...new Set(ids)] : ['main']
}

/** The slide with the variants that it lacked; the slide itself when it lacked none. */
export function withFormat(slide: StoreSlide, request: FormatRequest): StoreSlide {
  const { format, mask, applyToAllSnapshots } = request
  let next = slide
  for (const languageCode of request.languageCodes)
    for (const snapshotId of applyToAllSnapshots ? snapshotsOf(slide, languageCode) : ['main']) {
      const place = { languageCode, formatId: format.id, snapshotId }
      const existing = findVariantKey(slide, placeKey(place))
      if (existing && !(mask && !hasBroadcastMask(getVariantLayers(slide, existing)))) continue
      const key = existing ?? placeKey(place)
      const variant = makeVariant(slide, place, request)
      next = withVariantLayers({ ...next, variants: { ...next.variants, [key]: variant } }, key, variant.layers)
    }
  return next
}
