import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import type { MouseEvent, ReactNode } from 'react'

interface Props {
  name: string
  isOn?: boolean
  disabled?: boolean
  onClick: (event: MouseEvent<HTMLElement>) => void
  children: ReactNode
}

/** A square button of a panel; `isOn` makes it one that stays pressed. */
export const IconToggle = ({ name, isOn, disabled = false, onClick, children }: Props) => (
  <Tooltip title={name}>
    <span>
      <IconButton
        aria-label={name}
        {...(isOn !== undefined && { 'aria-pressed': isOn })}
        disabled={disabled}
        onClick={onClick}
        sx={{
          width: 28,
          height: 28,
          borderRadius: 'var(--radius-sm)',
          '& svg': { fontSize: 17 },
          ...(isOn && { color: 'var(--accent-main)', bgcolor: 'rgba(74, 158, 255, 0.14)' }),
        }}
      >
        {children}
      </IconButton>
    </span>
  </Tooltip>
)
