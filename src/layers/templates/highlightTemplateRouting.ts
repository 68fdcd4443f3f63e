import { builtInRoleLabel } from '../../content/pour/designRoles.ts'
import { inferSlideKind } from '../../content/pour/inferRoles.ts'
import type { StoreSlide } from '../../model/records.ts'
import { getPrimaryKey } from '../../model/variantKeys.ts'
import type { Layer } from '../layer.ts'
import { pickTemplateForSlide, type TemplateCandidate } from './pickTemplate.ts'
import { applyableTemplateSlides } from './themeApplyPlan.ts'

export const templateLayers = (slide: StoreSlide): Layer[] =>
  (slide.variants[getPrimaryKey(slide)] ?? Object.values(slide.variants)[0])?.layers ?? slide.layers ?? []

/** A template that nobody gave a role has the one that its layers suggest. */
const effectiveTemplateRole = (slide: StoreSlide): string | undefined =>
  slide.designRole || inferSlideKind(templateLayers(slide))

const buildTemplateCandidates = (themeSlides: readonly StoreSlide[]): TemplateCandidate[] =>
  applyableTemplateSlides(themeSlides).map((slide) => ({ slideId: slide.id, role: effectiveTemplateRole(slide) }))

/** The template for a highlighted passage; null when the theme has none at all. */
export function routeHighlightTemplate(
  wantedRole: string,
  themeSlides: readonly StoreSlide[],
  index = 0,
  forcedTemplateSlideId?: string,
): { picked: TemplateCandidate; usedRole: string | undefined; substituted: boolean } | null {
  const candidates = buildTemplateCandidates(themeSlides)
  const picked = pickTemplateForSlide({ designRole: wantedRole }, candidates, index, forcedTemplateSlideId)
  return picked && { picked, usedRole: picked.role, substituted: !forcedTemplateSlideId && picked.role !== wantedRole }
}

const labelOf = (role: string | undefined) => builtInRoleLabel(role ?? '') || 'another'
export const templateSubstitutionMessage = (wantedRole: string | undefined, usedRole: string | undefined): string =>
  `This theme has no ${labelOf(wantedRole)} layout — used ${labelOf(usedRole)} instead.`
