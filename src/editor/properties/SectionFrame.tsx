import Add from '@mui/icons-material/Add'
import ExpandMore from '@mui/icons-material/ExpandMore'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import type { ReactNode } from 'react'

interface Props {
  /** Names the block for whoever looks for it on the page. */
  sectionKey: string
  title: string
  isOpen: boolean
  onToggle: () => void
  children: ReactNode
}

/** A block of the panel that opens and closes. */
export const SectionFrame = ({ sectionKey, title, isOpen, onToggle, children }: Props) => (
  <Box component="section" data-accordion-panel={sectionKey} sx={{ borderBottom: '1px solid var(--border-default)' }}>
    <h3 style={{ margin: 0 }}>
      <ButtonBase
        aria-expanded={isOpen}
        onClick={onToggle}
        sx={{
          width: '100%',
          height: 36,
          px: 1.5,
          justifyContent: 'space-between',
          fontSize: 'var(--font-size-sm)',
          fontWeight: 600,
          color: 'text.secondary',
          '&:hover': { color: 'text.primary' },
          '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: -2 },
        }}
      >
        {title}
        <ExpandMore sx={{ fontSize: 16, transform: isOpen ? 'rotate(180deg)' : 'none' }} />
      </ButtonBase>
    </h3>
    {isOpen && <Box sx={{ display: 'grid', gap: 1, px: 1.5, pb: 1.5 }}>{children}</Box>}
  </Box>
)

/** Two fields side by side. */
export const Pair = ({ children }: { children: ReactNode }) => (
  <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 1 }}>{children}</Box>
)

export const Hint = ({ children }: { children: ReactNode }) => (
  <Box sx={{ fontSize: 'var(--font-size-xs)', color: 'text.secondary' }}>{children}</Box>
)

/** At the foot of a list. */
export const AddButton = ({ name, onClick, children }: { name: string; onClick: () => void; children: ReactNode }) => (
  <Button
    size="small"
    color="inherit"
    aria-label={name}
    startIcon={<Add />}
    onClick={onClick}
    sx={{ justifySelf: 'start' }}
  >
    {children}
  </Button>
)
