import { styleSwatchId, type TemplateStyle, type ThemeStyle } from '../../content/layouts/style.ts'
import {
  buildMaskSlides,
  buildStageOnlySlides,
  buildStageScreenSlides,
  buildStyleTemplateSlides,
  questionResultsRole,
  templateRoles,
  type TemplateFormat,
} from '../../content/layouts/templateSet.ts'
import type { Swatch } from '../../fills/swatchRef.ts'
import { builtInCanvasFormat } from '../../model/canvasFormats.ts'
import type { HeskSlide } from '../../model/records.ts'

/** A theme's text settings, beside its colours and fonts. */
export interface BrandSettings {
  transition?: { type: string; [field: string]: unknown }
  defaultAlign?: string
  lyricsUppercase?: boolean
  [field: string]: unknown
}
export interface BuildThemeOptions extends Pick<TemplateStyle, 'name' | 'stagePolicy' | 'washOpacity'> {
  roles: readonly string[]
  formatIds?: readonly string[]
  lyricsOverlay?: boolean
}
export interface BuiltTheme {
  slides: HeskSlide[]
  swatches: Swatch[]
}

/** White on black: readable in every room, with whatever light. */
export const stageStyle: ThemeStyle = {
  background: '#0b0d12',
  text: '#ffffff',
  accent: '#6ea8ff',
  fontTitle: 'Inter',
  fontSubtitle: 'Inter',
  fontBody: 'Inter',
}
/** The first is the one that most slides are made in. */
const themeFormatIds = ['hd', 'ultrawide', 'square', 'portrait', 'vertical', 'broadcast', 'signage-landscape', 'stage']

const formatsOf = (builder: string, ids: readonly string[]): TemplateFormat[] =>
  ids.map((id) => {
    const format = builtInCanvasFormat(id)
    if (!format) throw new Error(`${builder}: unknown format '${id}'`)
    return format
  })
const templateStyleOf = (name: string, { fontBody, background, text, accent }: ThemeStyle): TemplateStyle => ({
  name,
  fontFamily: fontBody,
  backgroundColor: background,
  textColor: text,
  accentColor: accent,
})

/** The six tokens under names of their own, so that the swatches panel of the theme's project shows them. */
function styleSwatches(themeName: string, style: ThemeStyle): Swatch[] {
  const names: Record<keyof ThemeStyle, string> = {
    background: 'background',
    text: 'text',
    accent: 'accent',
    fontTitle: 'title font',
    fontSubtitle: 'subtitle font',
    fontBody: 'body font',
  }
  const now = Date.now()
  return (Object.keys(names) as (keyof ThemeStyle)[]).map((token) => ({
    id: styleSwatchId(themeName, token),
    kind: token.startsWith('font') ? 'font' : 'color',
    name: `${themeName} ${names[token]}`,
    value: token.startsWith('font') ? { family: style[token] } : style[token],
    permissions: { editable: true, replaceable: true },
    pinned: true,
    roleSlot: token,
    createdAt: now,
    lastModified: now,
  }))
}

/** One template for each role, in every format, from three colours and three fonts. */
export function buildThemeFromBrand(brand: BrandSettings, tokens: ThemeStyle, options: BuildThemeOptions): BuiltTheme {
  const { name, roles, stagePolicy, washOpacity, lyricsOverlay } = options
  const formats = formatsOf('buildThemeFromBrand', options.formatIds ?? themeFormatIds)
  const style = { ...templateStyleOf(name, tokens), lyricsUppercase: brand.lyricsUppercase, stagePolicy, washOpacity }
  const slides = buildStyleTemplateSlides({ style, formats, tokens, lyricsOverlay })
    .filter(
      ({ designRole = '', tier, stageOnly }) =>
        tier === 'overlay' || stageOnly || [...roles, questionResultsRole].includes(designRole),
    )
    .map((slide, order) => (slide.tier === 'overlay' ? slide : { ...slide, order }))
  return { slides, swatches: styleSwatches(name, tokens) }
}

export function buildMasksTheme(): BuiltTheme {
  const formats = formatsOf('buildMasksTheme', ['hd', 'orvane-fluid', 'portrait', 'broadcast', 'stage'])
  return { slides: buildMaskSlides({ style: templateStyleOf('Masks', stageStyle), formats }), swatches: [] }
}

function buildStageScreensTheme(): BuiltTheme {
  const set = {
    style: templateStyleOf('Stage Screens', stageStyle),
    formats: formatsOf('buildStageScreensTheme', ['stage']),
  }
  return { slides: [...buildStageScreenSlides(set), ...buildStageOnlySlides(set)], swatches: [] }
}

export interface BuiltInTheme {
  key: string
  name: string
  brand: BrandSettings
  build(): BuiltTheme
}
function styled(key: string, name: string, colors: Partial<ThemeStyle>, washOpacity: number): BuiltInTheme {
  const brand = { defaultAlign: 'center' }
  const options = { name, roles: templateRoles, washOpacity, stagePolicy: { game: 'mirror' as const } }
  return { key, name, brand, build: () => buildThemeFromBrand(brand, { ...stageStyle, ...colors }, options) }
}
/** Raise it when the templates change: workspaces then take over the new ones. */
export const builtInThemesVersion = 4
export const builtInThemes: readonly BuiltInTheme[] = [
  styled('stage', 'Stage', {}, 0.14),
  styled('aurora', 'Aurora', { background: '#14102b', accent: '#a596ff' }, 0.5),
  styled('paper', 'Paper', { background: '#f6f1e7', text: '#2a2622', accent: '#a6482a' }, 0.1),
  { key: 'stage-screens', name: 'Stage Screens', brand: {}, build: buildStageScreensTheme },
  { key: 'masks', name: 'Masks', brand: {}, build: buildMasksTheme },
]

/** What shows a slide in a format when its theme has nothing for that. */
export const buildFailSafeTemplates = (formats: readonly TemplateFormat[], style = stageStyle): HeskSlide[] =>
  buildStyleTemplateSlides({ style: templateStyleOf('Default', style), formats })

let programDefaults: HeskSlide[] | undefined
/** For content that has no theme. */
export const getProgramDefaultTemplates = (): HeskSlide[] =>
  (programDefaults ??= buildFailSafeTemplates(formatsOf('getProgramDefaultTemplates', themeFormatIds)))
