import Add from '@mui/icons-material/Add'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useRef, useState } from 'react'
import type { ProviderBinding } from '../../services/providers/records.ts'
import { ActionBindingRow, emptyAction } from './ActionBindingRow.tsx'

let rowCount = 0
const rowOf = (action: ProviderBinding) => ({ key: ++rowCount, action })

interface Props {
  /** What it starts from; give it another `key` to start anew. */
  initial: readonly ProviderBinding[]
  /** With those rows that name an action. */
  onChange: (actions: ProviderBinding[]) => void
}
/** Actions that run one after the other. */
export function ActionList({ initial, onChange }: Props) {
  const [rows, setRows] = useState(() => (initial.length ? initial : [emptyAction]).map(rowOf))
  const dragged = useRef<number | null>(null)
  const change = (next: typeof rows) => {
    setRows(next)
    onChange(next.map(({ action }) => action).filter(({ providerId, actionId }) => providerId && actionId))
  }
  const move = (from: number, to: number) => change(rows.toSpliced(from, 1).toSpliced(to, 0, rows[from]!))
  const dragTo = (index: number) => {
    if (dragged.current === null || dragged.current === index) return
    move(dragged.current, index)
    dragged.current = index
  }
  return (
    <div onDragEnd={() => (dragged.current = null)} onDragOver={(event) => event.preventDefault()}>
      {rows.map(({ key, action }, index) => (
        <Box key={key} onDragOver={() => dragTo(index)} sx={{ mb: 1 }}>
          <ActionBindingRow
            action={action}
            index={index}
            count={rows.length}
            onChange={(changed) => change(rows.with(index, { key, action: changed }))}
            onRemove={() => change(rows.length > 1 ? rows.toSpliced(index, 1) : [rowOf(emptyAction)])}
            onMove={(to) => move(index, to)}
            onDragStart={() => (dragged.current = index)}
          />
        </Box>
      ))}
      <Button startIcon={<Add />} onClick={() => setRows([...rows, rowOf(emptyAction)])}>
        Add action
      </Button>
    </div>
  )
}
