import { eventRoleContents, type EventContent } from '../../content/pour/eventContents.ts'
import { fillTextIntoLayers } from '../../content/pour/fillText.ts'
import { roleSchemaFor } from '../../content/pour/roleSchemas.ts'
import { roleOfLayer, textBoxesOfRole } from '../../content/pour/roles.ts'
import {
  splitPassageIntoSlides,
  type PassageChunk,
  type PassageOptions,
} from '../../content/scripture/passageChunks.ts'
import { buildScriptureCredit, referenceLabel } from '../../content/scripture/passages.ts'
import type { Size } from '../../layers/mask.ts'
import { getProgramDefaultTemplates } from '../../layers/templates/builtInThemes.ts'
import {
  nearestTemplateVariant,
  templateLayersAtSize,
  type TemplateSlide,
} from '../../layers/templates/lendTemplate.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import type { HeskSlide, HeskSlideVariant, StoreSlide } from '../../model/records.ts'
import { getVariantKey, parseVariantKey } from '../../model/variantKeys.ts'
import { formatEventDateText, formatEventTimeText } from '../calendar/eventTexts.ts'
import type { EventFields } from '../calendar/events.ts'
import { pourSlide, type PourRequest, type PourResult } from './pourSlide.ts'
import { findRoleTemplate } from './templateChoice.ts'
import { textEngine } from './textEngine.ts'

const longestName = 30

interface Passage {
  reference: string
  text: string
  translation?: string | undefined
}
async function buildScriptureSlideItem(
  { text, verseRefs }: PassageChunk,
  { translation }: Passage,
  request: PourRequest,
): Promise<StoreSlide> {
  const credit = buildScriptureCredit(verseRefs, translation)
  const fields = { text, reference: referenceLabel(verseRefs, translation) }
  const [slide] = (await pourSlide({ ...request, fields, credits: credit ? [credit] : [] })).slides
  const opening = `Scripture: ${text.slice(0, longestName)}${text.length > longestName ? '...' : ''}`
  return { ...slide!, name: opening }
}

/** A passage in the scripture template, in every format of the target. All formats break where the primary one does. */
export async function buildScriptureSlides(
  passage: Passage,
  setting: Omit<PourRequest, 'role' | 'fields'>,
  options: PassageOptions & { mostSlides?: number | undefined } = {},
): Promise<PourResult & { usedFallbackTemplate: boolean }> {
  const request = { ...setting, role: 'scripture', schema: { ...roleSchemaFor('scripture')!, streaming: false } }
  const empty = await pourSlide(request)
  const { layers, canvasSize } = Object.values(empty.slides[0]!.variants)[0]!
  const [box] = textBoxesOfRole(layers, 'body').toSorted((a, b) => b.width * b.height - a.width * a.height)
  const measuring = { measure: textEngine.measure, canvasHeight: canvasSize.height }
  const chunks = splitPassageIntoSlides(passage, box, { ...options, ...measuring }).slice(0, options.mostSlides)
  const slides: StoreSlide[] = []
  for (const [order, chunk] of chunks.entries())
    slides.push({ ...(await buildScriptureSlideItem(chunk, passage, request)), order })
  return { ...empty, slides, usedFallbackTemplate: !['theme', 'brand'].includes(empty.templateSource) }
}

/** The formats that a theme's scripture template is designed in. */
export function scriptureThemeFormats(themeSlides: readonly StoreSlide[]): {
  formatIds: string[]
  primaryFormatId: string
} {
  const designed = themeSlides.filter(({ variants }) => Object.keys(variants).length)
  const template = designed.find(({ designRole }) => designRole === 'scripture') ?? designed[0]
  const found = [
    ...new Set(Object.keys(template?.variants ?? {}).flatMap((key) => parseVariantKey(key)?.formatId ?? [])),
  ]
  const formatIds = found.length ? found : ['hd']
  return { formatIds, primaryFormatId: formatIds.find((id) => id === template?.primaryFormatId) ?? formatIds[0]! }
}

const eventRoles = ['heading', 'cta', 'date', 'time', 'location', 'body']

/** The template's other texts stay as they are. */
export function fillEventTemplate(
  template: Pick<HeskSlideVariant, 'layers' | 'backgroundColor'> & { canvasSize?: Size },
  event: EventContent,
  canvasSize: Size,
  backgroundColor: string,
  languageCode: string,
): HeskSlideVariant {
  const variant = { ...structuredClone(template), languageCode }
  const isOfEvent = (layer: HeskSlideVariant['layers'][number]) => eventRoles.includes(roleOfLayer(layer))
  const roles = new Set(variant.layers.filter(({ text }) => text).map(roleOfLayer))
  const { layers } = fillTextIntoLayers(variant, eventRoleContents(event, roles), {
    engine: textEngine,
    noAutoCreate: true,
  })
  const before = new Map(template.layers.map((layer) => [layer.id, layer]))
  return {
    canvasSize: template.canvasSize ?? canvasSize,
    backgroundColor: template.backgroundColor ?? backgroundColor,
    layers: layers.map((layer) => (layer.text && !isOfEvent(layer) ? (before.get(layer.id) ?? layer) : layer)),
    transition: { type: 'fade', duration: 400, easing: 'ease-out' },
  }
}

export interface EventSlideRequest {
  event: EventFields
  languageCode?: string
  loadedThemeSlides?: readonly TemplateSlide[]
  brandValues?: { background?: string }
  formatIds: readonly string[]
}
/** An event as a slide with a variant for each format, ready for `createSlide`. */
export function buildEventSlide(request: EventSlideRequest): Pick<HeskSlide, 'name' | 'designRole' | 'variants'> {
  const { event, languageCode = 'en', loadedThemeSlides = [], brandValues = {}, formatIds } = request
  const content = {
    name: event.name.trim(),
    date: formatEventDateText(event),
    time: formatEventTimeText(event),
    location: event.location?.trim() ?? '',
    description: event.description?.trim() ?? '',
    cta: event.cta?.trim() ?? '',
  }
  const template =
    findRoleTemplate(loadedThemeSlides, 'event') ?? findRoleTemplate(getProgramDefaultTemplates(), 'event')
  const known = [...new Set(formatIds)].flatMap((id) => getCanvasFormat(id) ?? [])
  const variants = (known.length ? known : [getCanvasFormat('hd')!]).map(({ id, width, height }) => {
    const [key, size] = [getVariantKey(languageCode, id, 'main'), { width, height }]
    const donor = template && nearestTemplateVariant(template, key, size)
    const lent = donor
      ? { ...template.variants[donor]!, canvasSize: size, layers: templateLayersAtSize(template, donor, size) }
      : { canvasSize: size, layers: [] }
    return [key, fillEventTemplate(lent, content, size, brandValues.background ?? '#000000', languageCode)] as const
  })
  return { name: content.name || 'Event', designRole: 'event', variants: Object.fromEntries(variants) }
}
