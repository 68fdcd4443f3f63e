import { useRef, type KeyboardEvent, type PointerEvent } from 'react'
import { followPointer } from '../../../ui/fields/followPointer.ts'

/** How a chart puts times on its lanes. */
export interface TimeAxis {
  spanMs: number
  triggerMs: number
  /** Keeps the scale for as long as a drag lasts: the chart would else grow away from under the pointer. */
  hold: (isHeld: boolean) => void
}
export const shareOf = (ms: number, { spanMs }: TimeAxis): string => `${(100 * ms) / spanMs}%`

interface Dragged {
  axis: TimeAxis
  valueMs: number
  minMs?: number
  maxMs?: number
  /** Times that the value is drawn to. */
  snapsMs?: readonly number[]
  onChange: (valueMs: number, commit: boolean) => void
}
const snapPx = 6
const stepMs = { small: 50, large: 250 }

/** What makes an element a time that is dragged along its lane, or stepped with the arrow keys. */
export function useTimeDrag({ axis, valueMs, minMs = 0, maxMs = 30_000, snapsMs = [], onChange }: Dragged) {
  const stepped = useRef<number | null>(null)
  const within = (ms: number) => Math.min(maxMs, Math.max(minMs, Math.round(ms)))
  const onPointerDown = (press: PointerEvent<HTMLElement>) => {
    if (press.button !== 0) return
    const msPerPx = axis.spanMs / press.currentTarget.closest('[data-lane]')!.clientWidth
    let last = valueMs
    axis.hold(true)
    followPointer(press, {
      onMove: ({ clientX }) => {
        const ms = valueMs + (clientX - press.clientX) * msPerPx
        last = within(snapsMs.find((snap) => Math.abs(snap - ms) < snapPx * msPerPx) ?? Math.round(ms / 10) * 10)
        onChange(last, false)
      },
      onEnd: (hasMoved) => {
        axis.hold(false)
        if (hasMoved) onChange(last, true)
      },
    })
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowLeft' && event.key !== 'ArrowRight') return
    event.preventDefault()
    event.stopPropagation()
    const by = (event.shiftKey ? stepMs.large : stepMs.small) * (event.key === 'ArrowLeft' ? -1 : 1)
    stepped.current = within((stepped.current ?? valueMs) + by)
    onChange(stepped.current, false)
  }
  const settle = () => {
    if (stepped.current !== null) onChange(stepped.current, true)
    stepped.current = null
  }
  const naming = { role: 'slider', tabIndex: 0, 'aria-valuemin': minMs, 'aria-valuenow': Math.round(valueMs) }
  return { ...naming, onPointerDown, onKeyDown, onKeyUp: settle, onBlur: settle }
}
