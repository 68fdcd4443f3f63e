import type { SwatchRef } from '../fills/swatchRef.ts'
import type { MultilingualValue, TextContext, TextValue } from './textValue.ts'

type Texts = Record<string, unknown>
type TextSwatchRef = Extract<SwatchRef, { swatchId: string }>
const isSwatchRef = (value: object): value is TextSwatchRef => 'swatchId' in value
const isRecord = (value: unknown): value is Texts =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export function resolveLocalizedValue(
  value: MultilingualValue | null | undefined,
  context: Pick<TextContext, 'activeLanguage' | 'primaryLanguage'>,
): string {
  if (!isRecord(value)) return ''
  const texts: Texts = isRecord(value['values']) ? value['values'] : value
  const wanted = [context.activeLanguage, context.primaryLanguage]
  for (const language of wanted) {
    const text = language ? texts[language] : undefined
    if (typeof text === 'string') return text
  }
  return Object.values(texts).find((text) => typeof text === 'string') ?? ''
}

function resolveSwatch(reference: TextSwatchRef, context: TextContext): string {
  const swatch = context.swatchResolver?.(reference.swatchId, reference.source ?? 'project', reference.brandId)
  if (!swatch) return ''
  const values = { ...swatch.values, ...reference.overrides?.values } as Record<string, string>
  return resolveLocalizedValue({ values }, context)
}

/** The text for the active language; what is filled from outside shows its fallback. */
export function resolveLocalizedText(value: TextValue | null | undefined, context: TextContext): string {
  if (value === null || value === undefined) return ''
  if (typeof value === 'string') return value
  if ('literal' in value) return resolveLocalizedValue(value.literal, context)
  if ('variable' in value || 'binding' in value) return resolveLocalizedValue(value.fallback, context)
  return isSwatchRef(value) ? resolveSwatch(value, context) : ''
}

/** The stored text in the primary language: no fallbacks of values filled from outside, no overrides. */
export function resolveTextContent(
  value: TextValue | null | undefined,
  context: Pick<TextContext, 'primaryLanguage' | 'swatchResolver'> = {},
): string {
  if (typeof value === 'string') return value
  if (!value) return ''
  const language = context.primaryLanguage ?? ''
  const languages = { activeLanguage: language, primaryLanguage: language }
  if ('literal' in value) return resolveLocalizedValue(value.literal, languages)
  if ('variable' in value || 'binding' in value || !isSwatchRef(value) || !context.swatchResolver) return ''
  const swatch = context.swatchResolver(value.swatchId, value.source ?? 'project', value.brandId)
  return resolveLocalizedValue(swatch, languages)
}
