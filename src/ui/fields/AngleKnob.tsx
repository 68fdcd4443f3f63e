import Box from '@mui/material/Box'
import { useEffect, useRef, type PointerEvent as ReactPointerEvent } from 'react'
import { CommitTextField } from './CommitTextField.tsx'
import { formatNumber, readNumber } from './numbers.ts'

interface Props {
  /** Degrees: 0 points right, 90 down. */
  value: number
  onChange: (degrees: number) => void
  onChangeCommitted?: (degrees: number) => void
  sizePx?: number
  label?: string
}

/** From 0 up to 360, which is 0 again. */
export const wrapDegrees = (degrees: number): number => ((degrees % 360) + 360) % 360

function angleAt(knob: DOMRect, { clientX, clientY }: Pick<PointerEvent, 'clientX' | 'clientY'>): number {
  const [x, y] = [clientX - knob.left - knob.width / 2, clientY - knob.top - knob.height / 2]
  return wrapDegrees(Math.round((Math.atan2(y, x) * 180) / Math.PI))
}

/** An angle that is turned by hand or typed. */
export function AngleKnob({ value, onChange, onChangeCommitted, sizePx = 28, label = 'Angle' }: Props) {
  const end = useRef<() => void>(() => {})
  useEffect(() => () => end.current(), [])
  const turn = (press: ReactPointerEvent<HTMLElement>) => {
    if (press.button !== 0) return
    press.preventDefault()
    const knob = press.currentTarget.getBoundingClientRect()
    const watch = new AbortController()
    let degrees = angleAt(knob, press)
    const follow = (event: PointerEvent) => {
      degrees = angleAt(knob, event)
      onChange(degrees)
    }
    const release = () => {
      watch.abort()
      onChangeCommitted?.(degrees)
    }
    onChange(degrees)
    window.addEventListener('pointermove', follow, { signal: watch.signal })
    window.addEventListener('pointerup', release, { signal: watch.signal })
    window.addEventListener('pointercancel', release, { signal: watch.signal })
    end.current = () => watch.abort()
  }
  const type = (text: string) => {
    const typed = readNumber(text)
    if (typed === null) return
    onChange(wrapDegrees(typed))
    onChangeCommitted?.(wrapDegrees(typed))
  }
  const centre = sizePx / 2
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.75, minWidth: 0, '& > label': { flex: 1 } }}>
      <Box
        component="svg"
        aria-hidden
        width={sizePx}
        height={sizePx}
        onPointerDown={turn as never}
        sx={{ flexShrink: 0, cursor: 'grab', touchAction: 'none', color: 'text.secondary' }}
      >
        <circle cx={centre} cy={centre} r={centre - 1} fill="var(--bg-elevated)" stroke="var(--border-strong)" />
        <circle cx={centre} cy={centre} r={1.5} fill="currentColor" />
        <line
          x1={centre}
          y1={centre}
          x2={sizePx - 4}
          y2={centre}
          stroke="var(--accent-main)"
          strokeWidth={2}
          transform={`rotate(${value} ${centre} ${centre})`}
        />
      </Box>
      <CommitTextField label={label} value={formatNumber(value, 1)} onChange={type} endAdornment="°" isRightAligned />
    </Box>
  )
}
