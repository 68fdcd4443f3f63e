import type { Layer } from '../../layers/layer.ts'
import { applyListMarkersAndCase, applyListMarkersAndCaseToContent, type ListAndCase } from '../../text/listsAndCase.ts'
import { resolveLocalizedText } from '../../text/resolveText.ts'
import type { StructuredText, TextContext } from '../../text/textValue.ts'
import { isTextLayer, type TextLayer } from './textLayout.ts'
import { resolveTokensInStructuredText, type TokenResolver } from './tokens.ts'

/** On texts that are as they are shown: a second pass would put every list marker twice. */
const isShown = Symbol('shown text')

export interface ShownTextContext extends Partial<TextContext> {
  tokens?: TokenResolver
  /** Text that comes from outside, in place of the stored one. */
  content?: string
}

/** Styles of another language's words must not fall on this one's. */
function matchingStructure(structured: StructuredText | undefined, content: string, tokens?: TokenResolver) {
  if (structured?.content !== content) return undefined
  return tokens ? resolveTokensInStructuredText(structured, tokens).structured : structured
}

/** The layer with its words as people see them: language, live values, list markers and letter case. */
export function shownTextLayer<T extends Layer>(layer: T, context: ShownTextContext = {}): T {
  if (!isTextLayer(layer) || isShown in layer.text) return layer
  const { text }: TextLayer = layer
  const { activeLanguage = context.primaryLanguage ?? '' } = context
  const stored = context.content ?? resolveLocalizedText(text.content, { ...context, activeLanguage })
  const structured = matchingStructure(text.structuredText, stored, context.tokens)
  const looks = text as ListAndCase
  return {
    ...layer,
    text: {
      ...text,
      [isShown]: true,
      content: applyListMarkersAndCaseToContent(structured?.content ?? stored, looks),
      structuredText: structured && applyListMarkersAndCase(structured, looks),
    },
  }
}
