import { withFlowKeys } from '../../content/pour/textSlots.ts'
import type { Fill } from '../../fills/fill.ts'
import { normalizeFormatId } from '../../model/canvasFormats.ts'
import { generateUuid } from '../../model/ids.ts'
import { remapLayerIds } from '../../model/layerIds.ts'
import type { HeskSlide, HeskSlideVariant, StoreSlide } from '../../model/records.ts'
import { parseVariantKey, type VariantKey } from '../../model/variantKeys.ts'
import { getLayerFills } from '../fillLists.ts'
import type { Layer } from '../layer.ts'
import type { Size } from '../mask.ts'
import { reflowLayers } from '../reflow/reflowLayers.ts'
import { relinkTexts } from '../textBinding.ts'

export type TemplateSlide = HeskSlide | StoreSlide

const mainFirst = (key: VariantKey) => (parseVariantKey(key)?.snapshotId === 'main' ? 0 : 1)
/** The template's variant for a format, in the same language where it has that. */
export function findTemplateVariant(template: TemplateSlide, key: VariantKey): VariantKey | null {
  if (template.variants[key]) return key
  const wanted = parseVariantKey(key)
  if (!wanted) return null
  const format = normalizeFormatId(wanted.formatId)
  const found = Object.keys(template.variants)
    .filter((one) => normalizeFormatId(parseVariantKey(one)?.formatId ?? '') === format)
    .toSorted((a, b) => mainFirst(a) - mainFirst(b))
  return found.find((one) => parseVariantKey(one)?.languageCode === wanted.languageCode) ?? found[0] ?? null
}

export const mediaFillOf = (layer: Layer): Fill | undefined =>
  layer.type === 'text' ? undefined : getLayerFills(layer).find(({ type }) => type === 'image' || type === 'video')
export const assetHashOf = (layer: Layer): string | undefined => {
  const fill = mediaFillOf(layer)
  return (fill?.image ?? fill?.video)?.assetHash || undefined
}

/** The variant for a format; without one, the variant whose shape is nearest. */
export function nearestTemplateVariant(template: TemplateSlide, key: VariantKey, size: Size): VariantKey | undefined {
  const distance = (one: VariantKey) => {
    const { width, height } = template.variants[one]!.canvasSize
    // Their layouts are made for one kind of screen only.
    const isSpecial = ['stage', 'broadcast'].includes(parseVariantKey(one)?.formatId ?? '')
    return Math.abs(Math.log((width * size.height) / (height * size.width))) + (isSpecial ? 100 : 0)
  }
  return (
    findTemplateVariant(template, key) ?? Object.keys(template.variants).sort((a, b) => distance(a) - distance(b))[0]
  )
}

export function stampTemplateProvenance(layers: Layer[], themeId: string | undefined, templateSlideId: string): void {
  for (const layer of layers) {
    const assetHash = assetHashOf(layer)
    layer.templateProvenance = { templateSlideId, ...(themeId && { themeId }), ...(assetHash && { assetHash }) }
  }
}

/** Copies of a template's layers on a canvas of the size that is wanted. */
export function templateLayersAtSize(template: TemplateSlide, key: VariantKey, to: Size): Layer[] {
  const { layers, canvasSize: from } = template.variants[key]!
  const isSameShape = Math.abs(from.width / from.height - to.width / to.height) < 0.01
  return reflowLayers(structuredClone(layers), from, to, isSameShape ? undefined : { type: 'reflow' })
}

/** No two slides of a file may share a layer's id; its variants do. */
export const freshIds = (template: TemplateSlide): Map<string, string> =>
  new Map(
    Object.values<{ layers: Layer[] }>(template.variants).flatMap(({ layers }) =>
      layers.map(({ id }) => [id, generateUuid()]),
    ),
  )
/** Copies for a slide that has none of them yet. */
export function lendLayers(
  template: TemplateSlide,
  key: VariantKey,
  to: Size,
  ids: ReadonlyMap<string, string>,
  themeId?: string,
  slideId = template.id,
): Layer[] {
  const layers = relinkTexts(remapLayerIds(templateLayersAtSize(template, key, to), ids), ids, slideId)
  stampTemplateProvenance(layers, themeId, template.id)
  return layers
}

/** In which order the words of a new slide run through the template's boxes. */
export const lendTextFlows = ({ textFlows, variants }: TemplateSlide): Pick<StoreSlide, 'textFlows'> =>
  textFlows?.length ? { textFlows: withFlowKeys(textFlows, Object.values(variants)) } : {}

/** A new slide's content in each format, with the template's own words to be written over. */
export function startFromTemplate(template: TemplateSlide, formats: ReadonlyMap<VariantKey, Size>, themeId?: string) {
  const ids = freshIds(template)
  const variants = Array.from(formats, ([wanted, canvasSize]) => {
    const key = nearestTemplateVariant(template, wanted, canvasSize)!
    const { backgroundColor, backgroundColorRef, backgroundUrl } = template.variants[key]!
    const variant: Omit<HeskSlideVariant, 'transition' | 'autoAdvance'> = {
      canvasSize,
      ...(backgroundColor && { backgroundColor }),
      ...(backgroundColorRef && { backgroundColorRef }),
      ...(backgroundUrl && { backgroundUrl }),
      layers: lendLayers(template, key, canvasSize, ids, themeId),
    }
    return [wanted, variant] as const
  })
  return Object.fromEntries(variants)
}
