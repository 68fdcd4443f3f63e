import Box from '@mui/material/Box'
import { useRef, useState, type KeyboardEvent } from 'react'
import type { ChannelPair } from '../../../../../bridge/audioPlans.ts'
import { focusRing } from '../controls.tsx'

interface Props {
  rows: string[]
  columns: string[]
  /** The cells that are ticked, each as its row and its column. */
  value: ChannelPair[]
  onChange: (value: ChannelPair[]) => void
}

const steps: Record<string, ChannelPair> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
}
const heading = {
  position: 'sticky',
  bgcolor: 'background.paper',
  fontSize: 12,
  fontWeight: 400,
  whiteSpace: 'nowrap',
} as const
const cellLook = {
  ...focusRing,
  width: 28,
  height: 28,
  cursor: 'pointer',
  border: '1px solid var(--border-strong)',
  borderRadius: 0.5,
  '&[aria-checked=true]': {
    background: 'radial-gradient(circle, currentColor 6px, transparent 7px)',
    color: 'primary.main',
  },
}

/** Which channel feeds which. A drag paints a run of cells on or off. */
export function RoutingMatrix({ rows, columns, value, onChange }: Props) {
  const painting = useRef<boolean | null>(null)
  const [focused, setFocused] = useState('0,0')
  const isTicked = (cell: ChannelPair) => value.some((pair) => String(pair) === String(cell))
  const set = (cell: ChannelPair, isOn: boolean) =>
    isOn !== isTicked(cell) && onChange(isOn ? [...value, cell] : value.filter((pair) => String(pair) !== String(cell)))
  const onKeyDown = (event: KeyboardEvent<HTMLElement>, cell: ChannelPair) => {
    const step = steps[event.key]
    if (!step && event.key !== ' ' && event.key !== 'Enter') return
    event.preventDefault()
    event.stopPropagation()
    if (!step) return void set(cell, !isTicked(cell))
    const next = `[data-cell="${cell[0] + step[0]},${cell[1] + step[1]}"]`
    event.currentTarget.closest('table')?.querySelector<HTMLElement>(next)?.focus()
  }
  const renderCell = (cell: ChannelPair) => (
    <td key={cell[1]}>
      <Box
        role="checkbox"
        data-cell={String(cell)}
        aria-label={`${rows[cell[0]]} to ${columns[cell[1]]}`}
        aria-checked={isTicked(cell)}
        tabIndex={focused === String(cell) ? 0 : -1}
        onFocus={() => setFocused(String(cell))}
        onMouseDown={() => set(cell, (painting.current = !isTicked(cell)))}
        onMouseEnter={() => painting.current !== null && set(cell, painting.current)}
        onKeyDown={(event) => onKeyDown(event, cell)}
        sx={cellLook}
      />
    </td>
  )
  const endPainting = () => (painting.current = null)
  return (
    <Box
      sx={{ maxHeight: 360, overflow: 'auto', userSelect: 'none' }}
      onMouseUp={endPainting}
      onMouseLeave={endPainting}
    >
      <table>
        <thead>
          <tr>
            <td />
            {columns.map((label) => (
              <Box component="th" key={label} title={label} sx={{ ...heading, top: 0, verticalAlign: 'bottom' }}>
                <Box sx={{ m: 'auto', pt: 0.5, writingMode: 'vertical-rl', rotate: '180deg' }}>{label}</Box>
              </Box>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((label, row) => (
            <tr key={label}>
              <Box component="th" sx={{ ...heading, left: 0, pr: 1, textAlign: 'right' }}>
                {label}
              </Box>
              {columns.map((_, column) => renderCell([row, column]))}
            </tr>
          ))}
        </tbody>
      </table>
    </Box>
  )
}
