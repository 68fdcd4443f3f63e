import Box from '@mui/material/Box'
import Popover from '@mui/material/Popover'
import Typography from '@mui/material/Typography'
import type { KeyboardEvent, ReactNode } from 'react'

/** Up and down between the rows, besides Tab. */
function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
  if (!step) return
  const rows = Array.from(event.currentTarget.querySelectorAll<HTMLElement>('[data-choice-row]'))
  const at = rows.indexOf(document.activeElement as HTMLElement)
  // The menu itself has the focus at first.
  rows.at(at < 0 && step < 0 ? -1 : (at + step) % rows.length)?.focus()
  event.preventDefault()
}

export const ChoiceRows = ({ title, children }: { title: string; children: ReactNode }) => (
  <>
    <Typography
      component="h2"
      variant="caption"
      sx={{ display: 'block', px: 1.5, pt: 1, pb: 0.5, color: 'var(--text-secondary)', fontWeight: 600 }}
    >
      {title}
    </Typography>
    <Box component="ul" aria-label={title} sx={{ listStyle: 'none', m: 0, p: 0 }}>
      {children}
    </Box>
  </>
)

interface ChoiceMenuProps {
  name: string
  anchor: HTMLElement
  onClose: () => void
  children: ReactNode
}
export const ChoiceMenu = ({ name, anchor, onClose, children }: ChoiceMenuProps) => (
  <Popover
    open
    anchorEl={anchor}
    onClose={onClose}
    transitionDuration={0}
    anchorOrigin={{ vertical: 'bottom', horizontal: 'left' }}
    slotProps={{
      paper: {
        role: 'dialog',
        'aria-label': name,
        onKeyDown: moveFocus,
        sx: {
          mt: 0.5,
          width: 290,
          maxHeight: 'min(560px, 80vh)',
          pb: 0.5,
          border: '1px solid var(--border-default)',
          borderRadius: 'var(--radius-lg)',
          boxShadow: 'var(--shadow-dropdown)',
        },
      },
    }}
  >
    {children}
  </Popover>
)
