import { projectorOwnsSlide } from '../../content/projection/streams.ts'
import { styleSlotOf } from '../../model/contentRules.ts'
import type { StoreSlide } from '../../model/records.ts'
import type { Layer } from '../layer.ts'
import { findTemplateVariant } from './lendTemplate.ts'
import type { PickOptions, pickTemplateForSlide, TemplateCandidate } from './pickTemplate.ts'

/** Slides whose words come from a document and are laid out from there, and those that somebody designed. */
export function partitionDeckForTheming(slides: readonly StoreSlide[]) {
  return {
    projected: slides.filter(projectorOwnsSlide),
    designed: slides.filter((slide) => !projectorOwnsSlide(slide)),
  }
}
/** Slides of a theme that can lend their look: not overlays, and not those that only the stage shows. */
export const applyableTemplateSlides = (slides: readonly StoreSlide[]): StoreSlide[] =>
  slides.filter((slide) => slide.tier !== 'overlay' && !slide.stageOnly && Object.keys(slide.variants).length > 0)
export const templateCandidates = (
  templates: readonly Pick<StoreSlide, 'id' | 'designRole' | 'templateForGame'>[],
): TemplateCandidate[] =>
  templates.map(({ id, designRole, templateForGame }) => ({
    slideId: id,
    ...(designRole && { role: designRole }),
    ...(templateForGame && { templateForGame }),
  }))

export interface ThemeApplyPlanInput {
  fileId: string | null
  themeId: string
  themeName: string
  slides: readonly StoreSlide[]
  templates: readonly StoreSlide[]
  groupTemplates?: Readonly<Record<string, { slideId: string }>> | undefined
  pickTemplate: typeof pickTemplateForSlide
  pickOptions?: PickOptions
  /** Why a slide that is laid out from its document stays as it is; null when it can be laid out anew. */
  projectedNote: (slide: StoreSlide) => string | null
}
export type ThemeApplyEffect = 'reproject' | 'restyle' | 'designed' | 'untouched'
export interface ThemeApplyRow {
  slideId: string
  slideName: string
  effect: ThemeApplyEffect
  /** For the user. */
  reason: string
  /** Whose look a restyled slide takes. */
  templateSlideId?: string
}
export interface ThemeApplyPlan {
  fileId: string | null
  themeId: string
  themeName: string
  rows: ThemeApplyRow[]
  counts: Record<ThemeApplyEffect, number>
  isNoOp: boolean
  noOpReason?: string
}
type Outcome = Omit<ThemeApplyRow, 'slideId' | 'slideName'> & { lacksFormat?: boolean }

const reasons = {
  reflowed: 'Re-flowed from its words through this theme’s layout.',
  asDesigned: 'Left as designed — it has no role for this theme to re-pour, so its own layout is kept.',
  noFit: 'This theme has no template that fits this slide.',
  noRole: 'This theme has no template for this slide’s role.',
  noFormat: 'This theme has no layout for this slide’s screen format, so it is left as it is.',
  detached: 'Edited by hand, so it is a design now — it will be re-styled, and its words are kept.',
  restyled: 'A design: re-styled from this theme’s template, and its words are kept.',
}
/** A slide that matches nothing keeps its look: the theme's first template would turn songs into title pages. */
const pickOptionsForApply = (): { noLastResort: true } => ({ noLastResort: true })

function planDesigned(slide: StoreSlide, index: number, input: ThemeApplyPlanInput): Outcome {
  const { templates, groupTemplates, pickTemplate } = input
  const bound = slide.groupId ? groupTemplates?.[slide.groupId]?.slideId : undefined
  const options = { ...input.pickOptions, ...pickOptionsForApply() }
  const picked = pickTemplate(slide, templateCandidates(templates), index, bound, options)
  if (!picked && !slide.designRole) return { effect: 'designed', reason: reasons.asDesigned }
  const template = templates.find(({ id }) => id === picked?.slideId)
  if (!template || template.id === slide.id) {
    return { effect: 'untouched', reason: picked ? reasons.noFit : reasons.noRole }
  }
  if (!Object.keys(slide.variants).some((key) => findTemplateVariant(template, key))) {
    return { effect: 'untouched', reason: reasons.noFormat, lacksFormat: true }
  }
  const isDetached =
    slide.contentSource && Object.values(slide.variants).some(({ projection }) => projection?.origin === 'detached')
  return {
    effect: 'restyle',
    reason: isDetached ? reasons.detached : reasons.restyled,
    templateSlideId: template.id,
  }
}
function planProjected(slide: StoreSlide, input: ThemeApplyPlanInput): Outcome {
  const note = input.projectedNote(slide)
  return note === null ? { effect: 'reproject', reason: reasons.reflowed } : { effect: 'untouched', reason: note }
}

const slidesOf = (count: number) => `${count} ${count === 1 ? 'slide' : 'slides'}`
function explainNoOp(name: string, { designed, untouched }: ThemeApplyPlan['counts'], lacking: number): string | null {
  if (lacking && lacking === untouched && !designed)
    return `“${name}” has no layouts for this design’s screen format, so nothing changed.`
  if (lacking)
    return `“${name}” changed nothing — ${lacking} of ${untouched} slides have a screen format this theme has no layout for.`
  if (designed && !untouched)
    return `“${name}” is now the theme — ${slidesOf(designed)} left as designed (no role for it to re-pour), nothing else to change.`
  if (designed)
    return `“${name}” changed nothing — ${slidesOf(designed)} left as designed (no role), ${slidesOf(untouched)} with a role this theme has no template for.`
  return untouched ? `“${name}” has no templates for these slides’ roles, so nothing changed.` : null
}

/** What applying a theme would do to each slide, before anything is changed. */
export function planThemeApply(input: ThemeApplyPlanInput): ThemeApplyPlan {
  const { fileId, themeId, themeName, slides } = input
  const { projected, designed } = partitionDeckForTheming(slides)
  const outcomes = new Map<string, Outcome>([
    ...projected.map((slide) => [slide.id, planProjected(slide, input)] as const),
    ...designed.map((slide, index) => [slide.id, planDesigned(slide, index, input)] as const),
  ])
  const counts = { reproject: 0, restyle: 0, designed: 0, untouched: 0 }
  for (const { effect } of outcomes.values()) counts[effect]++
  const rows = slides.map(({ id, name }): ThemeApplyRow => {
    const { lacksFormat: _lacks, ...outcome } = outcomes.get(id)!
    return { slideId: id, slideName: name || 'Untitled slide', ...outcome }
  })
  const isNoOp = !counts.reproject && !counts.restyle
  const lacking = [...outcomes.values()].filter((outcome) => outcome.lacksFormat).length
  const noOpReason = isNoOp ? explainNoOp(themeName, counts, lacking) : null
  return { fileId, themeId, themeName, rows, counts, isNoOp, ...(noOpReason && { noOpReason }) }
}

function trackedValues(layer: Layer): Record<string, unknown> {
  const { x, y, width, height, rotation, opacity, text } = layer
  const colors = text?.fills?.filter(({ type }) => type === 'color') ?? []
  const { fontSize, fontFamily, fontWeight, letterSpacing, lineHeight } = text ?? {}
  const style = {
    fontSize,
    fontFamily,
    fontWeight,
    letterSpacing,
    lineHeight,
    fill: colors.length === 1 ? colors[0]!.color : undefined,
  }
  const all = [
    ...Object.entries({
      x,
      y,
      width,
      height,
      rotation,
      opacity,
      'text.align': text?.align,
      'text.verticalAlign': text?.verticalAlign,
    }),
    ...Object.entries(style).map(([name, value]) => [`text.style.${name}`, value] as const),
  ]
  return Object.fromEntries(all.filter(([, value]) => value !== undefined))
}

/** What a template would set on the layers that have a role. */
export function previewDiffsForTemplate(template: Pick<StoreSlide, 'variants'>, variantKey: string) {
  const layers = template.variants[variantKey]?.layers ?? []
  return layers
    .map((layer) => ({ slot: styleSlotOf(layer, layers), set: trackedValues(layer) }))
    .filter(({ slot }) => slot)
}
