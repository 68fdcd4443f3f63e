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
}

const hangingIndent = (paragraph: string, { hangs, style }: PlainLinesInput): number => {
  const space = hangs ? paragraph.indexOf(' ') : -1
  return space > 0 ? measureLineWidth(paragraph.slice(0, space + 1), style) : 0
}

function wrapParagraph(paragraph: string, input: Wrapping): void {
  const indent = hangingIndent(paragraph, input)
  let text = ''
  let isEmpty = true
  let inkWidth = 0
  let paragraphStart = true
  const limit = () => {
    const room = input.widthOf(input.lines.length)
    return paragraphStart ? room : Math.max(1, room - indent)
  }
  const close = () => {
    input.lines.push({ text, inkWidth, paragraphStart, ...(!paragraphStart && indent > 0 && { indent }) })
    paragraphStart = false
    isEmpty = true
  }
  paragraph.split(' ').forEach((word, wordIndex) => {
    splitAtLineBreaks(word).forEach((unit, unitIndex) => {
      const joined = isEmpty ? unit : text + (unitIndex || !wordIndex ? '' : ' ') + unit
      const width = measureLineWidth(joined, input.style)
      if (isEmpty || width <= limit()) {
        text = joined
        inkWidth = width
      } else {
        close()
        text = unit
        inkWidth = measureLineWidth(unit, input.style)
      }
      isEmpty = false
    })
  })
  if (text || !paragraph) close()
}

function widestWord(content: string, style: MeasureStyle): number {
  const words = new Set(content.split(/\s+/).flatMap(splitAtLineBreaks))
  let widest = 0
  for (const word of words) if (word) widest = Math.max(widest, measureLineWidth(word, style))
  return widest
}

export function layoutPlainLines(input: PlainLinesInput): LineBlock {
  const { content, style, lineHeight, wraps } = input
  const paragraphs = content.split('\n')
  const lines: LaidOutLine[] = []
  for (const paragraph of paragraphs) {
    if (wraps) wrapParagraph(paragraph, { ...input, lines })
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
    widestWordWidth: widestWord(content, style),
  }
}
