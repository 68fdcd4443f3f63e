import { normalizeHexColor } from '../../model/layerLists.ts'
import { colorSlots, type ColorSlot } from './brandKit.ts'
import type { BrandKitDraft } from './brandKitDraft.ts'
import { areColorsClose, contrastOf, hexOf, oklchOf, type Oklch } from './oklch.ts'

export type Harmony = 'analogous' | 'complementary'
export type SuggestedPalette = Record<ColorSlot, { hex: string; recipe: Record<string, unknown> }>

const tuning = {
  accent: { lightness: 0.72, leastChroma: 0.12 },
  light: { chroma: 0.012, background: 0.98, surface: 0.94 },
  dark: { chroma: 0.03, stageChroma: 0.012, background: 0.17, surface: 0.24 },
  /** From the last row of a hall more is needed than on a page. */
  contrast: 12,
}

/** The softest of this hue that is read well on both; where none is, the one that is read best. */
function textOn(grounds: readonly string[], c: number, h: number): Oklch {
  const worst = (l: number) => Math.min(...grounds.map((ground) => contrastOf(hexOf({ l, c, h }), ground)))
  const steps = Array.from({ length: 51 }, (_, step) => step / 50).sort((a, b) => worst(a) - worst(b))
  return { l: steps.find((l) => worst(l) >= tuning.contrast) ?? steps.at(-1)!, c, h }
}

export function suggestBrandPalette(options: {
  primaryHex: string
  locked?: Partial<Record<ColorSlot, string>>
  darkStage?: boolean
  harmony?: Harmony
}): SuggestedPalette {
  const { primaryHex, locked = {}, darkStage = false, harmony = 'analogous' } = options
  const { l, c, h } = oklchOf(primaryHex)
  const role = (slot: ColorSlot, color: Oklch, hex = hexOf(color)) =>
    locked[slot]
      ? { hex: locked[slot], recipe: { locked: true } }
      : { hex, recipe: { base: 'primary', hue: color.h % 360, chroma: color.c, lightness: color.l } }
  const { accent, light, dark } = tuning
  const darkChroma = darkStage ? dark.stageChroma : dark.chroma
  const [background, surface] = (['background', 'surface'] as const).map((slot) =>
    role(slot, { l: light[slot], c: light.chroma, h }),
  )
  const [darkBackground, darkSurface] = (['background', 'surface'] as const).map((slot) =>
    role(`${slot}-dark`, { l: dark[slot], c: darkChroma, h }),
  )
  return {
    primary: role('primary', { l, c, h }, normalizeHexColor(primaryHex)),
    secondary: role('secondary', { l, c, h: h + (harmony === 'analogous' ? 30 : 180) }),
    accent: role('accent', { l: accent.lightness, c: Math.max(accent.leastChroma, 1.4 * c), h: h + 180 }),
    background: background!,
    surface: surface!,
    text: role('text', textOn([background!.hex, surface!.hex], light.chroma, h)),
    'background-dark': darkBackground!,
    'surface-dark': darkSurface!,
    'text-dark': role('text-dark', textOn([darkBackground!.hex, darkSurface!.hex], darkChroma, h)),
  }
}

/** The colours of a logo go into the empty slots, in order; those like one that is set already are passed over. */
export function withLogoColors(colors: BrandKitDraft['colors'], found: readonly string[]): BrandKitDraft['colors'] {
  const fresh = found.filter((hex) => !Object.values(colors).some((known) => areColorsClose(hex, known)))
  const empty = colorSlots.filter(({ key }) => !colors[key]).slice(0, fresh.length)
  return { ...colors, ...Object.fromEntries(empty.map(({ key }, at) => [key, fresh[at]])) }
}
