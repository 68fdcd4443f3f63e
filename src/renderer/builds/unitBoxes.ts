import { bidiLevels, visualOrder } from '../../text/bidi.ts'

/** More pieces than this move too slowly; the text comes as one. */
const MOST_UNITS = 240

export interface UnitBox {
  lineIndex: number
  /** From the beginning of its line. */
  x: number
  width: number
  text: string
}
export interface VisualRun {
  start: number
  end: number
  x: number
  rtl: boolean
}
export interface UnitFont {
  letterSpacing?: number
}
type Measure<Font> = (text: string, font: Font) => number
interface Grapheme {
  text: string
  start: number
  end: number
}

const segmenter = new Intl.Segmenter(undefined, { granularity: 'grapheme' })
export const segmentGraphemes = (text: string): Grapheme[] =>
  Array.from(segmenter.segment(text), ({ segment, index }) => ({
    text: segment,
    start: index,
    end: index + segment.length,
  }))

export function measureWithLetterSpacing<Font extends UnitFont>(text: string, font: Font, measure: Measure<Font>) {
  if (!text) return 0
  const spacing = font.letterSpacing ? font.letterSpacing * segmentGraphemes(text).length : 0
  return measure(text, font) + spacing
}

/** The stretches of one direction, in the order in which they stand on the line. */
export function computeVisualRuns<Font extends UnitFont>(
  line: string,
  font: Font,
  measure: Measure<Font>,
  baseRtl = false,
): VisualRun[] {
  const graphemes = segmentGraphemes(line)
  const levels = bidiLevels(
    // Marks that belong to a letter say nothing about its direction.
    graphemes.map(({ text }) => String.fromCodePoint(text.codePointAt(0)!)),
    baseRtl,
  )
  const runs: { start: number; end: number; level: number }[] = []
  for (const [index, { start, end }] of graphemes.entries()) {
    const last = runs.at(-1)
    if (last?.level === levels[index]) last!.end = end
    else runs.push({ start, end, level: levels[index]! })
  }
  let x = 0
  return visualOrder(runs).map(({ start, end, level }) => {
    const run = { start, end, x, rtl: level % 2 === 1 }
    x += measureWithLetterSpacing(line.slice(start, end), font, measure)
    return run
  })
}

export function buildUnitRanges(line: string, granularity: string): [start: number, end: number][] {
  const ranges: [number, number][] = []
  let isInWord = false
  for (const { text, start, end } of segmentGraphemes(line)) {
    const isSpace = !text.trim()
    if (!isSpace && isInWord && granularity === 'word') ranges.at(-1)![1] = end
    else if (!isSpace) ranges.push([start, end])
    isInWord = !isSpace
  }
  return ranges
}

export function rangeExtentInRuns<Font extends UnitFont>(
  line: string,
  runs: readonly VisualRun[],
  start: number,
  end: number,
  font: Font,
  measure: Measure<Font>,
): { x: number; width: number } {
  const widthOf = (from: number, to: number) => measureWithLetterSpacing(line.slice(from, to), font, measure)
  let [left, right] = [Infinity, -Infinity]
  for (const run of runs) {
    const [from, to] = [Math.max(start, run.start), Math.min(end, run.end)]
    if (from >= to) continue
    const width = widthOf(from, to)
    const reach = widthOf(run.start, to)
    const x = run.x + (run.rtl ? widthOf(run.start, run.end) - reach : reach - width)
    left = Math.min(left, x)
    right = Math.max(right, x + width)
  }
  return { x: left, width: right - left }
}

/** Where the pieces of laid-out lines are; null when there are none or too many. */
export function splitLinesIntoBuildUnits<Font extends UnitFont>(
  lines: readonly { text: string; inkWidth: number }[],
  granularity: string,
  font: Font,
  measure: Measure<Font>,
  isRtl: (line: string) => boolean = () => false,
): UnitBox[] | null {
  if (granularity === 'block') return null
  const boxes: UnitBox[] = []
  for (const [lineIndex, { text, inkWidth }] of lines.entries()) {
    if (!text.trim()) continue
    if (granularity === 'line') {
      boxes.push({ lineIndex, x: 0, width: inkWidth, text })
      continue
    }
    const runs = computeVisualRuns(text, font, measure, isRtl(text))
    for (const [start, end] of buildUnitRanges(text, granularity)) {
      const extent = rangeExtentInRuns(text, runs, start, end, font, measure)
      boxes.push({ lineIndex, ...extent, text: text.slice(start, end) })
      if (boxes.length > MOST_UNITS) return null
    }
  }
  return boxes.length ? boxes : null
}

const ligatures = new Set(['ff', 'fi', 'fl', 'ffi', 'ffl'])

/** Letters that fonts draw as one sign stay together. */
export function mergeLigatureUnits(boxes: readonly UnitBox[]): UnitBox[] {
  const merged: UnitBox[] = []
  for (const box of boxes) {
    const last = merged.at(-1)
    const touches = last && last.lineIndex === box.lineIndex && box.x - (last.x + last.width) < 0.5 + 0.25 * box.width
    if (last && touches && segmentGraphemes(box.text).length === 1 && ligatures.has(last.text + box.text))
      merged[merged.length - 1] = { ...last, text: last.text + box.text, width: box.x + box.width - last.x }
    else merged.push(box)
  }
  return merged
}
