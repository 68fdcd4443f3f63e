import type { VariantEntry } from '../../../content/fallback/ownVariants.ts'
import { fitLayersToCanvas } from '../../../layers/fitLayers.ts'
import type { Layer } from '../../../layers/layer.ts'
import { getCanvasFormat, type CanvasFormat } from '../../../model/canvasFormats.ts'
import { jsonValuesEqual } from '../../../model/equality.ts'
import { formatIdOfVariantKey } from '../../../model/formatLists.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import type { HeskSlide, HeskSlideVariant } from '../../../model/records.ts'
import { getVariantKey, parseVariantKey } from '../../../model/variantKeys.ts'
import { composeLiveSnapshot, type ComposeInput } from './compose.ts'
import { isInteractive } from './fidelity.ts'
import type { LiveSnapshot } from './records.ts'
import { findVariant, mapVariants } from './variants.ts'

export interface LiveSnapshotInputs extends ComposeInput {
  /** What a screen of this format shows of the slide: receivers get what the room's own screens would. */
  resolveVariant: (slide: HeskSlide, format: CanvasFormat) => Promise<VariantEntry | null>
  /** Beside the presentation's own: those that attendees asked for. */
  extraLanguages?: readonly string[]
  overlayLibrarySlides?: readonly HeskSlide[]
}

const overlap = (a: Layer, b: Layer) =>
  a.x < b.x + b.width && b.x < a.x + a.width && a.y < b.y + b.height && b.y < a.y + a.height

/**
 * The stage's layout tells a slide's words. What the audience touches comes along, and where it would lie on them the slide
 * is shown as it was designed.
 */
function mergeStageVariant(stage: HeskSlideVariant, source: HeskSlideVariant): HeskSlideVariant {
  const { canvasSize } = stage
  const fitted = fitLayersToCanvas(source.layers, source.canvasSize, canvasSize)
  const isCarried = (layer: Layer) =>
    layer.visible !== false && isInteractive(layer) && !stage.layers.some(({ id }) => id === layer.id)
  const carried = fitted.filter(isCarried)
  if (!carried.length) return stage
  const texts = stage.layers.filter(({ type, visible }) => type === 'text' && visible !== false)
  if (carried.some((layer) => layer.parentId || texts.some((text) => overlap(layer, text))))
    return { ...source, canvasSize, layers: fitted }
  const top = Math.max(...stage.layers.map(({ zIndex }) => zIndex))
  const above = carried.toSorted((a, b) => a.zIndex - b.zIndex).map((layer, at) => ({ ...layer, zIndex: top + at + 1 }))
  return { ...stage, layers: [...stage.layers, ...above] }
}

/** The slide with a variant for each of the formats, where it has none of its own or a theme was chosen over it. */
async function synthesizeMissingVariants(slide: HeskSlide, inputs: LiveSnapshotInputs): Promise<HeskSlide> {
  const variants = { ...slide.variants }
  for (const formatId of new Set([inputs.phoneFormatId, ...(inputs.runtimeScreenFormatIds ?? [])])) {
    const format = getCanvasFormat(formatId, inputs.activePresentation.availableFormats)
    const found = format && (await inputs.resolveVariant(slide, format))
    if (!found) continue
    const [ownKey = ''] = pickVariantEntry(slide, formatId) ?? []
    const key =
      formatIdOfVariantKey(ownKey) === formatId
        ? ownKey
        : getVariantKey(slide.primaryLanguage || 'en', formatId, 'main')
    const canvasSize = { width: format.width, height: format.height }
    const designed = format.intent === 'stage' && formatId === inputs.phoneFormatId && pickVariantEntry(slide)?.[1]
    const variant = designed ? mergeStageVariant(found.variant, designed) : found.variant
    const { layers, canvasSize: own } = variant
    const fits = own.width === canvasSize.width && own.height === canvasSize.height
    variants[key] = fits ? variant : { ...variant, canvasSize, layers: fitLayersToCanvas(layers, own, canvasSize) }
  }
  return { ...slide, variants }
}

/** By language and words: a refresh must not ask the translation service again. */
const translations = new Map<string, Promise<Layer[]>>()
const MOST_TRANSLATIONS = 2000
async function translated(layers: Layer[], from: string, to: string): Promise<Layer[]> {
  const { translateVariantLayers } = await import('../../translation/translateVariantLayers.ts')
  const key = JSON.stringify([from, to, layers])
  if (translations.size > MOST_TRANSLATIONS) translations.clear()
  if (!translations.has(key)) translations.set(key, translateVariantLayers(layers, from, to, { mode: 'live' }))
  return translations.get(key)!.catch((error: unknown) => {
    translations.delete(key)
    throw error
  })
}

/** The phone's variant in each language. Words that somebody translated go before a machine's. */
async function addLanguageVariants(slide: HeskSlide, languages: string[], formatId: string): Promise<HeskSlide> {
  const phone = pickVariantEntry(slide, formatId)?.[1]
  const keysOf = (language: string) =>
    Object.keys(slide.variants).filter((key) => parseVariantKey(key)?.languageCode === language)
  const variants = { ...slide.variants }
  for (const language of phone ? languages : []) {
    if (keysOf(language).some((key) => formatIdOfVariantKey(key) === formatId)) continue
    const written = slide.variants[keysOf(language)[0] ?? '']?.layers
    const withWords = (layer: Layer): Layer => {
      const twin =
        written!.find(({ id }) => id === layer.id) ?? written!.find(({ role }) => role && role === layer.role)
      if (!layer.text || !twin?.text) return layer
      return { ...layer, text: { ...layer.text, content: twin.text.content, structuredText: twin.text.structuredText } }
    }
    try {
      const layers = written
        ? phone!.layers.map(withWords)
        : await translated(phone!.layers, slide.primaryLanguage, language)
      variants[getVariantKey(language, formatId, 'main')] = { ...phone!, layers }
    } catch (error) {
      console.warn('[ov] a slide stays without its translation (non-fatal):', language, error)
    }
  }
  return { ...slide, variants }
}

export async function buildLiveSnapshot(inputs: LiveSnapshotInputs): Promise<LiveSnapshot> {
  const { activePresentation: presentation, extraLanguages = [], overlayLibrarySlides = [], phoneFormatId } = inputs
  const languages = [...new Set([...(presentation.languages ?? []), ...extraLanguages])]
  const complete = async (slide: HeskSlide) => {
    if (slide.tier === 'overlay') return slide
    try {
      return await addLanguageVariants(await synthesizeMissingVariants(slide, inputs), languages, phoneFormatId)
    } catch (error) {
      console.warn('[ov] fluid-variant synthesis failed (non-fatal):', error)
      return slide
    }
  }
  const own = await Promise.all(presentation.slides.map(complete))
  const lent = overlayLibrarySlides.filter(({ id }) => !own.some((slide) => slide.id === id))
  return composeLiveSnapshot({ ...inputs, activePresentation: { ...presentation, slides: [...own, ...lent] } })
}

/** A snapshot as it was built, and as receivers got it once its media were sent. */
export interface Delivery {
  raw: LiveSnapshot
  snapshot: LiveSnapshot
}

/** What was delivered of unchanged variants stays, so that an edit elsewhere takes no picture off the phones. */
export function carryOverDelivery(built: LiveSnapshot, last: Delivery | undefined): LiveSnapshot {
  if (!last) return built
  const carried = mapVariants(built, ({ slide, key, variant }) => {
    const isSame = jsonValuesEqual(findVariant(last.raw, slide.id, key), variant)
    return (isSame && findVariant(last.snapshot, slide.id, key)) || variant
  })
  const slides = carried.slides.map((slide, index) => {
    const isSame = jsonValuesEqual(
      built.slides[index],
      last.raw.slides.find(({ id }) => id === slide.id),
    )
    const shareImageUrl = isSame && last.snapshot.slides.find(({ id }) => id === slide.id)?.shareImageUrl
    return shareImageUrl ? { ...slide, shareImageUrl } : slide
  })
  const { fonts, warnings } = last.snapshot
  const hasSameWarnings = jsonValuesEqual(built.warnings, last.raw.warnings)
  return { ...carried, slides, ...(fonts && { fonts }), ...(hasSameWarnings && { warnings }) }
}
