import type { StructuredText, StructuredWord } from '../../text/textValue.ts'

/** A range of a word that stands for a value from outside. */
export interface TextToken {
  start: number
  end: number
  ref: unknown
  formatAs?: unknown
  placeholder?: string
}
export interface TokenResolver {
  resolve(reference: unknown, formatAs?: unknown): string | null | undefined
}

/** The tokens that lie inside the text, in order; damaged ones are left out. */
export function resolveTokenRanges(tokens: unknown, length: number): TextToken[] {
  if (!Array.isArray(tokens)) return []
  let end = 0
  return (tokens as TextToken[])
    .filter((token) => token && token.start >= 0 && token.end > token.start && token.end <= length)
    .toSorted((a, b) => a.start - b.start)
    .filter((token) => {
      const isFree = token.start >= end
      if (isFree) end = token.end
      return isFree
    })
}

function valueOf({ ref, formatAs, placeholder = '' }: TextToken, resolver: TokenResolver): string {
  try {
    return resolver.resolve(ref, formatAs) ?? placeholder
  } catch {
    return placeholder
  }
}

export function resolveWordTokens(word: Pick<StructuredWord, 'text' | 'style'>, resolver: TokenResolver): string {
  // From the last to the first, so that the ranges before stay valid.
  return resolveTokenRanges(word.style?.['tokens'], word.text.length).reduceRight(
    (text, token) => text.slice(0, token.start) + valueOf(token, resolver) + text.slice(token.end),
    word.text,
  )
}

function resolveWord(word: StructuredWord, resolver: TokenResolver): StructuredWord {
  if (!resolveTokenRanges(word.style?.['tokens'], word.text.length).length) return word
  const { tokens: _tokens, ...style } = word.style!
  // Letters belong to the placeholder, whose length is another.
  const { characters: _characters, style: _style, ...rest } = word
  return { ...rest, text: resolveWordTokens(word, resolver), ...(Object.keys(style).length && { style }) }
}

/** Puts live values into styled text. Every index is counted anew, since values differ in length. */
export function resolveTokensInStructuredText(structured: StructuredText, resolver: TokenResolver) {
  let hasTokens = false
  let start = 0
  const lines = structured.lines.map((line) => {
    const words = line.words.map((word) => resolveWord(word, resolver))
    if (words.every((word, index) => word === line.words[index])) {
      const shift = start - line.startIndex
      start += line.text.length + 1
      return shift ? shiftLine(line, shift) : line
    }
    hasTokens = true
    const text = words.map((word) => word.text).join(' ')
    let at = start
    const placed = words.map((word) => {
      const from = at
      at += word.text.length + 1
      return shiftWord({ ...word, endIndex: word.startIndex + word.text.length }, from - word.startIndex)
    })
    const resolved = { ...line, text, words: placed, startIndex: start, endIndex: start + text.length }
    start += text.length + 1
    return resolved
  })
  if (!hasTokens) return { structured, resolvedText: structured.content, hasTokens }
  const content = lines.map((line) => line.text).join('\n')
  return { structured: { ...structured, lines, content }, resolvedText: content, hasTokens }
}

const shiftWord = (word: StructuredWord, shift: number): StructuredWord => ({
  ...word,
  startIndex: word.startIndex + shift,
  endIndex: word.endIndex + shift,
  ...(word.characters && { characters: word.characters.map((one) => ({ ...one, index: one.index + shift })) }),
})
const shiftLine = (line: StructuredText['lines'][number], shift: number): StructuredText['lines'][number] => ({
  ...line,
  startIndex: line.startIndex + shift,
  endIndex: line.endIndex + shift,
  words: line.words.map((word) => shiftWord(word, shift)),
})
