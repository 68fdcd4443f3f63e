import { splitAtLineBreaks } from '../../text/lineBreaks.ts'
import { measureBaseMetrics, measureLineWidth, type MeasureStyle } from './measureText.ts'
import type { LaidOutLine } from './textLayout.ts'

/** What both ways of breaking text into lines answer, before spacing and alignment. */
export interface LineBlock {
  lines: LaidOutLine[]
  inkWidth: number
  inkHeight: number
  blockHeight: number
  lineAdvance: number
  ascent: number
  descent: number
  capHeight: number
  trailingDescent: number
  widestWordWidth: number
}
export interface PlainLinesInput {
  content: string
  style: MeasureStyle
  lineHeight: number
  wraps: boolean
  hangs: boolean
  /** The room of a line by its number. */
  widthOf(line: number): number
}

interface Wrapping extends PlainLinesInput {
  lines: LaidOutLine[]
  /** Of single words: lyrics repeat themselves. */
  wordWidth: (word: string) => number
}

const hangingIndent = (paragraph: string, { hangs, style }: PlainLinesInput): number => {
  const space = hangs ? paragraph.indexOf(' ') : -1
  return space > 0 ? measureLineWidth(paragraph.slice(0, space + 1), style) : 0
}

export function rememberWidths(style: MeasureStyle): (word: string) => number {
  const widths = new Map<string, number>()
  return (word) => {
    const known = widths.get(word)
    if (known !== undefined) return known
    const width = measureLineWidth(word, style)
    widths.set(word, width)
    return width
  }
}

/** Words alone are off by the kerning between them; only lines nearly as long as their room need the exact width. */
const closeToLimit = 0.015

function wrapParagraph(paragraph: string, input: Wrapping): void {
  const { style, lines, wordWidth } = input
  const indent = hangingIndent(paragraph, input)
  const spaceWidth = wordWidth(' ') + 2 * style.letterSpacing
  let [text, estimate, isEmpty, paragraphStart] = ['', 0, true, true]
  const limit = () => {
    const room = input.widthOf(lines.length)
    return paragraphStart ? room : Math.max(1, room - indent)
  }
  const close = () => {
    const inkWidth = measureLineWidth(text, style)
    lines.push({ text, inkWidth, paragraphStart, ...(!paragraphStart && indent > 0 && { indent }) })
    paragraphStart = false
  }
  const fits = (joined: string, width: number): boolean => {
    const room = limit()
    if (Math.abs(width - room) > room * closeToLimit + style.size * 0.1) return width < room
    return measureLineWidth(joined, style) <= room
  }
  paragraph.split(' ').forEach((word, wordIndex) => {
    splitAtLineBreaks(word).forEach((unit, unitIndex) => {
      const joint = unitIndex || !wordIndex ? '' : ' '
      const [joined, width] = [
        text + joint + unit,
        estimate + (joint ? spaceWidth : style.letterSpacing) + wordWidth(unit),
      ]
      if (!isEmpty && fits(joined, width)) {
        ;[text, estimate] = [joined, width]
        return
      }
      if (!isEmpty) close()
      ;[text, estimate, isEmpty] = [unit, wordWidth(unit), false]
    })
  })
  if (text || !paragraph) close()
}

function widestWord(content: string, wordWidth: (word: string) => number): number {
  const words = new Set(content.split(/\s+/).flatMap(splitAtLineBreaks))
  let widest = 0
  for (const word of words) if (word) widest = Math.max(widest, wordWidth(word))
  return widest
}

export function layoutPlainLines(input: PlainLinesInput): LineBlock {
  const { content, style, lineHeight, wraps } = input
  const paragraphs = content.split('\n')
  const lines: LaidOutLine[] = []
  const wordWidth = rememberWidths(style)
  for (const paragraph of paragraphs) {
    if (wraps) wrapParagraph(paragraph, { ...input, lines, wordWidth })
    else lines.push({ text: paragraph, inkWidth: measureLineWidth(paragraph, style), paragraphStart: true })
  }
  const { ascent, descent, capHeight } = measureBaseMetrics(style)
  const pitch = style.size * lineHeight
  return {
    lines,
    inkWidth: Math.max(0, ...lines.map((line) => line.inkWidth + (line.indent ?? 0))),
    inkHeight: ascent + descent + (lines.length - 1) * pitch,
    blockHeight: lines.length * pitch,
    lineAdvance: pitch,
    ascent,
    descent,
    capHeight,
    trailingDescent: descent,
    widestWordWidth: widestWord(content, wordWidth),
  }
}
