import type { ThemeStyle } from '../../content/layouts/style.ts'
import { roleOfLayer } from '../../content/pour/roles.ts'
import { roleSlotsOf } from '../../fills/resolveValue.ts'
import type { Swatch } from '../../fills/swatchRef.ts'
import type { Layer } from '../../layers/layer.ts'
import { followSwatches } from '../../layers/swatches/propagateSwatch.ts'
import { stageStyle } from '../../layers/templates/builtInThemes.ts'
import { findTransitionPreset } from '../../motion/transitionPresets.ts'
import { isRecord, jsonValuesEqual } from '../../model/equality.ts'
import type { SwatchMap } from '../projectFolder/project/swatchesFile.ts'
import type { ThemeBrand } from './themeRecords.ts'
import { mapRecords } from './themeSwatches.ts'

type Token = keyof ThemeStyle
const tokens = Object.keys(stageStyle) as Token[]
/** Each theme has swatch ids of its own, so the six are known by their slots. */
export const styleSwatchOf = (swatches: SwatchMap, token: Token): Swatch | undefined =>
  Object.values(swatches).find((swatch) => roleSlotsOf(swatch).includes(token))
const literalOf = ({ value }: Swatch): unknown => (isRecord(value) ? value.family : value)

interface Template {
  id: string
  designRole?: string | undefined
  variants: Record<string, { layers: Layer[]; backgroundColor?: string }>
}

/** From the theme's swatches, else from what its templates show. */
export function deriveThemeStyle(slides: readonly Template[], swatches: SwatchMap): ThemeStyle {
  const variants = slides.flatMap((slide) => Object.values(slide.variants))
  const layers = variants.flatMap((variant) => variant.layers ?? [])
  const textOf = (role: string) => layers.find((layer) => roleOfLayer(layer) === role)?.text
  const shown: Record<Token, unknown> = {
    background: variants[0]?.backgroundColor,
    text: (textOf('heading') ?? textOf('body'))?.fills?.[0]?.color,
    accent: (textOf('subheading') ?? textOf('reference'))?.fills?.[0]?.color,
    fontTitle: textOf('heading')?.fontFamily,
    fontSubtitle: textOf('subheading')?.fontFamily,
    fontBody: textOf('body')?.fontFamily,
  }
  const style = { ...stageStyle }
  for (const token of tokens) {
    const swatch = styleSwatchOf(swatches, token)
    const found = [swatch && literalOf(swatch), shown[token]].find((value) => typeof value === 'string')
    if (found) style[token] = found
  }
  return style
}

function buildThemeStyleSwatches(swatches: SwatchMap, style: ThemeStyle): SwatchMap {
  const entries = tokens.flatMap((token) => {
    const swatch = styleSwatchOf(swatches, token)
    if (!swatch || literalOf(swatch) === style[token]) return []
    const value = swatch.kind === 'font' ? { family: style[token] } : style[token]
    return [[swatch.id, { ...swatch, value, lastModified: Date.now() }] as const]
  })
  return Object.fromEntries(entries)
}

const linkedFields = ['color', 'backgroundColor', 'fontFamily']
/** Templates hold the theme's background without a reference; one of another colour, as on the stage, is their own. */
const followBackground = (former: unknown, background: string) => (record: Record<string, unknown>) =>
  former && former !== background && record.backgroundColor === former && !record.backgroundColorRef
    ? { ...record, backgroundColor: background }
    : record

/** Only the settings that were changed: the others stay as each template has them. */
function applyBrandSettings<T extends Template>(slide: T, brand: ThemeBrand, previous: ThemeBrand): T {
  const { defaultAlign, lyricsUppercase = false, transition } = brand
  const align = defaultAlign !== previous.defaultAlign && defaultAlign
  const recases = lyricsUppercase !== (previous.lyricsUppercase ?? false) && slide.designRole === 'lyrics'
  const restyled = mapRecords(slide, (record) => {
    if (record.type !== 'text' || !isRecord(record.text)) return record
    const textCase = recases && roleOfLayer(record) === 'body' && (lyricsUppercase ? 'upper' : 'none')
    if (!align && !textCase) return record
    return { ...record, text: { ...record.text, ...(align && { align }), ...(textCase && { textCase }) } }
  }) as T
  if (!transition || jsonValuesEqual(transition, previous.transition)) return restyled
  const stored = { duration: findTransitionPreset(transition.type).durationMs, ...transition }
  const variants = Object.entries(restyled.variants).map(([key, one]) => [key, { ...one, transition: { ...stored } }])
  return { ...restyled, variants: Object.fromEntries(variants) }
}

export interface ThemeLook {
  brand: ThemeBrand
  style: ThemeStyle
}
/** The templates in the new look, and the swatches that changed. A template that nothing touches stays the same object. */
export function applyBrandToSlides<T extends Template>(
  slides: readonly T[],
  { brand, style }: ThemeLook,
  before: { brand: ThemeBrand; swatches: SwatchMap },
): { slides: T[]; swatches: Swatch[] } {
  const changed = buildThemeStyleSwatches(before.swatches, style)
  const linked = followSwatches(slides, Object.values(changed), { gradientStops: true })
  const plain = followBackground(styleSwatchOf(before.swatches, 'background')?.value, style.background)
  return {
    slides: linked.map((slide) => applyBrandSettings(mapRecords(slide, plain) as T, brand, before.brand)),
    swatches: Object.values(changed),
  }
}

/** For a picture of a template: its references would take the values of the open project's swatches. */
export const withoutStyleLinks = <T>(value: T): T =>
  mapRecords(value, (record) =>
    linkedFields.reduce((kept, field) => {
      const { [`${field}Ref`]: link, ...others } = kept
      const isOwn = isRecord(link) && 'swatchId' in link && link.source !== 'brand'
      return isOwn && kept[field] ? others : kept
    }, record),
  ) as T
