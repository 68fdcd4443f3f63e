import type { StructuredCharacter, StructuredLine, StructuredText, StructuredWord, TextStyle } from './textValue.ts'

export interface StyleRun {
  text: string
  startIndex: number
  /** Exclusive. */
  endIndex: number
  style?: TextStyle
}
export interface TextRange {
  start: number
  end: number
}

function buildLine(text: string, startIndex: number, isHardBreak: boolean): StructuredLine {
  const words = Array.from(text.matchAll(/\S+/g), ({ 0: word, index }): StructuredWord => {
    const start = startIndex + index
    return { text: word, startIndex: start, endIndex: start + word.length }
  })
  return { text, startIndex, endIndex: startIndex + text.length, words, isHardBreak }
}

export function buildStructuredText(content: string): StructuredText {
  const texts = content.split('\n')
  let start = 0
  const lines = texts.map((text, index) => {
    const line = buildLine(text, start, index < texts.length - 1)
    start += text.length + 1
    return line
  })
  return { content, lines }
}

const styleKey = (style: TextStyle | undefined): string => (style ? JSON.stringify(style) : 'default')

function wordRuns(word: StructuredWord): StyleRun[] {
  const { text, startIndex, endIndex, style, characters } = word
  if (!characters?.length) return [{ text, startIndex, endIndex, style }]
  const runs: StyleRun[] = []
  for (const { char, index, style: own } of characters) {
    const last = runs.at(-1)
    if (last && styleKey(last.style) === styleKey(own)) {
      last.text += char
      last.endIndex = index + char.length
    } else runs.push({ text: char, startIndex: index, endIndex: index + char.length, style: own })
  }
  return runs
}

/** Words, single spaces and line feeds, each with its style. White space between words is always one space. */
export function structuredTextToRuns({ lines }: StructuredText): StyleRun[] {
  return lines.flatMap((line, lineIndex) => {
    const runs = line.words.flatMap((word, index) => {
      const space = { text: ' ', startIndex: word.endIndex, endIndex: word.endIndex + 1 }
      return index < line.words.length - 1 ? [...wordRuns(word), space] : wordRuns(word)
    })
    if (lineIndex < lines.length - 1) runs.push({ text: '\n', startIndex: line.endIndex, endIndex: line.endIndex + 1 })
    return runs
  })
}

function mergeTextStyle(base: TextStyle | undefined, over: TextStyle): TextStyle {
  if (!base) return over
  const merged = { ...base, ...over }
  if (base.textDecoration && over.textDecoration)
    merged.textDecoration = { ...base.textDecoration, ...over.textDecoration }
  return merged
}

/** One entry per letter as a reader counts code points, so that an emoji is never cut in two. */
function charactersOf({ text, startIndex, style }: StructuredWord): StructuredCharacter[] {
  let index = startIndex
  return Array.from(text, (char) => {
    const character: StructuredCharacter = { char, index, ...(style && { style }) }
    index += char.length
    return character
  })
}

function styleWord(word: StructuredWord, { start, end }: TextRange, style: TextStyle): StructuredWord {
  if (word.endIndex <= start || word.startIndex >= end) return word
  const styled = (character: StructuredCharacter) =>
    character.index >= start && character.index < end
      ? { ...character, style: mergeTextStyle(character.style, style) }
      : character
  const whole = word.startIndex >= start && word.endIndex <= end
  if (!whole) return { ...word, characters: (word.characters ?? charactersOf(word)).map(styled) }
  const own = { ...word, style: mergeTextStyle(word.style, style) }
  // Characters are drawn instead of their word, so the style must reach them too.
  return word.characters ? { ...own, characters: word.characters.map(styled) } : own
}

export function applyStyleToRange(text: StructuredText, range: TextRange, style: TextStyle): StructuredText {
  return {
    ...text,
    lines: text.lines.map((line) =>
      line.endIndex <= range.start || line.startIndex >= range.end
        ? line
        : { ...line, words: line.words.map((word) => styleWord(word, range, style)) },
    ),
  }
}

export function stripStructuredTextStyle(text: StructuredText, keys: readonly string[]): StructuredText {
  if (!keys.length) return text
  const strip = <T extends { style?: TextStyle }>(part: T): T => {
    if (!part.style || !keys.some((key) => key in part.style!)) return part
    const rest = Object.entries(part.style).filter(([key]) => !keys.includes(key))
    return { ...part, style: rest.length ? Object.fromEntries(rest) : undefined }
  }
  return {
    ...text,
    lines: text.lines.map((line) => ({
      ...strip(line),
      words: line.words.map((word) => ({
        ...strip(word),
        ...(word.characters && { characters: word.characters.map(strip) }),
      })),
    })),
  }
}
