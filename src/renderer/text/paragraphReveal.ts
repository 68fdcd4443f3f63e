import { Container, Graphics } from 'pixi.js'
import { revealedLines } from '../../layers/buildSteps.ts'
import type { Layer } from '../../layers/layer.ts'
import type { TextLayout } from './textLayout.ts'
import type { LineBox } from './textLines.ts'

const farAway = 100_000

/** How far down the text is shown at a build step: null for all of it, else a height from the layer's top. */
export function revealedBottom(
  layer: Layer,
  layout: TextLayout,
  boxes: readonly LineBox[],
  top: number,
  step: number | null,
): number | null {
  const revealed = revealedLines(layer, step)
  if (revealed === null) return null
  let paragraph = -1
  const hidden = layout.lines.findIndex((line) => {
    if (line.paragraphStart) paragraph++
    return paragraph >= revealed
  })
  if (hidden === -1) return null
  const last = boxes[hidden - 1]
  return last ? top + last.y + last.height : -farAway
}

/** Hides what lies below a height. */
export function hideBelow(node: Container, bottom: number): void {
  node.renderable = bottom > -farAway
  if (!node.renderable) return
  const mask = new Graphics().rect(-farAway, -farAway, 2 * farAway, bottom + farAway).fill('#ffffff')
  node.addChild(mask)
  node.mask = mask
}
