import type { Swatch } from '../../fills/swatchRef.ts'
import { builtInCanvasFormat, type CanvasFormat } from '../../services/projectFolder/model/canvasFormats.ts'
import type { HeskSlide } from '../../services/projectFolder/model/records.ts'
import {
  buildTemplateSlide,
  stageStyle,
  templateRoles,
  type TemplateLook,
  type ThemeDecoration,
  type ThemeStyle,
} from './builtInSlides.ts'

/** A theme's text settings, beside its colours and fonts. */
export interface BrandSettings {
  transition?: { type: string; [field: string]: unknown }
  defaultAlign?: string
  lyricsUppercase?: boolean
  [field: string]: unknown
}
export interface BuildThemeOptions {
  roles: readonly string[]
  formatIds?: readonly string[]
  decoration?: ThemeDecoration
}
export interface BuiltTheme {
  slides: HeskSlide[]
  swatches: Swatch[]
}
/** The first is the one that most slides are made in. */
const themeFormatIds = ['hd', 'ultrawide', 'square', 'portrait', 'vertical', 'broadcast', 'signage-landscape', 'stage']

/** The six tokens under names of their own, so that the swatches panel of the theme's project shows them. */
function styleSwatches(style: ThemeStyle): Swatch[] {
  const names: Record<keyof ThemeStyle, string> = {
    background: 'Background',
    text: 'Text',
    accent: 'Accent',
    fontTitle: 'Title font',
    fontSubtitle: 'Subtitle font',
    fontBody: 'Body font',
  }
  const now = Date.now()
  return (Object.keys(names) as (keyof ThemeStyle)[]).map((token) => ({
    id: `theme-${token}`,
    kind: token.startsWith('font') ? 'font' : 'color',
    name: names[token],
    value: token.startsWith('font') ? { family: style[token] } : style[token],
    permissions: { editable: true, replaceable: true },
    pinned: true,
    roleSlot: token,
    createdAt: now,
    lastModified: now,
  }))
}

/** One template for each role, in every format, from three colours and three fonts. */
export function buildThemeFromBrand(brand: BrandSettings, style: ThemeStyle, options: BuildThemeOptions): BuiltTheme {
  const formats = (options.formatIds ?? themeFormatIds).map((id): CanvasFormat => {
    const format = builtInCanvasFormat(id)
    if (!format) throw new Error(`buildThemeFromBrand: unknown format '${id}'`)
    return format
  })
  const look: TemplateLook = {
    style,
    align: brand.defaultAlign === 'left' ? 'left' : 'center',
    ...(options.decoration && { decoration: options.decoration }),
    ...(brand.lyricsUppercase && { lyricsUppercase: true }),
  }
  const slides = templateRoles
    .filter((role) => options.roles.includes(role))
    .map((role, order) => ({ ...buildTemplateSlide(role, formats, look), order }))
  return { slides, swatches: styleSwatches(style) }
}

interface BuiltInTheme {
  key: string
  name: string
  brand: BrandSettings
  style: ThemeStyle
  decoration: ThemeDecoration
}
/** Raise it when the templates change: workspaces then take over the new ones. */
export const builtInThemesVersion = 1
export const builtInThemes: readonly BuiltInTheme[] = [
  { key: 'stage', name: 'Stage', brand: { defaultAlign: 'center' }, style: stageStyle, decoration: 'bar' },
  {
    key: 'aurora',
    name: 'Aurora',
    brand: { defaultAlign: 'left' },
    style: { ...stageStyle, background: '#14102b', accent: '#8b7bff' },
    decoration: 'glow',
  },
  {
    key: 'paper',
    name: 'Paper',
    brand: { defaultAlign: 'center' },
    style: { ...stageStyle, background: '#f6f1e7', text: '#2a2622', accent: '#a6482a' },
    decoration: 'frame',
  },
]
export const buildBuiltInTheme = ({ brand, style, decoration }: BuiltInTheme): BuiltTheme =>
  buildThemeFromBrand(brand, style, { roles: templateRoles, decoration })

let programDefaults: HeskSlide[] | undefined
/** For content that has no theme. */
export const getProgramDefaultTemplates = (): HeskSlide[] =>
  (programDefaults ??= buildBuiltInTheme(builtInThemes[0]!).slides)
