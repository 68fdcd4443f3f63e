import {
  nearestTemplateVariant,
  findTemplateVariant,
  templateLayersAtSize,
  type TemplateSlide,
} from '../../layers/templates/lendTemplate.ts'
import { mergeTemplateIntoTarget } from '../../layers/templates/mergeTemplate.ts'
import { pickTemplateForSlide, type PickOptions } from '../../layers/templates/pickTemplate.ts'
import { templateCandidates } from '../../layers/templates/themeApplyPlan.ts'
import type { CanvasFormat } from '../../model/canvasFormats.ts'
import type { HeskSlide, HeskSlideVariant, StoreSlide } from '../../model/records.ts'
import { createMainVariant } from '../../model/slides.ts'
import { getVariantKey, parseVariantKey, type VariantKey } from '../../model/variantKeys.ts'
import { hasWords } from '../pour/carryText.ts'
import { isImageLike } from '../pour/inferRoles.ts'
import { isLiveBound } from '../pour/pourItem.ts'
import { roleOfLayer } from '../pour/roles.ts'
import type { TextEngine } from '../pour/textSlots.ts'
import { intentClassOf, intentClassOfKey, type IntentClass, type VariantEntry } from './ownVariants.ts'

export interface TemplateWish {
  slide: HeskSlide
  /** The variant that gives the words. */
  source: VariantEntry
  format: CanvasFormat
  /** The layout that somebody chose for the stage. */
  stageTemplateId?: string | undefined
  groupTemplateId?: string | undefined
  /** The template may be one that was made for another kind of screen. */
  mayCrossIntent?: boolean
  pickOptions?: PickOptions
}
/** A template with only the variant that is wanted, at its size. */
export interface ChosenTemplate {
  template: StoreSlide
  crossesIntent: boolean
}

const keyFor = ({ slide, format }: TemplateWish) => getVariantKey(slide.primaryLanguage || 'en', format.id, 'main')
function asStoreSlide(
  slide: TemplateSlide,
  key: VariantKey,
  { layers, canvasSize, backgroundColor }: Omit<HeskSlideVariant, 'transition' | 'autoAdvance'>,
): StoreSlide {
  const { languageCode, formatId } = parseVariantKey(key) ?? { languageCode: 'en', formatId: 'hd' }
  const variant = { ...createMainVariant(languageCode, formatId, [], canvasSize), layers, backgroundColor }
  const place = {
    primaryLanguage: languageCode,
    primaryFormatId: formatId,
    variants: { [getVariantKey(languageCode, formatId, 'main')]: variant },
  }
  return { ...slide, ...place, createdAt: 0, layers }
}

function servingKey(template: TemplateSlide, wish: TemplateWish, wanted: IntentClass | null): VariantKey | undefined {
  const ofClass = Object.entries(template.variants).filter(([key]) => !wanted || intentClassOfKey(key) === wanted)
  const narrowed = { ...template, variants: Object.fromEntries(ofClass) } as TemplateSlide
  return findTemplateVariant(template, keyFor(wish)) ?? nearestTemplateVariant(narrowed, keyFor(wish), wish.format)
}

/** A slide that nobody gave a role takes a layout with room for what it has. */
function roleForScreen({ slide, source }: TemplateWish): string {
  const texts = source.variant.layers.filter((layer) => layer.visible !== false && hasWords(layer)).length
  if (slide.designRole && slide.designRole !== 'blank' && (slide.designRole !== 'generic' || texts < 2))
    return slide.designRole
  if (!texts) return source.variant.layers.some(isImageLike) ? 'image' : 'generic'
  return texts > 1 ? 'bullets' : 'generic'
}

/** Null when the templates have nothing for this slide on this kind of screen. */
export function chooseTemplate(templates: readonly TemplateSlide[], wish: TemplateWish): ChosenTemplate | null {
  const wanted = intentClassOf(wish.format.intent)
  const usable = templates.filter((template) => template.tier !== 'overlay')
  const serving = usable.filter((template) => servingKey(template, wish, wanted))
  const crossesIntent = !serving.length && wish.mayCrossIntent === true
  const offered = (crossesIntent ? usable : serving).filter((template) => !template.stageOnly)
  const slide = { ...wish.slide, designRole: roleForScreen(wish) }
  const picked = pickTemplateForSlide(slide, templateCandidates(offered), 0, wish.groupTemplateId, wish.pickOptions)
  const found =
    serving.find(({ id }) => id === wish.stageTemplateId) ?? offered.find(({ id }) => id === picked?.slideId)
  const key = found && servingKey(found, wish, crossesIntent ? null : wanted)
  if (!key) return null
  const canvasSize = { width: wish.format.width, height: wish.format.height }
  const variant = { ...found.variants[key]!, canvasSize, layers: templateLayersAtSize(found, key, canvasSize) }
  return { template: asStoreSlide(found, keyFor(wish), variant), crossesIntent }
}

/** The slide's words and pictures in a chosen template. */
export function synthesizeVariant(template: StoreSlide, wish: TemplateWish, engine: TextEngine): VariantEntry {
  const variantKey = keyFor(wish)
  const intent = intentClassOf(wish.format.intent)
  const takesWords =
    !template.stageOnly || template.layers.some((layer) => roleOfLayer(layer) === 'body' && !isLiveBound(layer))
  const target = {
    ...asStoreSlide(wish.slide, wish.source.variantKey, wish.source.variant),
    designRole: roleForScreen(wish),
  }
  const options = {
    engine,
    carryOverTemplateFormats: true,
    carryDecorations: intent === 'audience',
    noAutoCreateTextBoxes: intent === 'stage',
  }
  const { variants } = takesWords ? mergeTemplateIntoTarget(target, template, options) : template
  const made = variants[findTemplateVariant({ ...template, variants }, variantKey)!]!
  const { canvasSize, layers, backgroundColor } = made
  return { variantKey, variant: { canvasSize, layers, ...(backgroundColor && { backgroundColor }) } }
}
