import type { Point } from '../../../fills/fill.ts'
import type { Rect } from '../../../geometry/transform.ts'
import { hasMoved, slidePoint, type CanvasInput, type Drag } from '../canvasInput.ts'
import { creationOverlay } from '../creationOverlay.ts'
import * as gesture from '../gesture.ts'

export interface BoxOptions {
  fromCenter?: boolean
  square?: boolean
}
/** The box between two points, whichever way it was drawn. */
export function rectBetween(start: Point, current: Point, { fromCenter, square }: BoxOptions = {}): Rect {
  let [dx, dy] = [current.x - start.x, current.y - start.y]
  if (square) {
    const side = Math.max(Math.abs(dx), Math.abs(dy))
    ;[dx, dy] = [dx < 0 ? -side : side, dy < 0 ? -side : side]
  }
  const [width, height] = [Math.abs(dx), Math.abs(dy)]
  if (fromCenter) return { x: start.x - width, y: start.y - height, width: 2 * width, height: 2 * height }
  return { x: Math.min(start.x, start.x + dx), y: Math.min(start.y, start.y + dy), width, height }
}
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
      const box = rectBetween(from, to, boxOptions(event))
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
