import {
  caretIndexAtPoint,
  caretXAtIndex,
  computeCaretLines,
  type CaretLayout,
  type CaretLine,
} from '../../../renderer/text/caret.ts'
import { layoutTextLayer } from '../../../renderer/text/layoutTextLayer.ts'
import { shownTextLayer } from '../../../renderer/text/shownText.ts'
import type { TextLayer } from '../../../renderer/text/textLayout.ts'

/** What is chosen lies between the two; typing goes on at the focus. */
export interface Caret {
  anchor: number
  focus: number
}
export const caretAt = (index: number): Caret => ({ anchor: index, focus: index })
export const rangeOf = ({ anchor, focus }: Caret) => ({ start: Math.min(anchor, focus), end: Math.max(anchor, focus) })

/** Letters bent along a line, or other than those that are stored, have no place for a caret of ours. */
export function takesCaret(layer: TextLayer): boolean {
  const { content, path, warp } = layer.text
  if (content && typeof content !== 'string') return false
  return !path && !warp && shownTextLayer(layer).text.content === (content ?? '')
}

export const wordsOf = ({ text }: TextLayer): string => (typeof text.content === 'string' ? text.content : '')
export const caretLayout = (layer: TextLayer): CaretLayout =>
  computeCaretLines(layoutTextLayer(shownTextLayer(layer)), layer, wordsOf(layer))

const lineOf = ({ lines }: CaretLayout, index: number): CaretLine | undefined =>
  lines.findLast((line) => line.startIndex <= index) ?? lines[0]

/** Where the caret is drawn, from the corner of the layer's box. */
export function caretRect(layout: CaretLayout, index: number): { x: number; top: number; height: number } | null {
  const line = lineOf(layout, index)
  if (!line) return null
  const x = layout.originX + caretXAtIndex(line, layout.segmentsByLine[line.index]!, index)
  return { x, top: layout.originY + line.top, height: line.height }
}

/** Never between the halves of a letter, as of an emoji. */
const step = (text: string, index: number, by: 1 | -1): number => {
  const next = index + by
  const isSplit = /[\uD800-\uDBFF]/.test(text[next - 1] ?? '') && /[\uDC00-\uDFFF]/.test(text[next] ?? '')
  return Math.min(text.length, Math.max(0, isSplit ? next + by : next))
}

function otherLine(layout: CaretLayout, index: number, by: 1 | -1, length: number): number {
  const line = lineOf(layout, index)
  const target = line && layout.lines[line.index + by]
  const from = caretRect(layout, index)
  if (!target || !from) return by < 0 ? 0 : length
  return caretIndexAtPoint(layout, from.x, layout.originY + target.top + target.height / 2)
}

type Key = Pick<KeyboardEvent, 'key' | 'shiftKey'>
/** Where a key that only moves takes the caret; null for every other key. */
export function movedCaret(layer: TextLayer, caret: Caret, { key, shiftKey }: Key): Caret | null {
  const text = wordsOf(layer)
  const { start, end } = rangeOf(caret)
  const isOpen = start !== end && !shiftKey
  const places: Record<string, () => number | undefined> = {
    // Letting go of what is chosen leaves the caret at that end of it.
    ArrowLeft: () => (isOpen ? start : step(text, caret.focus, -1)),
    ArrowRight: () => (isOpen ? end : step(text, caret.focus, 1)),
    ArrowUp: () => otherLine(caretLayout(layer), caret.focus, -1, text.length),
    ArrowDown: () => otherLine(caretLayout(layer), caret.focus, 1, text.length),
    Home: () => lineOf(caretLayout(layer), caret.focus)?.startIndex,
    End: () => lineOf(caretLayout(layer), caret.focus)?.endIndex,
  }
  const focus = places[key]?.()
  return focus === undefined ? null : { anchor: shiftKey ? caret.anchor : focus, focus }
}

export interface Edit {
  words: string
  caret: Caret
}
export function insertText(words: string, caret: Caret, inserted: string): Edit {
  const { start, end } = rangeOf(caret)
  return { words: words.slice(0, start) + inserted + words.slice(end), caret: caretAt(start + inserted.length) }
}
/** What is chosen, or the one letter beside the caret. */
export function deleteText(words: string, caret: Caret, direction: 1 | -1): Edit {
  if (caret.anchor !== caret.focus) return insertText(words, caret, '')
  return insertText(words, { anchor: caret.focus, focus: step(words, caret.focus, direction) }, '')
}
export function wordAround(words: string, index: number): Caret {
  const found = Array.from(words.matchAll(/\S+/g)).find((word) => word.index + word[0].length >= index)
  return found && found.index <= index ? { anchor: found.index, focus: found.index + found[0].length } : caretAt(index)
}
