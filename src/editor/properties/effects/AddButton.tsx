import Add from '@mui/icons-material/Add'
import Button from '@mui/material/Button'
import Menu from '@mui/material/Menu'
import { useState, type ReactNode } from 'react'

interface Props {
  label: string
  disabled?: boolean
  /** The rows of its menu. */
  rows: (close: () => void) => ReactNode
  onClose?: () => void
  /** For a menu that begins with a search field. */
  leavesFocus?: boolean
}

export const captionLook = {
  position: 'static',
  bgcolor: 'transparent',
  lineHeight: '26px',
  fontSize: 'var(--font-size-xs)',
  textTransform: 'uppercase',
}

export function AddButton({ label, disabled = false, rows, onClose, leavesFocus = false }: Props) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const close = () => {
    setAnchor(null)
    onClose?.()
  }
  return (
    <>
      <Button
        size="small"
        color="inherit"
        startIcon={<Add />}
        aria-haspopup="menu"
        disabled={disabled}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
        sx={{ justifySelf: 'start' }}
      >
        {label}
      </Button>
      <Menu
        transitionDuration={0}
        open={anchor !== null}
        anchorEl={anchor}
        onClose={close}
        autoFocus={!leavesFocus}
        slotProps={{ list: { dense: true }, paper: { sx: { minWidth: 240, maxHeight: 420 } } }}
      >
        {rows(close)}
      </Menu>
    </>
  )
}
