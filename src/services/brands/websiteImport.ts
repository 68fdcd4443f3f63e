import type { BrandExtractionResult } from '../../../bridge/areas/account.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import { fontRoles, type FontRole } from './brandKit.ts'
import type { BrandKitDraft, DraftFont, DraftMedia } from './brandKitDraft.ts'

type Weights = (family: string) => readonly { value: number }[]
/** The weight that it had where the family offers that, else the regular one, else the first. */
export function fontOf(family: string, weightsOf: Weights, weight?: number): DraftFont {
  const offered = weightsOf(family).map(({ value }) => value)
  return { family, weight: [weight, 400].find((one) => one !== undefined && offered.includes(one)) ?? offered[0] }
}

/** The heading's family goes to every role that nobody picked one for. */
export function withFamily(
  fonts: BrandKitDraft['fonts'],
  role: FontRole,
  family: string,
  explicit: ReadonlySet<FontRole>,
  weightsOf: Weights,
): BrandKitDraft['fonts'] {
  const roles = fontRoles.filter(({ key }) => key === role || (role === 'heading' && !explicit.has(key)))
  return {
    ...fonts,
    ...Object.fromEntries(roles.map(({ key }) => [key, fontOf(family, weightsOf, fonts[key]?.weight)])),
  }
}

/** Fills only what is still empty. The draft itself when that is nothing. */
export function withWebsiteFindings(
  draft: BrandKitDraft,
  site: Pick<BrandExtractionResult, 'colors' | 'fonts'>,
  logo: DraftMedia | undefined,
  weightsOf: Weights,
): BrandKitDraft {
  const [heading, body = heading] = site.fonts
    .filter(({ loadable }) => loadable)
    .map(({ family }) => fontOf(family, weightsOf))
  const { primary, extras } = site.colors
  const merged = {
    ...draft,
    colors: { ...(primary && { primary }), ...draft.colors },
    colorExtras: draft.colorExtras.length
      ? draft.colorExtras
      : extras.map((hex, at) => ({ hex, name: `From website ${at + 1}` })),
    fonts: { ...(heading && { heading }), ...(body && { body }), ...draft.fonts },
    logos: { ...(logo && { primary: logo }), ...draft.logos },
  }
  return jsonValuesEqual(merged, draft) ? draft : merged
}
