import type { LaidOutLine, RunSegment, TextLayout } from './textLayout.ts'

/** The share of a line's free room that lies on its left. */
const alignmentFactor = (align: string | undefined): number => (align === 'center' ? 0.5 : align === 'right' ? 1 : 0)

export const lineStart = (blockWidth: number, lineWidth: number, indent: number, align: string | undefined): number =>
  indent + (blockWidth - indent - lineWidth) * alignmentFactor(align)

export interface LineBoxInput {
  lineWidths: readonly number[]
  blockWidth: number
  advance: number
  spaceBefore: readonly number[]
  indent: readonly number[]
  align?: string
  halfLeading: number
}
export interface LineBox {
  x: number
  y: number
  width: number
  height: number
}
/** One box per line of plain text, from the block's corner. */
export function computeLineBoxes(input: LineBoxInput): LineBox[] {
  let top = input.halfLeading
  return input.lineWidths.map((width, index) => {
    const indent = input.indent[index] ?? 0
    top += input.spaceBefore[index] ?? 0
    const box = { x: lineStart(input.blockWidth, width, indent, input.align), y: top, width, height: input.advance }
    top += input.advance
    return box
  })
}

interface RunHeights {
  ascent: number
  descent: number
  size: number
}
export interface StyledLine {
  baseline: number
  ascent: number
  descent: number
}
/** The baselines of lines whose runs differ in height. Lines without runs take the fallback. */
function styledBaselines(
  runs: readonly (RunHeights & { lineIndex: number })[],
  lineHeight: number,
  spaceBefore: readonly number[] = [],
  lineCount = 0,
  empty: { ascent: number; descent: number; advance: number } = { ascent: 0, descent: 0, advance: 0 },
): StyledLine[] {
  const count = Math.max(lineCount, ...runs.map((run) => run.lineIndex + 1))
  const heights = Array.from({ length: count }, () => ({ ascent: 0, descent: 0, advance: 0, isEmpty: true }))
  for (const run of runs) {
    const line = heights[run.lineIndex]!
    line.isEmpty = false
    line.ascent = Math.max(line.ascent, run.ascent)
    line.descent = Math.max(line.descent, run.descent)
    line.advance = Math.max(line.advance, run.size * lineHeight)
  }
  let baseline = 0
  let before = 0
  return heights.map((own, index) => {
    const line = own.isEmpty ? { ...own, ...empty } : own
    baseline = index ? baseline + before + (spaceBefore[index] ?? 0) : line.ascent
    before = line.advance
    return { baseline, ascent: line.ascent, descent: line.descent }
  })
}

export interface PlacedSegment<T> {
  segment: T
  x: number
  baseline: number
}
/** Where styled runs stand in their block: their line's start plus their own place on it. */
export function positionTextSegments<T extends Pick<RunSegment, 'lineIndex' | 'x' | 'ascent' | 'size' | 'descent'>>(
  segments: readonly T[],
  lineWidths: readonly number[],
  blockWidth: number,
  lineHeight: number,
  align: string | undefined,
  lineSpaceBefore: readonly number[] = [],
  lineIndent: readonly number[] = [],
  empty?: { ascent: number; descent: number; advance: number },
): PlacedSegment<T>[] {
  const lines = styledBaselines(segments, lineHeight, lineSpaceBefore, 0, empty)
  return segments.map((segment) => {
    const { lineIndex } = segment
    const width = lineWidths[lineIndex] ?? blockWidth
    const start = lineStart(blockWidth, width, lineIndent[lineIndex] ?? 0, align)
    return { segment, x: start + segment.x, baseline: lines[lineIndex]!.baseline }
  })
}

export const emptyLineOf = (layout: Pick<TextLayout, 'ascent' | 'descent' | 'lineAdvance'>) => ({
  ascent: layout.ascent,
  descent: layout.descent,
  advance: layout.lineAdvance,
})

/** The boxes of all lines, with the gap that spreads them over the box. */
export function lineBoxesOf(layout: TextLayout, align: string | undefined, lineHeight: number): LineBox[] {
  const spaceBefore = layout.lineSpaceBefore.map((space, index) => space + (index ? layout.lineGap : 0))
  const lineWidths = layout.lines.map((line) => line.inkWidth)
  const { inkWidth: blockWidth, lineIndent: indent, halfLeading, lineAdvance: advance, runSegments } = layout
  if (!runSegments)
    return computeLineBoxes({ lineWidths, blockWidth, advance, spaceBefore, indent, align, halfLeading })
  const lines = styledBaselines(runSegments, lineHeight, spaceBefore, layout.lines.length, emptyLineOf(layout))
  return lines.map((line, index) => ({
    x: lineStart(blockWidth, lineWidths[index]!, indent[index] ?? 0, align),
    y: line.baseline - line.ascent,
    width: lineWidths[index]!,
    height: line.ascent + line.descent,
  }))
}

/** Where each laid-out line begins and ends in the text. */
export function locateLines(lines: readonly LaidOutLine[], text: string): { startIndex: number; endIndex: number }[] {
  let from = 0
  return lines.map((line, index) => {
    if (line.paragraphStart && index) from = text.indexOf('\n', from) + 1 || from
    const found = text.indexOf(line.text, from)
    const startIndex = found === -1 ? from : found
    from = Math.min(text.length, startIndex + line.text.length)
    return { startIndex, endIndex: from }
  })
}
