import Close from '@mui/icons-material/Close'
import DragIndicator from '@mui/icons-material/DragIndicator'
import Box from '@mui/material/Box'
import IconButton from '@mui/material/IconButton'
import Typography from '@mui/material/Typography'
import { useRef, useState, type KeyboardEvent, type PointerEvent } from 'react'
import { findSlideGroup } from '../services/projectFolder/library/slideGroups.ts'

export const SectionDot = ({ groupId }: { groupId: string | undefined }) => (
  <Box
    component="span"
    sx={{ flex: 'none', width: 8, height: 8, borderRadius: '50%' }}
    style={{ background: findSlideGroup(groupId)?.displayColor ?? 'var(--border-strong)' }}
  />
)

interface Reordering {
  order: readonly string[]
  onChange: (order: string[]) => void
}

/** Rows move by dragging, or by the arrow keys on their handle. */
function useDragReorder({ order, onChange }: Reordering) {
  const list = useRef<HTMLOListElement>(null)
  const [drag, setDrag] = useState<{ from: number; gap: number } | null>(null)
  const rows = () => [...list.current!.children]
  const move = (from: number, to: number) => onChange(order.toSpliced(from, 1).toSpliced(to, 0, order[from]!))
  const follow = (event: PointerEvent, from: number) => {
    if (!event.currentTarget.hasPointerCapture(event.pointerId)) return
    const above = rows().filter((row) => row.getBoundingClientRect().top + row.clientHeight / 2 < event.clientY)
    setDrag({ from, gap: above.length })
  }
  const moveByKey = (event: KeyboardEvent, from: number) => {
    const to = from + (event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0)
    if (to === from || order[to] === undefined) return
    event.preventDefault()
    move(from, to)
    rows()[to]!.querySelector('button')!.focus()
  }
  const lineAt = (index: number) => {
    if (drag?.gap === index) return '0 -2px 0 var(--accent-main)'
    return drag?.gap === order.length && index === order.length - 1 ? '0 2px 0 var(--accent-main)' : undefined
  }
  const rowProps = (index: number) => ({
    style: { boxShadow: lineAt(index), opacity: drag?.from === index ? 0.5 : 1 },
    onPointerDown: (event: PointerEvent) => event.currentTarget.setPointerCapture(event.pointerId),
    onPointerMove: (event: PointerEvent) => follow(event, index),
    onPointerUp: () => drag && move(drag.from, drag.gap > drag.from ? drag.gap - 1 : drag.gap),
    onLostPointerCapture: () => setDrag(null),
  })
  return { list, rowProps, moveByKey }
}

interface Props extends Reordering {
  groupOf: (label: string) => string | undefined
}
const rowLook = { display: 'flex', alignItems: 'center', gap: 1, pl: 0.25, cursor: 'grab', touchAction: 'none' }

export function PlayOrderList({ order, groupOf, onChange }: Props) {
  const { list, rowProps, moveByKey } = useDragReorder({ order, onChange })
  return (
    <Box component="ol" ref={list} sx={{ m: 0, p: 0, userSelect: 'none' }}>
      {order.map((label, index) => (
        <Box component="li" key={index} sx={rowLook} {...rowProps(index)}>
          <IconButton size="small" aria-label={`Move ${label}`} onKeyDown={(event) => moveByKey(event, index)}>
            <DragIndicator sx={{ fontSize: 16 }} />
          </IconButton>
          <SectionDot groupId={groupOf(label)} />
          <Typography noWrap sx={{ flex: 1 }}>
            {label}
          </Typography>
          <IconButton
            size="small"
            aria-label={`Remove ${label}`}
            onPointerDown={(event) => event.stopPropagation()}
            onClick={() => onChange(order.toSpliced(index, 1))}
          >
            <Close sx={{ fontSize: 16 }} />
          </IconButton>
        </Box>
      ))}
    </Box>
  )
}
