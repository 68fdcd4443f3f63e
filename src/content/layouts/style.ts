import type { SwatchRef } from '../../fills/swatchRef.ts'
import type { Size } from '../../layers/mask.ts'
import type { CanvasFormat } from '../../model/canvasFormats.ts'
import { normalizeRoleId } from '../pour/roles.ts'

/** What a theme is made of: three colours and three font families. */
export interface ThemeStyle {
  background: string
  text: string
  accent: string
  fontTitle: string
  fontSubtitle: string
  fontBody: string
}
export type ColorToken = 'background' | 'text' | 'accent'
export type FontToken = Exclude<keyof ThemeStyle, ColorToken>

export interface TemplateStyle {
  name: string
  fontFamily: string
  backgroundColor: string
  textColor: string
  accentColor: string
  lyricsUppercase?: boolean | undefined
  /** How strongly the accent colour lies over the background, from 0 to 1. */
  washOpacity?: number | undefined
  /** By design role; a "mirror" shows on the stage what the room sees. */
  stagePolicy?: Readonly<Record<string, 'mirror'>> | undefined
}

export type LayoutFamily = 'landscape' | 'portrait' | 'stage' | 'broadcast'
/** What every layout is made from. With `tokens` its layers stay linked to the theme's swatches. */
export interface LayoutContext {
  style: TemplateStyle
  tokens?: ThemeStyle | undefined
  size: Size
  family: LayoutFamily
}
export function layoutFamilyOf({
  intent,
  width,
  height,
}: Pick<CanvasFormat, 'intent' | 'width' | 'height'>): LayoutFamily {
  if (intent === 'stage') return 'stage'
  if (height > width) return 'portrait'
  return intent === 'broadcast' || intent === 'lower-third' ? 'broadcast' : 'landscape'
}

/** Lengths are shares of a family's size unit. */
export const layoutTuning = {
  tightLead: 1.22,
  looseLead: 1.36,
  tracking: 0.12,
  mutedOpacity: 0.72,
  rule: 0.006,
  ruleLength: 0.09,
  ruleSpace: 0.055,
  hairline: 0.0014,
  leadBar: 0.008,
  leadBarGap: 0.026,
  bracketOutset: 0.045,
  plateRadius: 0.016,
  plateStroke: 0.002,
  plateFillOpacity: 0.08,
  plateStrokeOpacity: 0.45,
  /** Of the canvas: what a television may cut off. */
  safeInset: 0.05,
  /** Texts lie above every decoration. */
  textZ: 10,
}
/** Those on the stage read from far away, in the dark. */
export const stageColors = {
  background: '#000000',
  text: '#ffffff',
  nextUp: '#ffc857',
  nextLyrics: '#9aa3b2',
  accent: '#ffc857',
}

const families = {
  landscape: { scale: 1.1, boardScale: 1, gapFactor: 1, margin: 0.09, centre: 0.5 },
  portrait: { scale: 1, boardScale: 1.2, gapFactor: 1.3, margin: 0.08, centre: 0.48 },
  stage: { scale: 1.15, boardScale: 1, gapFactor: 0.8, margin: 0.05, centre: 0.5 },
  broadcast: { scale: 0.72, boardScale: 0.85, gapFactor: 0.6, margin: 0.075, centre: 0.5 },
}
/** The size unit, and the box between the side margins. Letters never outgrow a low or a narrow canvas. */
export function familyMetrics({ family, size: { width, height } }: Pick<LayoutContext, 'family' | 'size'>) {
  const { margin, ...values } = families[family]
  const unit = family === 'portrait' ? Math.min(width, height * 0.72) : Math.min(height, width * 0.72)
  return { ...values, unit, left: Math.round(margin * width), width: Math.round((1 - 2 * margin) * width) }
}

const tokensOfRole: Record<string, [FontToken, 'text' | 'accent']> = {
  heading: ['fontTitle', 'text'],
  subheading: ['fontSubtitle', 'accent'],
  reference: ['fontSubtitle', 'accent'],
  date: ['fontSubtitle', 'accent'],
  cta: ['fontSubtitle', 'accent'],
  time: ['fontSubtitle', 'text'],
  response: ['fontBody', 'accent'],
}
export function themeStyleForRole(role: string): { font: FontToken; color: 'text' | 'accent' } {
  const [font, color] = tokensOfRole[normalizeRoleId(role)] ?? ['fontBody', 'text']
  return { font, color }
}

/** Each theme has ids of its own: a slide must not take the dark text of another theme that its project has used. */
export const styleSwatchId = (themeName: string, token: keyof ThemeStyle): string =>
  `theme-${themeName.toLowerCase().replace(/\W+/g, '-')}-${token}`
const isColorToken = (token: keyof ThemeStyle): token is ColorToken => !token.startsWith('font')
/** On the stage no colour follows the theme: those of a light one are lost on a black screen. */
export function tokenRef({ style, tokens, family }: LayoutContext, token: keyof ThemeStyle): SwatchRef | undefined {
  if (!tokens || (family === 'stage' && isColorToken(token))) return undefined
  return { swatchId: styleSwatchId(style.name, token), source: 'project' }
}
export function colorOfToken({ style, family }: LayoutContext, token: ColorToken): string {
  const ofTheme = { background: style.backgroundColor, text: style.textColor, accent: style.accentColor }
  return (family === 'stage' ? stageColors : ofTheme)[token]
}
