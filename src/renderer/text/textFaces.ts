import type { Layer } from '../../layers/layer.ts'
import type { TextStyle } from '../../text/textValue.ts'
import { normalizeFamily } from '../../services/fonts/fontFaceKey.ts'
import { DEFAULT_TEXT_FAMILY } from './textCss.ts'

export interface TextFontFace {
  family: string
  weight?: number | string
  style?: string
}

/** Every face that a text layer is set in, its own first. */
export function collectTextFontFaces({ text }: Pick<Layer, 'text'>): TextFontFace[] {
  if (!text) return []
  const faces = new Map<string, TextFontFace>()
  const add = (own: TextStyle = {}) => {
    const family = own.fontFamily || text.fontFamily || DEFAULT_TEXT_FAMILY
    const weight = own.fontWeight ?? text.fontWeight
    const style = own.fontStyle ?? text.fontStyle
    const key = `${normalizeFamily(family)}|${weight ?? 400}|${style ?? 'normal'}`
    if (!faces.has(key)) faces.set(key, { family, weight, style })
  }
  add()
  for (const line of text.structuredText?.lines ?? []) {
    if (line.style) add(line.style)
    for (const word of line.words) {
      if (word.style) add(word.style)
      for (const character of word.characters ?? []) if (character.style) add(character.style)
    }
  }
  return Array.from(faces.values())
}
