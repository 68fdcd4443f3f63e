import type { Rect } from '../../geometry/transform.ts'

export interface TextLineBlock {
  /** Line 0 when empty. */
  lines: readonly number[]
  lineTop: (line: number) => number
  /** The ink of a line, from its top. */
  inkTop: number
  inkHeight: number
  pad: number
  /** Whether letters are cut at the sides too: only those that come from there. */
  sides: boolean
  lineBoxes: readonly { x: number; width: number }[]
  blockWidth: number
  emPx: number
}

/** The window through which lines of a text rise into sight. */
export function computeTextLineBlockBounds(block: TextLineBlock): Rect {
  const { lineTop, inkTop, inkHeight, sides, lineBoxes, emPx } = block
  const lines = block.lines.length ? block.lines : [0]
  const [pad, blockWidth] = [Math.max(0, block.pad) + 1, Math.max(1, block.blockWidth)]
  const y = lineTop(Math.min(...lines)) + inkTop - pad
  const height = lineTop(Math.max(...lines)) + inkTop + Math.max(1, inkHeight) + pad - y
  const boxes = lines.flatMap((line) => lineBoxes[line] ?? [])
  if (!sides || !boxes.length) return { x: -blockWidth, y, width: 3 * blockWidth, height }
  const margin = pad + 0.12 * Math.max(0, emPx)
  const x = Math.min(...boxes.map((box) => box.x)) - margin
  return { x, y, width: Math.max(1, Math.max(...boxes.map((box) => box.x + box.width)) + margin - x), height }
}
