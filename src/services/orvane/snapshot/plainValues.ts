import type { Fill, MediaSource } from '../../../fills/fill.ts'
import { fillTemplate, resolveValueRef, type ResolverContext, type ResolveScope } from '../../../fills/resolveValue.ts'
import { mapLayerFills } from '../../../layers/fillLists.ts'
import type { Layer, TextRecord } from '../../../layers/layer.ts'
import { resolveLayersToLiteralRefs } from '../../../layers/resolvedState.ts'
import { resolveTextContent } from '../../../text/resolveText.ts'
import { isRecord } from '../../../model/equality.ts'
import { mapMediaSpots } from '../../../model/mediaSpots.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import type { HeskSlide } from '../../../model/records.ts'

interface DataBinding {
  enabled?: boolean
  source?: string
  sourceLayer?: { slideId: string; formatId?: string; layerId: string; role?: string }
  template?: string
  hideWhenEmpty?: boolean
}
/** What layers may follow. Receivers know none of it. */
export interface BindingSources {
  values: ResolverContext
  scope: ResolveScope
  /** Where texts are looked for that other texts follow. */
  slides: readonly HeskSlide[]
  /** Looked through first: the same slide in the same language. */
  beside?: readonly Layer[]
}

function bindingOf({ text }: Layer): DataBinding | undefined {
  const binding = text?.['dataBinding'] as DataBinding | undefined
  return binding?.enabled === false ? undefined : binding
}

function findBindingSourceLayer(
  source: NonNullable<DataBinding['sourceLayer']>,
  { slides, beside = [] }: BindingSources,
): Layer | undefined {
  const near = source.formatId ? undefined : beside.find(({ id, text }) => text && id === source.layerId)
  if (near) return near
  const slide = slides.find(({ id }) => id === source.slideId)
  const layers = (slide && (slide.variants[source.formatId ?? ''] ?? pickVariantEntry(slide)?.[1]))?.layers ?? []
  const texts = layers.filter(({ type }) => type === 'text')
  const ofRole = texts.filter(({ role }) => role && role === source.role)
  return texts.find(({ id }) => id === source.layerId) ?? (ofRole.length === 1 ? ofRole[0] : undefined)
}

/** What a binding makes of a text. */
type BoundText = Partial<TextRecord>
/** What the binding changes of the text; null leaves it as it is, since half a sentence must not be shown. */
function resolveBindingChange(layer: Layer, from: BindingSources, visited = new Set<string>()): BoundText | null {
  const binding = bindingOf(layer)
  if (binding?.source !== 'layer') {
    const content = binding?.template ? fillTemplate(binding.template, from.scope) : null
    return content === null ? null : { content }
  }
  const source = binding.sourceLayer && findBindingSourceLayer(binding.sourceLayer, from)
  if (!source?.text || visited.has(layer.id)) return null
  const { content, songLines } = { ...source.text, ...resolveBindingChange(source, from, visited.add(layer.id)) }
  return { content: resolveTextContent(content, from.values), ...(Array.isArray(songLines) && { songLines }) }
}

/** Bound words and pictures as they are now. */
function bakeBindings(layer: Layer, from: BindingSources): Layer {
  const pictured = mapMediaSpots(layer, (media) => {
    const isBound = isRecord(media.assetRef) && 'binding' in media.assetRef
    const src = isBound ? resolveValueRef(media.assetRef, from.values, from.scope) : null
    return typeof src === 'string' && src ? { ...media, src } : media
  })
  const change = resolveBindingChange(layer, from)
  if (!change) return pictured
  const isHidden = change.content === '' && bindingOf(layer)?.hideWhenEmpty
  return { ...pictured, text: { ...pictured.text!, ...change }, ...(isHidden && { visible: false }) }
}

/** Receivers read the colour beside a reference, never the reference. */
function withColorsBeside<T>(value: T): T {
  if (Array.isArray(value)) return value.map((entry: unknown) => withColorsBeside(entry)) as T
  if (!isRecord(value)) return value
  const copy = Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, withColorsBeside(entry)]))
  for (const [key, reference] of Object.entries(copy))
    if (/colorRef$/i.test(key) && isRecord(reference) && typeof reference['literal'] === 'string')
      copy[key === 'strokeColorRef' ? 'stroke' : key.slice(0, -'Ref'.length)] = reference['literal']
  return copy as T
}

/** The alternative text of a picture or clip; empty when it has none. */
function mediaDescription(media: MediaSource & { description?: unknown }, values: ResolverContext): string {
  const swatches = Object.values(values.projectSwatches ?? {}).map(({ value }) => value as unknown)
  const holder = swatches.find((value) => media.assetHash && isRecord(value) && value['assetHash'] === media.assetHash)
  const texts = [media, resolveValueRef(media.assetRef, values), holder].map(
    (one) => isRecord(one) && one['description'],
  )
  return texts.find((text): text is string => typeof text === 'string' && text !== '') ?? ''
}
function described(fill: Fill, values: ResolverContext): Fill {
  const kind = (['image', 'video'] as const).find((type) => type === fill.type)
  const alt = kind && fill[kind] ? mediaDescription(fill[kind], values) : ''
  return alt ? { ...fill, [kind!]: { ...fill[kind!], alt } } : fill
}

function withFontAndTrims(layer: Layer, { values, scope }: BindingSources): Layer {
  const font = resolveValueRef(layer.text?.fontFamilyRef, values)
  const fontFamily = isRecord(font) ? font['family'] : font
  const trims = ['trimStartRef', 'trimEndRef', 'trimOffsetRef'].flatMap((name) => {
    const literal = resolveValueRef(layer.shape?.[name], values, scope)
    return literal === null ? [] : [[name, { literal }] as const]
  })
  return {
    ...layer,
    ...(typeof fontFamily === 'string' && fontFamily && { text: { ...layer.text!, fontFamily } }),
    ...(trims.length > 0 && { shape: { ...layer.shape!, ...Object.fromEntries(trims) } }),
  }
}

const resolveLayerForSnapshot = (layer: Layer, from: BindingSources): Layer =>
  mapLayerFills(withColorsBeside(withFontAndTrims(bakeBindings(layer, from), from)), (fill) =>
    described(fill, from.values),
  )

/** Copies in which every colour, font, word and bound picture is a plain value. */
export function bakeLayerBindings(layers: readonly Layer[], from: BindingSources): Layer[] {
  const beside = resolveLayersToLiteralRefs(layers, from.values)
  return beside.map((layer) => resolveLayerForSnapshot(layer, { ...from, beside }))
}
