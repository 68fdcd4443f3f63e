import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import type { ComponentType, MouseEvent, ReactNode } from 'react'

interface ActionProps {
  label: string
  Icon: ComponentType<{ sx?: object }>
  onClick: (event: MouseEvent<HTMLElement>) => unknown
  disabled?: boolean
  /** For a switch. */
  isOn?: boolean
}
export const IconAction = ({ label, Icon, onClick, disabled = false, isOn }: ActionProps) => (
  <Tooltip title={disabled ? '' : label} disableInteractive>
    <IconButton
      size="small"
      aria-label={label}
      aria-pressed={isOn}
      disabled={disabled}
      onClick={(event) => void onClick(event)}
    >
      <Icon sx={{ fontSize: 18, ...(isOn && { color: 'success.main' }) }} />
    </IconButton>
  </Tooltip>
)

export const Waiting = () => (
  <Box sx={{ display: 'grid', placeItems: 'center', p: 4 }}>
    <CircularProgress aria-label="Loading" size={24} />
  </Box>
)

/** Where a list has nothing to show. */
export const Remark = ({ children }: { children: ReactNode }) => (
  <Typography color="textSecondary" sx={{ p: 3, textAlign: 'center' }}>
    {children}
  </Typography>
)

export const Badge = ({ children, title }: { children: ReactNode; title?: string }) => (
  <Box
    component="span"
    title={title}
    sx={{
      px: 0.75,
      fontSize: 'var(--font-size-xs)',
      fontWeight: 600,
      lineHeight: '18px',
      whiteSpace: 'nowrap',
      color: 'var(--text-secondary)',
      bgcolor: 'rgba(255,255,255,0.1)',
      borderRadius: 'var(--radius-pill, 9999px)',
    }}
  >
    {children}
  </Box>
)
