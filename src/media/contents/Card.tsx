import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import type { MouseEvent, ReactNode, Ref } from 'react'
import { cover, focusRing } from '../parts.tsx'

interface Props {
  name: string
  /** Below the name. */
  facts: ReactNode
  picture: ReactNode
  /** Buttons that lie on the picture while the pointer or the keyboard is there. */
  actions?: ReactNode
  /** Stands in for the name. */
  nameField?: ReactNode
  /** Absent for a card that can't be selected. */
  isSelected?: boolean
  isDimmed?: boolean
  onClick: (event: MouseEvent) => void
  onDoubleClick?: () => void
  onContextMenu?: () => void
  ref?: Ref<Element>
}

export const cardButton = { color: '#fff', bgcolor: 'rgba(0, 0, 0, 0.7)', '&:hover': { bgcolor: 'var(--accent-main)' } }
export const cardWidth = 200

/** The look of everything in the project's contents. */
export const Card = ({
  name,
  facts,
  picture,
  actions,
  nameField,
  isSelected,
  isDimmed,
  onContextMenu,
  ref,
  ...clicks
}: Props) => (
  <Box
    ref={ref}
    onContextMenu={(event) => {
      event.preventDefault()
      onContextMenu?.()
    }}
    sx={{
      position: 'relative',
      overflow: 'hidden',
      opacity: isDimmed ? 0.6 : 1,
      bgcolor: 'var(--bg-elevated)',
      border: `1px solid var(${isSelected ? '--accent-main' : '--border-default'})`,
      boxShadow: isSelected ? '0 0 0 1px var(--accent-main)' : 'none',
      borderRadius: 'var(--radius-lg)',
      '&:hover': { opacity: 1, borderColor: isSelected ? undefined : 'var(--border-strong)' },
      '&:not(:hover, :focus-within) [data-on-hover]': { opacity: 0 },
    }}
  >
    <Box sx={{ position: 'relative', aspectRatio: '16 / 9', bgcolor: 'var(--bg-dark)' }}>{picture}</Box>
    {!nameField && (
      <ButtonBase
        aria-label={name}
        title={name}
        aria-pressed={isSelected}
        {...clicks}
        sx={{ ...cover, ...focusRing }}
      />
    )}
    <Box data-on-hover sx={{ position: 'absolute', right: 6, bottom: 60, display: 'flex', gap: 0.5 }}>
      {actions}
    </Box>
    <Box sx={{ px: 1.25, height: 54, display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', alignContent: 'center' }}>
      {nameField ?? (
        <Typography noWrap sx={{ fontWeight: 600 }}>
          {name}
        </Typography>
      )}
      <Typography noWrap variant="caption" color="text.secondary">
        {facts}
      </Typography>
    </Box>
  </Box>
)
