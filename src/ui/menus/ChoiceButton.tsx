import ExpandMore from '@mui/icons-material/ExpandMore'
import ButtonBase from '@mui/material/ButtonBase'
import Tooltip from '@mui/material/Tooltip'
import { Suspense, useState, type ReactNode } from 'react'

interface ChoiceButtonProps {
  /** For assistive technology, with what is chosen. */
  name: string
  hint: string
  isBusy?: boolean
  /** Everything that it opens, dialogs included. */
  menu: (anchor: HTMLElement, close: () => void) => ReactNode
  children: ReactNode
}
/** A choice in the bar: what is chosen, and a menu of the others. */
export function ChoiceButton({ name, hint, isBusy = false, menu, children }: ChoiceButtonProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  return (
    <>
      <Tooltip title={anchor ? '' : hint}>
        <ButtonBase
          disableRipple
          aria-label={name}
          aria-haspopup="dialog"
          aria-expanded={anchor !== null}
          aria-busy={isBusy}
          onClick={({ currentTarget }) => setAnchor(currentTarget)}
          sx={{
            flexShrink: 0,
            gap: 0.75,
            height: 28,
            px: 1,
            borderRadius: 'var(--radius-sm)',
            fontSize: 'var(--font-size-md)',
            color: 'var(--text-secondary)',
            '&:hover, &[aria-expanded=true]': { bgcolor: 'var(--bg-surface)', color: 'var(--text-primary)' },
            '&:focus-visible': { outline: '2px solid var(--accent-main)' },
          }}
        >
          {children}
          <ExpandMore sx={{ fontSize: 16, ml: -0.25 }} />
        </ButtonBase>
      </Tooltip>
      <Suspense fallback={null}>{anchor && menu(anchor, () => setAnchor(null))}</Suspense>
    </>
  )
}
