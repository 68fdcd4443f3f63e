import { findSwatch, type ResolverContext } from '../fills/resolveValue.ts'
import type { SwatchRef } from '../fills/swatchRef.ts'
import type { TextContext } from './textValue.ts'

/** The words of text swatches, for `resolveLocalizedText`. */
export const swatchTexts =
  (context: ResolverContext): NonNullable<TextContext['swatchResolver']> =>
  (swatchId, source, brandId) => {
    const reference = { swatchId, ...(source === 'brand' && { source, ...(brandId && { brandId }) }) } as SwatchRef
    const value = findSwatch(reference, context)?.value as { values?: Record<string, string> } | string | undefined
    if (typeof value === 'string') return { values: { [context.primaryLanguage ?? 'en']: value } }
    return value?.values ? { values: value.values } : null
  }
