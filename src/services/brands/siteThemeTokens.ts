import { defaultThemeMode } from '../../fills/swatches.ts'
import { fingerprintOf } from '../../model/contentFingerprints.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import { normalizeHexColor } from '../../model/layerLists.ts'
import type { SwatchMap } from '../projectFolder/project/swatchesFile.ts'
import type { BrandKitTokens, ColorSlot, FontRole } from './brandKit.ts'
import type { DraftFont } from './brandKitDraft.ts'
import { hexOf, oklchOf } from './oklch.ts'

const bodyStack = 'system-ui, -apple-system, "Segoe UI", sans-serif'
export const defaultSiteProperties: Readonly<Record<string, string>> = {
  '--bg': '#0f1115',
  '--card-bg': '#1a1d24',
  '--card-hover-bg': '#242832',
  '--text': '#f4f5f7',
  '--text-secondary': '#c2c5cc',
  '--text-tertiary': '#999da6',
  '--accent': '#4a9eff',
  '--accent-hover': '#66adff',
  '--radius-pill': '999px',
  '--radius-tile': '12px',
  '--radius-modal': '16px',
  '--shadow-tile': '0 2px 8px rgb(0 0 0 / 0.3)',
  '--shadow-tile-hover': '0 8px 24px rgb(0 0 0 / 0.45)',
  '--font': bodyStack,
  '--font-heading': bodyStack,
}
const hoverShift = 0.05

export interface SiteThemeTokens {
  properties: Record<string, string>
  dark?: Record<string, string>
  darkMode?: string
  fontLinks: { rel: string; href: string }[]
  /** Changes whenever the others do. */
  tokensVersion: string
}
type Families = Record<'body' | 'heading', string | undefined>

/** A family's name can come from anybody's website: nothing in it may end the value, the rule or the style element. */
const cssFont = (family: string) =>
  `"${family.replace(/[^\p{L}\p{N} _-]/gu, (sign) => `\\${sign.codePointAt(0)!.toString(16)} `)}", ${bodyStack}`

export function buildSiteThemeProperties(
  kit: BrandKitTokens,
  swatches: SwatchMap,
  mode: string,
  fonts: Families,
): Record<string, string> {
  const colorOf = (slot: ColorSlot) => {
    const swatch = swatches[kit.colors?.[slot]?.swatchId ?? '']
    return normalizeHexColor(swatch?.modes?.[mode] ?? swatch?.value)
  }
  const shifted = (hex: string | undefined, by: number) => hex && hexOf({ ...oklchOf(hex), l: oklchOf(hex).l + by })
  const [surface, text, accent] = [
    colorOf('surface-dark'),
    colorOf('text-dark'),
    colorOf('accent') ?? colorOf('primary'),
  ]
  const ofKit = {
    '--bg': colorOf('background-dark'),
    '--card-bg': surface,
    '--card-hover-bg': shifted(surface, hoverShift),
    '--text': text,
    '--text-secondary': shifted(text, -0.15),
    '--text-tertiary': shifted(text, -0.28),
    '--accent': accent,
    '--accent-hover': shifted(accent, hoverShift),
    '--font': fonts.body && cssFont(fonts.body),
    '--font-heading': fonts.heading && cssFont(fonts.heading),
  }
  return {
    ...defaultSiteProperties,
    ...Object.fromEntries(Object.entries(ofKit).filter((entry): entry is [string, string] => Boolean(entry[1]))),
  }
}

/** A brand as the style of its website. */
export function buildSiteThemeTokens(
  kit: BrandKitTokens = {},
  swatches: SwatchMap = {},
  options: { isGoogleFont?: (family: string) => boolean; darkMode?: string } = {},
): SiteThemeTokens {
  const { isGoogleFont = () => false, darkMode } = options
  const familyOf = (role: FontRole) =>
    (swatches[kit.fonts?.[role]?.swatchId ?? '']?.value as DraftFont | undefined)?.family?.trim() || undefined
  const fonts = { body: familyOf('body'), heading: familyOf('heading') }
  const properties = buildSiteThemeProperties(kit, swatches, defaultThemeMode, fonts)
  const ofMode = darkMode ? buildSiteThemeProperties(kit, swatches, darkMode, fonts) : properties
  const dark = darkMode && !jsonValuesEqual(ofMode, properties) ? { dark: ofMode, darkMode } : undefined
  const fontLinks = [...new Set([fonts.body, fonts.heading])]
    .filter((family): family is string => family !== undefined && isGoogleFont(family))
    .map((family) => ({
      rel: 'stylesheet',
      href: `https://fonts.googleapis.com/css2?family=${encodeURIComponent(family)}:wght@400;700&display=swap`,
    }))
  return {
    properties,
    ...dark,
    fontLinks,
    tokensVersion: fingerprintOf({ properties, dark: dark?.dark, fontLinks }).slice(0, 12),
  }
}
