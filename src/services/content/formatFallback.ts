import {
  findOwnVariant,
  findSameShapeVariant,
  intentClassOf,
  primaryEntry,
  reformatVariant,
  type VariantEntry,
} from '../../content/fallback/ownVariants.ts'
import type { ResolverContext } from '../../fills/resolveValue.ts'
import type { CanvasFormat } from '../../model/canvasFormats.ts'
import type { HeskFile, HeskSlide } from '../../model/records.ts'
import type { Theme } from '../themes/themeRecords.ts'

export interface VariantResolution extends VariantEntry {
  source: 'authored' | 'reformat' | 'theme' | 'program-default' | 'primary'
  templateSlideId?: string
  templateName?: string
  templateRole?: string | null
  /** The theme had templates only for another kind of screen. */
  intentFallback?: { wantedIntent: string; templateRole: string | null }
}
export interface FormatRequest {
  slide: HeskSlide
  /** The slides that will be shown after it; without them, those that follow it in the file. */
  following?: readonly HeskSlide[] | undefined
  file: Pick<HeskFile, 'slides' | 'presentationSettings'>
  formatId: string
  format: CanvasFormat | null
  theme?: Pick<Theme, 'id' | 'projectPath' | 'groupTemplates'> | null
  /** Somebody chose the theme for this occasion: it goes before the slide's own design. */
  forceTheme?: boolean
  /** He chose it for this very screen. */
  screenThemeOverride?: boolean
  /** The active brand in it tints what no theme has a template for. */
  values?: ResolverContext
}

const themed = () => import('./themeFallback.ts')

/** The slide's own variant for a screen, where nothing has to be made or filled in. */
export function findAuthoredVariant({ slide, formatId, format, forceTheme }: FormatRequest): VariantResolution | null {
  const intent = intentClassOf(format?.intent)
  if (intent === 'stage' || (forceTheme && slide.designRole)) return null
  const own =
    findOwnVariant(slide, formatId) ?? (format && intent === 'audience' ? findSameShapeVariant(slide, format) : null)
  return own && { ...own, source: 'authored' }
}

/** By slide, then by format: the same answer keeps its layers' identity, and outputs draw only what changed. */
const reformatted = new WeakMap<HeskSlide, Map<string, VariantResolution>>()
function reformatOnce(slide: HeskSlide, primary: VariantEntry, format: CanvasFormat): VariantResolution {
  const known = reformatted.get(slide) ?? new Map<string, VariantResolution>()
  const key = `${format.id} ${format.width} ${format.height}`
  if (!known.has(key))
    known.set(key, { ...reformatVariant(slide, primary.variant, format, format.id), source: 'reformat' })
  reformatted.set(slide, known)
  return known.get(key)!
}

async function climb(
  request: FormatRequest,
  format: CanvasFormat,
  primary: VariantEntry,
): Promise<VariantResolution | null> {
  const { slide, formatId, forceTheme } = request
  const isForAudience = intentClassOf(format.intent) === 'audience'
  const own = findOwnVariant(slide, formatId)
  // A design without a role has no words that a theme could lay out for the room.
  const asksTheme = isForAudience ? forceTheme && slide.designRole : forceTheme || !own
  const ofTheme = asksTheme
    ? await (await themed()).resolveThemeFallbackVariant(request, format, isForAudience ? (own ?? primary) : primary)
    : null
  if (ofTheme) return ofTheme
  if (own) return { ...own, source: 'authored' }
  if (isForAudience)
    return findAuthoredVariant({ ...request, forceTheme: false }) ?? reformatOnce(slide, primary, format)
  return (await themed()).fromFailSafe(request, format, primary)
}

/**
 * What a screen shows of a slide: its own variant, its design in another shape, or its words in a template of the theme or
 * of the program. Whatever goes wrong on the way, the screen gets the slide as it was designed.
 */
export async function resolveVariantForFormat(request: FormatRequest): Promise<VariantResolution | null> {
  const { slide, formatId, format } = request
  const primary = primaryEntry(slide)
  const authored = primary && findAuthoredVariant(request)
  if (!primary || authored) return authored
  try {
    const found = format && (await climb(request, format, primary))
    if (found) return format.intent === 'stage' ? (await themed()).withStageValues(found, request) : found
  } catch (error) {
    console.warn('[format-fallback] the slide could not be laid out for this screen:', formatId, error)
  }
  const own = findOwnVariant(slide, formatId)
  return own ? { ...own, source: 'authored' } : { ...primary, source: 'primary' }
}
