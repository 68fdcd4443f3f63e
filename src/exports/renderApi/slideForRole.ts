import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { normalizeLegacyLayers } from '../../model/legacyLayers.ts'
import type { HeskSlide } from '../../model/records.ts'

/** As stored: any field can be missing in a file that another program wrote. */
export type StoredSlide = Partial<HeskSlide> & { layers?: Layer[]; variables?: unknown; stageOnly?: unknown }
export interface RoleResolution {
  requested: string | null
  used: string
  substituted: boolean
  message?: string
}
export interface Scene {
  layers: Layer[]
  canvasSize: Size
  backgroundColor: string | null
  backgroundEnabled: boolean
  backgroundUrl: string | null
  slideVariables: unknown
}

export const isSlide = (value: unknown): value is StoredSlide =>
  typeof value === 'object' && value !== null && !Array.isArray(value)
export const roleOf = ({ designRole }: StoredSlide): string =>
  typeof designRole === 'string' && designRole ? designRole : 'generic'

/** The slide for a role, else the one that stands in for it; null for a file without slides to show. */
export function pickSlideForRole(
  slides: readonly unknown[],
  requested: string | null,
  fallbackChain: (role: string) => readonly string[],
): { slide: StoredSlide; index: number; resolution: RoleResolution } | null {
  const shown = slides.flatMap((slide, index) => (isSlide(slide) && !slide.stageOnly ? [{ slide, index }] : []))
  const [first] = shown
  if (!first) return null
  if (requested === null) return { ...first, resolution: { requested, used: roleOf(first.slide), substituted: false } }
  const ofRole = (role: string) => shown.find(({ slide }) => roleOf(slide) === role)
  const exact = ofRole(requested)
  if (exact) return { ...exact, resolution: { requested, used: requested, substituted: false } }
  const found = fallbackChain(requested).map(ofRole).find(Boolean) ?? first
  const used = roleOf(found.slide)
  const message = `No slide has the role "${requested}"; the one for "${used}" was used instead.`
  return { ...found, resolution: { requested, used, substituted: true, message } }
}

export function sceneOfSlide(slide: StoredSlide, defaultSize: Size): Scene {
  const { primaryLanguage = 'en', primaryFormatId = 'widescreen', variants = {} } = slide
  const variant = variants[`${primaryLanguage}.${primaryFormatId}.main`] ?? Object.values(variants)[0]
  const layers = structuredClone(slide.layers?.length ? slide.layers : (variant?.layers ?? []))
  normalizeLegacyLayers(layers)
  const backgroundColor = variant?.backgroundColor ?? null
  return {
    layers,
    canvasSize: variant?.canvasSize ?? defaultSize,
    backgroundColor,
    backgroundEnabled: Boolean(backgroundColor) && backgroundColor !== 'transparent',
    backgroundUrl: variant?.backgroundUrl ?? null,
    slideVariables: slide.variables,
  }
}
