import type { Layer, TextRecord } from '../../../layers/layer.ts'
import { textLayerName } from '../../../layers/factories.ts'
import { retypeStructuredText } from '../../../text/retypedText.ts'
import { resolveLocalizedText } from '../../../text/resolveText.ts'
import type { TextValue } from '../../../text/textValue.ts'

export interface Languages {
  active: string
  primary: string
}
/** More than anybody reads from a screen; a whole book pasted by mistake would stop the editor. */
const maxContentChars = 20_000

interface Literal {
  literal: { values?: object; locked?: Record<string, boolean> }
}
const isLiteral = (content: TextValue | undefined): content is TextValue & Literal =>
  typeof content === 'object' && content !== null && 'literal' in content

/** Words that come from elsewhere are shown, but not typed over. */
export const isEditable = (content: TextValue | undefined): boolean =>
  content === undefined || typeof content === 'string' || isLiteral(content)

export const shownWords = ({ content }: TextRecord, { active, primary }: Languages): string =>
  resolveLocalizedText(content, { activeLanguage: active, primaryLanguage: primary })

function withWords(content: TextValue | undefined, words: string, { active, primary }: Languages): TextValue {
  if (!isLiteral(content)) return words
  const { literal } = content
  const values = literal.values ?? literal
  const isTranslation = active !== primary
  const locked = { ...literal.locked, ...(isTranslation && { [active]: true }) }
  return {
    ...(content as object),
    literal: {
      values: { ...(values as Record<string, string>), [active]: words },
      ...((literal.locked || isTranslation) && { locked }),
    },
  }
}

/** What typing changes of a text layer; null when it may not be typed in. */
export function typedPatch(layer: Layer, typed: string, languages: Languages): Partial<Layer> | null {
  const { text } = layer
  if (!text || !isEditable(text.content)) return null
  const words = typed.slice(0, maxContentChars)
  const content = withWords(text.content, words, languages)
  // A name that somebody gave the layer stays.
  const name = layer.name === textLayerName(text.content) ? { name: textLayerName(content) } : {}
  const isTranslation = isLiteral(content) && languages.active !== languages.primary
  const styled = text.structuredText
  if (!styled) return { text: { ...text, content }, ...name }
  // A copy says that the styles of the first language are meant to stay; the store drops those of an old text.
  const firstWords = shownWords(text, { ...languages, active: languages.primary })
  const isOfOtherWords = isTranslation && styled.content === firstWords
  const structuredText = isOfOtherWords ? { ...styled } : retypeStructuredText(styled, words)
  return { text: { ...text, content, structuredText }, ...name }
}
