import type { StructuredLine, StructuredText, StructuredWord } from './textValue.ts'

export interface ListStyle {
  enabled?: boolean
  /** "number", or any kind of bullets. */
  type?: string
  bulletChar?: string
}
export interface ListAndCase {
  listStyle?: ListStyle
  textCase?: string
}

/** Not after an apostrophe or an accented letter, or "don't" and "été" would get capitals inside. */
const wordStart = /(?<![\p{L}\p{M}\p{N}_]|[\p{L}\p{M}]['’])[\p{L}\p{N}_]/gu
const capitalize = (text: string): string => text.replace(wordStart, (letter) => letter.toUpperCase())

export function applyTextCase(text: string, textCase?: string): string {
  if (textCase === 'upper') return text.toUpperCase()
  if (textCase === 'lower') return text.toLowerCase()
  if (textCase === 'capitalize') return capitalize(text)
  if (textCase === 'title') return capitalize(text.toLowerCase())
  return text
}

/** One marker per line; blank lines get none and do not count. */
export function buildListMarkers(content: string, listStyle?: ListStyle): string[] {
  let number = 0
  return content.split('\n').map((line) => {
    if (!listStyle?.enabled || !line.trim()) return ''
    return listStyle.type === 'number' ? `${++number}. ` : `${listStyle.bulletChar ?? '•'} `
  })
}

/** Word by word, and only where the length stays the same, so that indices of styles stay valid. */
const recase = (text: string, textCase?: string): string =>
  text.replace(/\S+/g, (word) => {
    const changed = applyTextCase(word, textCase)
    return changed.length === word.length ? changed : word
  })

const leavesTextAlone = (markers: string[], textCase?: string): boolean =>
  (!textCase || textCase === 'none') && markers.every((marker) => !marker)

/** The plain content as it is shown: list markers before its lines, letters in the chosen case. */
export function applyListMarkersAndCaseToContent(content: string, { listStyle, textCase }: ListAndCase): string {
  const markers = buildListMarkers(content, listStyle)
  if (leavesTextAlone(markers, textCase)) return content
  return content
    .split('\n')
    .map((line, index) => markers[index]! + recase(line, textCase))
    .join('\n')
}

function shiftWord(word: StructuredWord, shift: number, line: string, lineStart: number): StructuredWord {
  const at = (index: number, length: number) => line.slice(index - lineStart, index - lineStart + length)
  return {
    ...word,
    text: at(word.startIndex, word.text.length) || word.text,
    startIndex: word.startIndex + shift,
    endIndex: word.endIndex + shift,
    ...(word.characters && {
      characters: word.characters.map((character) => ({
        ...character,
        char: at(character.index, character.char.length) || character.char,
        index: character.index + shift,
      })),
    }),
  }
}

function markLine(line: StructuredLine, marker: string, before: number, textCase?: string): StructuredLine {
  const text = recase(line.text, textCase)
  const shift = before + marker.length
  const words = line.words.map((word) => shiftWord(word, shift, text, line.startIndex))
  const startIndex = line.startIndex + before
  if (marker) {
    const bare = marker.trimEnd()
    words.unshift({ text: bare, startIndex, endIndex: startIndex + bare.length })
  }
  return { ...line, text: marker + text, startIndex, endIndex: line.endIndex + shift, words }
}

export function applyListMarkersAndCase(text: StructuredText, record: ListAndCase): StructuredText {
  const markers = buildListMarkers(text.content, record.listStyle)
  if (leavesTextAlone(markers, record.textCase)) return text
  let before = 0
  const lines = text.lines.map((line, index) => {
    const marker = markers[index] ?? ''
    const marked = markLine(line, marker, before, record.textCase)
    before += marker.length
    return marked
  })
  return { ...text, content: applyListMarkersAndCaseToContent(text.content, record), lines }
}
