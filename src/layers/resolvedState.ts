import { resolveValueRef, type ResolverContext } from '../fills/resolveValue.ts'
import { resolveLocalizedText } from '../text/resolveText.ts'
import { swatchTexts } from '../text/swatchTexts.ts'
import type { Layer } from './layer.ts'
import type { SlideRenderState } from './renderState.ts'

type Change = (key: string, value: unknown) => unknown

/** What did not change stays the same object. */
function mapDeep<T>(value: T, change: Change): T {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) {
    const entries = value.map((entry: unknown) => mapDeep(entry, change))
    return entries.some((entry, index) => entry !== value[index]) ? (entries as T) : value
  }
  let mapped = value
  for (const [key, entry] of Object.entries(value)) {
    const next = change(key, mapDeep(entry as unknown, change))
    if (next !== entry) mapped = { ...mapped, [key]: next }
  }
  return mapped
}

/** Where outputs read the words: as one text, since they know of no language. */
function withPlainWords(layer: Layer, context: ResolverContext): Layer {
  const content = layer.text?.content
  // What is filled from outside is looked up where it is drawn.
  if (!layer.text || typeof content !== 'object' || !content || 'variable' in content || 'binding' in content)
    return layer
  const { activeLanguage = '', primaryLanguage = activeLanguage } = context
  const languages = { activeLanguage, primaryLanguage, swatchResolver: swatchTexts(context) }
  return { ...layer, text: { ...layer.text, content: resolveLocalizedText(content, languages) } }
}

function resolveLayerRefs(layer: Layer, values: ResolverContext): Layer {
  const asLiteral: Change = (key, reference) => {
    const color = /colorRef$/i.test(key) ? resolveValueRef(reference, values) : null
    return typeof color === 'string' && color ? { literal: color } : reference
  }
  return withPlainWords(mapDeep(layer, asLiteral), values)
}
/**
 * Outputs have no swatches: every colour that follows one travels as it is now. Those that lead nowhere keep the colour
 * beside them.
 */
export const resolveLayersToLiteralRefs = (layers: readonly Layer[], values: ResolverContext): Layer[] =>
  layers.map((layer) => resolveLayerRefs(layer, values))

export function resolveRenderStateSwatches(
  state: SlideRenderState,
  context: ResolverContext,
  themeId?: string | null,
): SlideRenderState {
  const values = themeId ? { ...context, activeThemeId: themeId } : context
  return {
    ...state,
    layers: resolveLayersToLiteralRefs(state.layers, values),
    ...(state.overlayLayers && { overlayLayers: resolveLayersToLiteralRefs(state.overlayLayers, values) }),
  }
}
