import { Graphics, type FillInput } from 'pixi.js'
import type { Rect } from '../../geometry/transform.ts'
import type { Size } from '../../layers/mask.ts'

/** What holds a layer's paint: a box at the origin, and in it the outline that the paint fills. */
export interface FillBox extends Size {
  /** Draws the outline into a pen, without filling it; the box itself when absent. */
  outline?: (pen: Graphics) => Graphics
  /** Where pictures and videos lie when the box shows only a part of them; else the box. */
  media?: Rect
}

export const fillOutline = ({ width, height, outline }: FillBox, paint: FillInput): Graphics => {
  const pen = new Graphics()
  return (outline?.(pen) ?? pen.rect(0, 0, width, height)).fill(paint)
}
