import type { CanvasFontMetrics } from '../../services/fonts/canvasFont.ts'
import { bidiLevels, hasRtlLetter, isRtlText, visualOrder } from '../../text/bidi.ts'
import { splitAtLineBreaks } from '../../text/lineBreaks.ts'
import type { StyleRun } from '../../text/structuredText.ts'
import type { TextStyle } from '../../text/textValue.ts'
import { measureBaseMetrics, measureRunMetrics, type MeasureStyle } from './measureText.ts'
import { rememberWidths, type LineBlock } from './plainLines.ts'
import { textDecorationOf, type LaidOutLine, type RunSegment } from './textLayout.ts'

export interface StyledLinesInput {
  runs: readonly StyleRun[]
  style: MeasureStyle
  lineHeight: number
  wraps: boolean
  /** The room of a line by its number. */
  widthOf(line: number): number
}
interface Measured {
  ascent: number
  descent: number
  capHeight: number
  advance: number
}
interface MeasuredStyle {
  style: MeasureStyle
  widthOf: (text: string) => number
  metrics: CanvasFontMetrics
}
type LineSegment = RunSegment & Measured
interface OpenLine {
  text: string
  width: number
  segments: LineSegment[]
  pendingText: string
  pendingWidth: number
  paragraphStart: boolean
}

function runStyle(base: MeasureStyle, own: TextStyle | undefined): MeasureStyle {
  if (!own) return base
  return {
    ...base,
    family: own.fontFamily || base.family,
    size: own.fontSize && own.fontSize > 0 ? own.fontSize : base.size,
    weight: own.fontWeight ?? base.weight,
    style: own.fontStyle ?? base.style,
    letterSpacing: (own['letterSpacing'] as number | undefined) ?? base.letterSpacing,
  }
}

/** Words that are read to the left change places on their line. */
function placeInReadingDirection(line: OpenLine): void {
  if (!hasRtlLetter(line.text) || line.segments.length < 2) return
  const levels = bidiLevels(Array.from(line.text), isRtlText(line.text))
  let [at, right] = [0, 0]
  const items = line.segments.map((segment) => {
    const start = Array.from(line.text.slice(0, line.text.indexOf(segment.text, at))).length
    at = line.text.indexOf(segment.text, at) + segment.text.length
    const gap = Math.max(0, segment.x - right)
    right = segment.x + segment.width
    return { segment, gap, level: levels[start] ?? 0 }
  })
  const isRtl = isRtlText(line.text)
  let x = 0
  visualOrder(items).forEach(({ segment, gap }, index, ordered) => {
    // The space before a word lies on its right side where the line is read to the left.
    if (!isRtl && index) x += gap
    segment.x = x
    x += segment.width + (isRtl && index < ordered.length - 1 ? gap : 0)
  })
}

class StyledLines {
  readonly lines: LaidOutLine[] = []
  readonly segments: RunSegment[] = []
  readonly measures: Measured[] = []
  widestWordWidth = 0
  private wordWidth = 0
  private line = this.open(true)
  private readonly base: Measured

  private readonly styles = new Map<TextStyle | undefined, MeasuredStyle>()

  constructor(private readonly input: StyledLinesInput) {
    const { style, lineHeight } = input
    this.base = { ...measureRunMetrics(style), advance: style.size * lineHeight }
  }

  /** Words of one style share what was measured for it. */
  private styleOf(own: TextStyle | undefined): MeasuredStyle {
    const known = this.styles.get(own)
    if (known) return known
    const style = runStyle(this.input.style, own)
    const measured = { style, widthOf: rememberWidths(style), metrics: measureRunMetrics(style) }
    this.styles.set(own, measured)
    return measured
  }

  private open(paragraphStart: boolean): OpenLine {
    return { text: '', width: 0, segments: [], pendingText: '', pendingWidth: 0, paragraphStart }
  }

  close(nextIsParagraph: boolean): void {
    const { line } = this
    placeInReadingDirection(line)
    const largest = (key: keyof Measured) =>
      line.segments.length ? Math.max(...line.segments.map((segment) => segment[key])) : this.base[key]
    this.lines.push({ text: line.text, inkWidth: line.width, paragraphStart: line.paragraphStart })
    this.measures.push({
      ascent: largest('ascent'),
      descent: largest('descent'),
      capHeight: largest('capHeight'),
      advance: largest('advance'),
    })
    this.segments.push(...line.segments.map(({ capHeight: _cap, advance: _advance, ...segment }) => segment))
    this.wordWidth = 0
    this.line = this.open(nextIsParagraph)
  }

  addSpace(run: StyleRun): void {
    this.wordWidth = 0
    if (!this.line.segments.length) return
    const { style, widthOf } = this.styleOf(run.style)
    this.line.pendingText += run.text
    this.line.pendingWidth += style.letterSpacing + widthOf(run.text)
  }

  addWord(run: StyleRun): void {
    const { style, widthOf, metrics } = this.styleOf(run.style)
    const width = widthOf(run.text)
    const joined = this.line.width + this.line.pendingWidth + style.letterSpacing + width
    const isFull = joined > this.input.widthOf(this.lines.length)
    if (this.input.wraps && this.line.segments.length && isFull) this.close(false)
    const { line } = this
    line.text += line.pendingText + run.text
    // Letters keep their distance across the joints of styles, as they do in plain text.
    line.width += line.pendingWidth + (line.segments.length ? style.letterSpacing : 0)
    line.pendingText = ''
    line.pendingWidth = 0
    line.segments.push(this.segment(run, style, width, metrics))
    line.width += width
    this.wordWidth += width
    this.widestWordWidth = Math.max(this.widestWordWidth, this.wordWidth)
  }

  private segment(run: StyleRun, style: MeasureStyle, width: number, metrics: CanvasFontMetrics): LineSegment {
    return {
      lineIndex: this.lines.length,
      x: this.line.width,
      width,
      text: run.text,
      family: style.family,
      size: style.size,
      weight: style.weight,
      fontStyle: style.style,
      letterSpacing: style.letterSpacing,
      ...metrics,
      advance: style.size * this.input.lineHeight,
      startIndex: run.startIndex,
      endIndex: run.endIndex,
      color: run.style?.fill,
      ...textDecorationOf(run.style?.textDecoration),
    }
  }
}

function breakRun(run: StyleRun): StyleRun[] {
  let start = run.startIndex
  return splitAtLineBreaks(run.text).map((text) => {
    const part = { ...run, text, startIndex: start, endIndex: start + text.length }
    start += text.length
    return part
  })
}

export function layoutStyledRuns(input: StyledLinesInput): LineBlock & { runSegments: RunSegment[] } {
  const block = new StyledLines(input)
  for (const run of input.runs) {
    if (run.text === '\n') block.close(true)
    else if (run.text === ' ') block.addSpace(run)
    else for (const part of input.wraps ? breakRun(run) : [run]) block.addWord(part)
  }
  block.close(false)
  const { lines, measures } = block
  const [first, last] = [measures[0]!, measures.at(-1)!]
  const blockHeight = measures.reduce((total, line) => total + line.advance, 0)
  return {
    lines,
    runSegments: block.segments,
    inkWidth: Math.max(0, ...lines.map((line) => line.inkWidth)),
    inkHeight: first.ascent + blockHeight - last.advance + last.descent,
    blockHeight,
    lineAdvance: first.advance,
    ascent: first.ascent,
    descent: first.descent,
    capHeight: first.capHeight || measureBaseMetrics(input.style).capHeight,
    trailingDescent: last.descent,
    widestWordWidth: block.widestWordWidth,
  }
}
