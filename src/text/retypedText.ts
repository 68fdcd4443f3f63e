import { buildStructuredText } from './structuredText.ts'
import type { StructuredCharacter, StructuredText, StructuredWord, TextStyle } from './textValue.ts'

/** How much of the beginning and of the end stayed the same. */
function unchangedEnds(before: string, after: string): { start: number; end: number } {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start++
  let end = 0
  while (end < shorter - start && before.at(-1 - end) === after.at(-1 - end)) end++
  return { start, end }
}

type Styles = Map<number, TextStyle>

/** The style of each letter, by its place in the text. */
function letterStyles(words: readonly StructuredWord[]): Styles {
  const styles: Styles = new Map()
  for (const { startIndex, endIndex, style, characters } of words) {
    if (style) for (let index = startIndex; index < endIndex; index++) styles.set(index, style)
    for (const { index, char, style: own } of characters ?? [])
      for (let part = 0; part < char.length; part++) {
        if (own) styles.set(index + part, own)
        else styles.delete(index + part)
      }
  }
  return styles
}

function styledWord(word: StructuredWord, styleAt: (index: number) => TextStyle | undefined): StructuredWord {
  let index = word.startIndex
  const characters = Array.from(word.text, (char): StructuredCharacter => {
    const style = styleAt(index)
    const character = { char, index, ...(style && { style }) }
    index += char.length
    return character
  })
  const { style } = characters[0]!
  if (characters.some((character) => character.style !== style)) return { ...word, characters }
  return style ? { ...word, style } : word
}

const moved = (word: StructuredWord, by: number): StructuredWord => ({
  ...word,
  startIndex: word.startIndex + by,
  endIndex: word.endIndex + by,
  ...(word.characters && { characters: word.characters.map((one) => ({ ...one, index: one.index + by })) }),
})

/** The text after somebody typed in it: what stayed keeps its look, new letters look like the one before them. */
export function retypeStructuredText(before: StructuredText, content: string): StructuredText {
  const { start, end } = unchangedEnds(before.content, content)
  const shift = content.length - before.content.length
  const oldWords = before.lines.flatMap((line) => line.words)
  const styles = letterStyles(oldWords)
  const byStart = new Map(oldWords.map((word) => [word.startIndex, word]))
  const oldIndex = (index: number) => (index < start ? index : index >= content.length - end ? index - shift : null)
  const styleAt = (index: number): TextStyle | undefined => {
    const known = oldIndex(index)
    // Letters typed at the very beginning look like those that follow.
    return styles.get(known ?? (start > 0 ? start - 1 : before.content.length - end))
  }
  const built = buildStructuredText(content)
  const lines = built.lines.map((line, number) => {
    const from = oldIndex(line.startIndex)
    const old = from === null ? before.lines[number] : before.lines.findLast((one) => one.startIndex <= from)
    return {
      ...line,
      ...(old?.style && { style: old.style }),
      ...(old?.animation !== undefined && { animation: old.animation }),
      words: line.words.map((word) => {
        const same = byStart.get(oldIndex(word.startIndex) ?? -1)
        const isWhole = word.endIndex <= start || word.startIndex >= content.length - end
        return same && isWhole && same.text === word.text
          ? moved(same, word.startIndex - same.startIndex)
          : styledWord(word, styleAt)
      }),
    }
  })
  return { ...built, lines }
}
