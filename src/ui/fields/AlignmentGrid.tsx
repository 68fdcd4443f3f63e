import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import type { MediaPlacement } from '../../fills/fill.ts'
import { focusRing } from './fieldLook.ts'

type Alignment = NonNullable<MediaPlacement['align']>
const columns = ['left', 'center', 'right'] as const
const rows = ['top', 'middle', 'bottom'] as const

const cellLook = {
  ...focusRing,
  width: 18,
  height: 18,
  borderRadius: '3px',
  bgcolor: 'var(--bg-surface)',
  '&:hover': { bgcolor: 'var(--border-strong)' },
  '&[aria-pressed=true]': { bgcolor: 'var(--accent-main)' },
}

interface Props {
  value: Alignment | undefined
  onChange: (value: Required<Alignment>) => void
}

/** The corner, edge or middle of its box that a picture keeps to. */
export function AlignmentGrid({ value, onChange }: Props) {
  const { x: currentX = 'center', y: currentY = 'middle' } = value ?? {}
  return (
    <Box role="group" aria-label="Align" sx={{ display: 'grid', gridTemplateColumns: 'repeat(3, auto)', gap: '2px' }}>
      {rows.flatMap((y) =>
        columns.map((x) => (
          <ButtonBase
            key={`${y} ${x}`}
            title={`${y} ${x}`}
            aria-label={`${y} ${x}`}
            aria-pressed={x === currentX && y === currentY}
            onClick={() => onChange({ x, y })}
            sx={cellLook}
          />
        )),
      )}
    </Box>
  )
}
