import { detectHighlightType } from '../highlights/detectHighlightType.ts'
import { createHighlightId } from '../highlights/highlightTypes.ts'

/** In points; `y` is the baseline, from the top of the page. */
export interface PdfTextItem {
  text: string
  fontSize: number
  x: number
  y: number
  width: number
  pageIndex: number
  isBold: boolean
  isItalic: boolean
  isUnderlined: boolean
  highlightKey?: string
}
export interface PdfHighlight {
  key: string
  pageIndex: number
  rects: { x1: number; x2: number; y1: number; y2: number }[]
}
export interface PdfText {
  items: PdfTextItem[]
  highlights: PdfHighlight[]
}

export const inReadingOrder = (a: PdfTextItem, b: PdfTextItem): number =>
  a.pageIndex - b.pageIndex || (Math.abs(a.y - b.y) > 3 ? a.y - b.y : a.x - b.x)

/** By character positions, as if all letters were equally wide. */
export function partOf(item: PdfTextItem, start: number, end = item.text.length): PdfTextItem {
  const letter = item.width / item.text.length
  return { ...item, text: item.text.slice(start, end), x: item.x + start * letter, width: (end - start) * letter }
}

function overlapOf(
  { x, y, width, fontSize, pageIndex }: PdfTextItem,
  highlight: PdfHighlight,
): [number, number] | null {
  const height = y - 0.35 * fontSize
  const crossed = highlight.rects.filter(
    (rect) => rect.y1 - 1 <= height && height <= rect.y2 + 1 && rect.x1 < x + width && rect.x2 > x,
  )
  if (highlight.pageIndex !== pageIndex || !crossed.length) return null
  const start = Math.max(x, Math.min(...crossed.map(({ x1 }) => x1)))
  const end = Math.min(x + width, Math.max(...crossed.map(({ x2 }) => x2)))
  return end - start >= Math.max(0.2 * fontSize, 0.5) ? [start - x, end - x] : null
}

const widthOf = (letter: string) =>
  /[ijlftrI.,:;!' ]/.test(letter) ? 0.53 : /[mwMW]/.test(letter) ? 1.5 : /[A-Z]/.test(letter) ? 1.25 : 1
/** Of the letter at this share of a text's width. Equal widths would be a whole word off in the middle of a line. */
function indexAt(text: string, share: number): number {
  let sum = 0
  const middles = text.split('').map((letter) => (sum += widthOf(letter)) - widthOf(letter) / 2)
  return middles.filter((middle) => middle < share * sum).length
}

/** Cuts an item at word boundaries, so that only the highlighted words carry a key. */
export function splitByHighlights(item: PdfTextItem, highlights: readonly PdfHighlight[]): PdfTextItem[] {
  const { text, width, fontSize } = item
  for (const [at, highlight] of highlights.entries()) {
    const overlap = overlapOf(item, highlight)
    if (!overlap) continue
    const highlightKey = highlight.key
    if (overlap[0] <= 0.35 * fontSize && width - overlap[1] <= 0.35 * fontSize) return [{ ...item, highlightKey }]
    let [start = 0, end = 0] = overlap.map((offset) => indexAt(text, offset / width))
    // An edge that falls on a space belongs to no word.
    while (start < end && /\s/.test(text[start]!)) start++
    while (end > start && /\s/.test(text[end - 1]!)) end--
    if (start === end) continue
    start -= /\S*$/.exec(text.slice(0, start))![0].length
    end += /^\S*/.exec(text.slice(end))![0].length
    const others = (part: PdfTextItem) => (part.text ? splitByHighlights(part, highlights.slice(at + 1)) : [])
    return [
      ...others(partOf(item, 0, start)),
      { ...partOf(item, start, end), highlightKey },
      ...others(partOf(item, end)),
    ]
  }
  return [item]
}

export type HighlightTags = Map<string, { type: string; hid: string }>
/** The items are in reading order. */
export function tagsOfHighlights(items: readonly PdfTextItem[]): HighlightTags {
  const texts = new Map<string, { text: string; last: PdfTextItem }>()
  for (const item of items) {
    if (!item.highlightKey) continue
    const known = texts.get(item.highlightKey)
    const isSameLine =
      known?.last.pageIndex === item.pageIndex && Math.abs(known.last.y - item.y) < 0.6 * Math.max(item.fontSize, 1)
    texts.set(item.highlightKey, {
      text: known ? `${known.text}${isSameLine ? ' ' : '\n'}${item.text}` : item.text,
      last: item,
    })
  }
  return new Map(
    Array.from(texts, ([key, { text }]) => [
      key,
      { type: detectHighlightType(text)?.primaryType ?? 'slide', hid: createHighlightId() },
    ]),
  )
}
