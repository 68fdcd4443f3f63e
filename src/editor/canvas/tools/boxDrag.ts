import type { Point } from '../../../fills/fill.ts'
import type { Rect } from '../../../geometry/transform.ts'
import { hasMoved, slidePoint, type CanvasInput, type Drag } from '../canvasInput.ts'
import { creationOverlay } from '../creationOverlay.ts'
import { rectFromDrag, type BoxOptions } from '../areas/shapes.ts'
import * as gesture from '../gesture.ts'

export const boxOptions = ({ shiftKey, altKey }: Pick<MouseEvent, 'shiftKey' | 'altKey'>): BoxOptions => ({
  square: shiftKey,
  fromCenter: altKey,
})

export const wholeBox = ({ x, y, width, height }: Rect): Rect => ({
  x: Math.round(x),
  y: Math.round(y),
  width: Math.max(1, Math.round(width)),
  height: Math.max(1, Math.round(height)),
})

export interface Drawn {
  /** In whole units. */
  box: Rect
  from: Point
  to: Point
}

/**
 * Drags out the box of something new: with Shift as high as wide, with Alt around the point pressed. `make` gets null
 * after a click.
 */
export function dragBox(input: CanvasInput, press: PointerEvent, make: (drawn: Drawn | null) => void): Drag {
  const from = slidePoint(input, press)
  let drawn: Drawn | null = null
  let isOver = false
  const stop = () => {
    isOver = true
    creationOverlay.clear()
  }
  return {
    move(event) {
      if (isOver || (!drawn && !hasMoved(press, event))) return
      if (!drawn) gesture.begin('create', [], stop)
      const to = slidePoint(input, event)
      const box = rectFromDrag(from, to, boxOptions(event))
      drawn = { box: wholeBox(box), from, to }
      creationOverlay.set({ ...box, isFalling: to.x > from.x === to.y > from.y })
    },
    release() {
      if (isOver) return
      gesture.commit()
      stop()
      make(drawn)
    },
    cancel: gesture.cancel,
  }
}
