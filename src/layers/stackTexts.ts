import type { Rect } from '../geometry/transform.ts'
import type { Layer } from './layer.ts'
import { scaleTextStyle } from './scaleContent.ts'

export type TextHeight = (text: Layer) => number

const tuning = {
  /** Smaller ones, such as a reference, keep their size for as long as the large ones can give way. */
  leastFontSize: 32,
  gapShare: 0.05,
  steps: Array.from({ length: 16 }, (_step, at) => 1 - at * 0.05),
}

/** One below the other in a room, in letters as large as they all fit. */
export function stackTexts(texts: readonly Layer[], room: Rect, heightOf: TextHeight): Layer[] {
  const gap = room.height * tuning.gapShare
  const sized = (scale: number) =>
    texts.map((layer) => {
      const { fittedFontSize: _ofTheOldBox, ...text } = layer.text!
      const wanted = Math.max(text.fontSize * scale, Math.min(text.fontSize, tuning.leastFontSize))
      const { x, width, height } = room
      const next = { ...layer, x, width, height, text: scaleTextStyle(text, wanted / text.fontSize) }
      return { ...next, height: Math.min(height, Math.ceil(heightOf(next) * 1.02)) }
    })
  const heightOfAll = (layers: readonly Layer[]) =>
    layers.reduce((sum, { height }) => sum + height, gap * (layers.length - 1))
  let stack: Layer[] = []
  for (const scale of tuning.steps) {
    stack = sized(scale)
    if (heightOfAll(stack) <= room.height) break
  }
  let y = room.y + Math.max(0, (room.height - heightOfAll(stack)) / 2)
  return stack.map((layer) => {
    const placed = { ...layer, y }
    y += layer.height + gap
    return placed
  })
}
