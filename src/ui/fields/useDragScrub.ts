import { useEffect, useRef, type PointerEvent as ReactPointerEvent } from 'react'
import { modifiedStep, stepped, type NumberRules } from './numbers.ts'

const thresholdPx = 3
const stepPx = 4

export interface DragScrub extends NumberRules {
  getStartValue: () => number
  emitStep: (value: number) => void
  onScrubEnd: () => void
  /** Takes the value at the start of the drag. */
  onCancel: (start: number) => void
  onClick: () => void
}

/** Pixels that a step takes: with Alt the value moves by a tenth of a step each time, whatever the decimals allow. */
function pixelsPerStep(rules: NumberRules, size: number, isFine: boolean): number {
  const fine = (rules.step ?? 1) / 10
  return isFine && fine > 0 ? (stepPx * size) / fine : stepPx
}

function startScrub(press: ReactPointerEvent<HTMLElement>, config: () => DragScrub): () => void {
  const { pointerId } = press
  const handle = press.currentTarget
  const watch = new AbortController()
  const start = config().getStartValue()
  let [value, lastX, travelled, isScrubbing] = [start, press.clientX, 0, false]
  const end = () => {
    watch.abort()
    if (handle.hasPointerCapture(pointerId)) handle.releasePointerCapture(pointerId)
    if (isScrubbing) Object.assign(document.body.style, { cursor: '', userSelect: '' })
  }
  const move = (event: PointerEvent) => {
    if (event.pointerId !== pointerId) return
    if (!isScrubbing && Math.abs(event.clientX - press.clientX) < thresholdPx) return
    if (!isScrubbing) Object.assign(document.body.style, { cursor: 'ew-resize', userSelect: 'none' })
    isScrubbing = true
    const rules = config()
    const size = modifiedStep(rules, event)
    const distance = pixelsPerStep(rules, size, event.altKey)
    travelled += event.clientX - lastX
    lastX = event.clientX
    while (Math.abs(travelled) >= distance) {
      const direction = Math.sign(travelled)
      travelled -= direction * distance
      const next = stepped(value, direction * size, rules)
      if (next === value) continue
      value = next
      config().emitStep(next)
    }
  }
  const release = (event: PointerEvent) => {
    if (event.pointerId !== pointerId) return
    end()
    if (isScrubbing) config().onScrubEnd()
    else config().onClick()
  }
  const escape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return
    event.preventDefault()
    event.stopImmediatePropagation()
    end()
    if (isScrubbing) config().onCancel(start)
  }
  const { signal } = watch
  handle.setPointerCapture(pointerId)
  window.addEventListener('pointermove', move, { signal })
  window.addEventListener('pointerup', release, { signal })
  window.addEventListener('pointercancel', release, { signal })
  window.addEventListener('keydown', escape, { signal, capture: true })
  return end
}

/** Changes a number by dragging sideways on its label. Answers what belongs on the label's press. */
export function useDragScrub(config: DragScrub): (press: ReactPointerEvent<HTMLElement>) => void {
  const latest = useRef(config)
  const end = useRef<() => void>(() => {})
  useEffect(() => {
    latest.current = config
  })
  useEffect(() => () => end.current(), [])
  return (press) => {
    if (press.button !== 0) return
    press.preventDefault()
    end.current = startScrub(press, () => latest.current)
  }
}
