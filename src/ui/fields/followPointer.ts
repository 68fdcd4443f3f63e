import type { PointerEvent as ReactPointerEvent } from 'react'

interface Following {
  onMove: (event: PointerEvent) => void
  /** Wherever the pointer is let go, and when the system takes it away. */
  onEnd: (hasMoved: boolean) => void
}

/** A hand that presses is never quite still. */
const slackPx = 2

/** Follows a press through the whole window: at most once for each frame, and always to its last place. */
export function followPointer(press: ReactPointerEvent, { onMove, onEnd }: Following): void {
  const watch = new AbortController()
  let [waiting, frame, hasMoved] = [null as PointerEvent | null, 0, false]
  const deliver = () => {
    if (waiting) onMove(waiting)
    waiting = null
  }
  const move = (event: PointerEvent) => {
    hasMoved ||= Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) > slackPx
    if (!hasMoved) return
    if (!waiting) frame = requestAnimationFrame(deliver)
    waiting = event
  }
  const end = () => {
    watch.abort()
    cancelAnimationFrame(frame)
    deliver()
    onEnd(hasMoved)
  }
  press.preventDefault()
  press.stopPropagation()
  window.addEventListener('pointermove', move, { signal: watch.signal })
  window.addEventListener('pointerup', end, { signal: watch.signal })
  window.addEventListener('pointercancel', end, { signal: watch.signal })
}

/** How far across a box the pointer is, from 0 to 1. */
export const shareAcross = ({ left, width }: DOMRect, clientX: number): number =>
  Math.min(1, Math.max(0, (clientX - left) / Math.max(1, width)))
