import type { Layer } from '../../layers/layer.ts'
import { measureStyleOf } from './layoutTextLayer.ts'
import { measureLineWidth, type MeasureStyle } from './measureText.ts'
import { getTextBoxGeometry, isTextLayer, type TextLayout } from './textLayout.ts'
import { lineBoxesOf, locateLines } from './textLines.ts'

export interface CaretLine {
  index: number
  startIndex: number
  endIndex: number
  inkWidth: number
  alignOffset: number
  top: number
  height: number
}
export interface CaretSegment {
  lineIndex: number
  x: number
  width: number
  text: string
  startIndex: number
  endIndex: number
  spec: MeasureStyle
}
export interface CaretLayout {
  lines: CaretLine[]
  segmentsByLine: CaretSegment[][]
  /** From the layer's corner to the text block's. */
  originX: number
  originY: number
}
export type MeasureText = (text: string, spec: MeasureStyle) => number
export interface SelectionRect {
  x: number
  top: number
  width: number
  height: number
}

export function computeCaretLines(layout: TextLayout, layer: Layer, text: string): CaretLayout {
  const { inset } = getTextBoxGeometry(layer)
  const record = isTextLayer(layer) ? layer.text : { content: '', fontFamily: '', fontSize: 24 }
  const base: MeasureStyle = { ...measureStyleOf(record), size: layout.fontSize }
  const ranges = locateLines(layout.lines, text)
  const boxes = lineBoxesOf(layout, record.align, record.lineHeight ?? 1.2)
  const lines = layout.lines.map((line, index) => {
    const { x: alignOffset, y: top, height } = boxes[index]!
    return { index, ...ranges[index]!, inkWidth: line.inkWidth, alignOffset, top, height }
  })
  const segmentsByLine = lines.map(({ index, inkWidth, startIndex, endIndex }): CaretSegment[] => {
    if (!layout.runSegments)
      return [
        { lineIndex: index, x: 0, width: inkWidth, text: layout.lines[index]!.text, startIndex, endIndex, spec: base },
      ]
    return layout.runSegments
      .filter((run) => run.lineIndex === index)
      .toSorted((a, b) => a.x - b.x)
      .map((run) => {
        const { family, size, weight, fontStyle: style, letterSpacing } = run
        const { x, width, text: own, startIndex: start, endIndex: end } = run
        const spec = { ...base, family, size, weight, style, letterSpacing }
        return { lineIndex: index, x, width, text: own, startIndex: start, endIndex: end, spec }
      })
  })
  return {
    lines,
    segmentsByLine,
    originX: inset.left + layout.glyphOffset.x,
    originY: inset.top + layout.glyphOffset.y,
  }
}

const measureStyled: MeasureText = (text, spec) => measureLineWidth(text, spec)

/** Where the caret stands before a character, from `originX`. */
export function caretXAtIndex(
  line: CaretLine,
  segments: readonly CaretSegment[],
  index: number,
  measure: MeasureText = measureStyled,
): number {
  const start = line.alignOffset
  const first = segments[0]
  if (!first) return start
  if (index <= first.startIndex) return start + first.x
  for (const [at, segment] of segments.entries()) {
    const before = segments[at - 1]
    if (before && index > before.endIndex && index < segment.startIndex) {
      const [from, to] = [before.x + before.width, segment.x]
      return start + from + ((to - from) * (index - before.endIndex)) / (segment.startIndex - before.endIndex)
    }
    if (index >= segment.startIndex && index <= segment.endIndex)
      return start + segment.x + measure(segment.text.slice(0, index - segment.startIndex), segment.spec)
  }
  const last = segments.at(-1)!
  return start + last.x + last.width
}

export function caretIndexAtPoint(
  { lines, segmentsByLine, originX, originY }: CaretLayout,
  x: number,
  y: number,
  measure: MeasureText = measureStyled,
): number {
  const line = lines.find(({ top, height }) => originY + top + height > y) ?? lines.at(-1)
  if (!line) return 0
  let [best, distance] = [line.startIndex, Infinity]
  for (let index = line.startIndex; index <= line.endIndex; index++) {
    const away = Math.abs(caretXAtIndex(line, segmentsByLine[line.index]!, index, measure) - (x - originX))
    if (away < distance) [best, distance] = [index, away]
  }
  return best
}

export function selectionRects(
  { lines, segmentsByLine, originX, originY }: CaretLayout,
  a: number,
  b: number,
  measure: MeasureText = measureStyled,
): SelectionRect[] {
  const [from, to] = [Math.min(a, b), Math.max(a, b)]
  return lines.flatMap((line) => {
    if (from === to || line.endIndex <= from || line.startIndex >= to) return []
    const edge = (index: number) => caretXAtIndex(line, segmentsByLine[line.index]!, index, measure)
    const ends = [edge(Math.max(from, line.startIndex)), edge(Math.min(to, line.endIndex))]
    const [left, right] = [Math.min(...ends), Math.max(...ends)]
    const rect = { x: originX + left, top: originY + line.top, width: right - left, height: line.height }
    return rect.width > 0 ? [rect] : []
  })
}
