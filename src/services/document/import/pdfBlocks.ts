import type { RichTextNode } from '../../../model/records.ts'
import {
  inReadingOrder,
  partOf,
  splitByHighlights,
  tagsOfHighlights,
  type HighlightTags,
  type PdfText,
  type PdfTextItem,
} from './pdfHighlights.ts'

interface Line {
  items: PdfTextItem[]
  y: number
  pageIndex: number
  size: number
}
interface Reading {
  /** The size of running text. */
  base: number
  tags: HighlightTags
}
type Marks = NonNullable<RichTextNode['marks']>

function toLines(items: readonly PdfTextItem[]): Line[] {
  const lines: Line[] = []
  for (const item of items) {
    const { y, pageIndex, fontSize } = item
    const line = lines.at(-1)
    if (line?.pageIndex === pageIndex && Math.abs(line.y - y) < fontSize / 2) {
      line.items.push(item)
      line.size = Math.max(line.size, fontSize)
    } else lines.push({ items: [item], y, pageIndex, size: fontSize })
  }
  for (const line of lines) line.items.sort((a, b) => a.x - b.x)
  return lines
}
function medianSize(items: readonly PdfTextItem[]): number {
  const sizes = items.map(({ fontSize }) => fontSize).toSorted((a, b) => a - b)
  return (sizes[Math.floor((sizes.length - 1) / 2)]! + sizes[Math.floor(sizes.length / 2)]!) / 2
}

function marksOf(item: PdfTextItem, { base, tags }: Reading, isHeading: boolean): Marks {
  const isOwnSize = !isHeading && Math.abs(item.fontSize - base) >= 0.15 * base
  const tag = tags.get(item.highlightKey ?? '')
  return [
    item.isBold && !isHeading && { type: 'bold' },
    item.isItalic && { type: 'italic' },
    item.isUnderlined && { type: 'underline' },
    isOwnSize && { type: 'textStyle', attrs: { fontSize: `${Math.round(item.fontSize * 2) / 2}pt` } },
    tag && { type: 'highlightTag', attrs: tag },
  ].filter((mark) => !!mark)
}

/** Items of several lines follow each other with a space. */
function runsOf(items: readonly PdfTextItem[], reading: Reading, isHeading = false): RichTextNode[] {
  const runs: RichTextNode[] = []
  const add = (text: string, marks: Marks) => {
    const last = runs.at(-1)
    if (last && JSON.stringify(last.marks ?? []) === JSON.stringify(marks)) last.text += text
    else if (text) runs.push({ type: 'text', text, ...(marks.length > 0 && { marks }) })
  }
  items.forEach((item, at) => {
    const [left, marks] = [items[at - 1], marksOf(item, reading, isHeading)]
    // A space is about a quarter of the size wide.
    const isApart =
      left &&
      (item.x < left.x || item.y - left.y > item.fontSize / 2 || item.x - left.x - left.width > 0.18 * left.fontSize)
    if (isApart && !/\s$/.test(left.text) && !/^\s/.test(item.text)) {
      const others = JSON.stringify(marksOf(left, reading, isHeading))
      add(
        ' ',
        marks.filter((mark) => others.includes(JSON.stringify(mark))),
      )
    }
    add(item.text, marks)
  })
  return runs
}

const romanValues: Record<string, number> = { i: 1, v: 5, x: 10 }
const romanValue = (numeral: string) =>
  Array.from(numeral.toLowerCase(), (digit) => romanValues[digit]!).reduce(
    (sum, value, at, all) => sum + (value < (all[at + 1] ?? 0) ? -value : value),
    0,
  )

interface Marker {
  type: 'bulletList' | 'orderedList'
  start: number
  /** A dash or a star, as a sentence may begin with too. */
  isAmbiguous: boolean
  content: PdfTextItem[]
}
const markerPattern =
  /^\s*(?:([•◦▪▫●○∙·‣⁃➤➢»\uf0b7])|([-–—*])|\(?(?:(\d{1,3})|((?=[ivx])x{0,3}(?:ix|iv|v?i{0,3}))|([a-z]))[.)])(?:\s+|$)/i
function markerOf({ items: [first, ...others] }: Line): Marker | null {
  const [marker, bullet, dash, digits, roman, letter] = markerPattern.exec(first!.text) ?? []
  if (!marker) return null
  const content = marker.length < first!.text.length ? [partOf(first!, marker.length), ...others] : others
  const start = digits ? Number(digits) : roman ? romanValue(roman) : letter ? Number.parseInt(letter, 36) - 9 : 1
  return content.length
    ? { type: bullet || dash ? 'bulletList' : 'orderedList', start, isAmbiguous: !!dash, content }
    : null
}

/** The list that begins with the first line, and how many lines it takes; null when none does. */
function readList(lines: readonly Line[], reading: Reading): { node: RichTextNode; length: number } | null {
  const entries: Marker[] = []
  let length = 0
  for (const line of lines) {
    if (line.size >= 1.3 * reading.base || line.pageIndex !== lines[0]!.pageIndex) break
    const [marker, entry] = [markerOf(line), entries.at(-1)]
    const below = entry ? line.y - lines[length - 1]!.y : 0
    const isIndented = entry && Math.abs(line.items[0]!.x - entry.content[0]!.x) <= 0.6 * line.size
    if (marker && marker.type === (entry ?? marker).type) entries.push(marker)
    else if (!marker && isIndented && below > 0 && below < 2.4 * line.size) entry.content.push(...line.items)
    else break
    length++
  }
  const [first] = entries
  if (!first || (entries.length < 2 && first.isAmbiguous)) return null
  const content = entries.map((entry) => ({
    type: 'listItem',
    content: [{ type: 'paragraph', content: runsOf(entry.content, reading) }],
  }))
  return { node: { type: first.type, ...(first.start > 1 && { attrs: { start: first.start } }), content }, length }
}

function blockOf({ items, size }: Line, reading: Reading): RichTextNode {
  const isShortAndBold =
    items.some(({ isBold }) => isBold) &&
    items
      .map(({ text }) => text)
      .join('')
      .trim().length < 80
  const ratio = size / reading.base
  const level = ratio >= 1.6 ? 1 : ratio >= 1.3 ? 2 : isShortAndBold && ratio > 1.05 ? 3 : 0
  const content = runsOf(items, reading, level > 0)
  return level ? { type: 'heading', attrs: { level }, content } : { type: 'paragraph', content }
}

/** Headings, lists and highlights, which a PDF only implies by how its text looks and lies. */
export function pdfTextToContent({ items: whole, highlights }: PdfText): RichTextNode {
  const items = whole.flatMap((item) => splitByHighlights(item, highlights)).toSorted(inReadingOrder)
  const reading = { base: medianSize(whole), tags: tagsOfHighlights(items) }
  const lines = toLines(items)
  const content: RichTextNode[] = []
  for (let at = 0; at < lines.length;) {
    if (at && lines[at]!.pageIndex > lines[at - 1]!.pageIndex) content.push({ type: 'paragraph' })
    const list = readList(lines.slice(at), reading)
    content.push(list?.node ?? blockOf(lines[at]!, reading))
    at += list?.length ?? 1
  }
  return { type: 'doc', content }
}
