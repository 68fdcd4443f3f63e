import Add from '@mui/icons-material/Add'
import ExpandMore from '@mui/icons-material/ExpandMore'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import type { MouseEvent, ReactNode } from 'react'

interface Props {
  /** Names the block for whoever looks for it on the page. */
  sectionKey: string
  title: string
  summary?: ReactNode
  isOpen: boolean
  onToggle: () => void
  children: ReactNode
}

const summaryLook = {
  flex: 1,
  px: 1,
  overflow: 'hidden',
  textOverflow: 'ellipsis',
  whiteSpace: 'nowrap',
  textAlign: 'right',
  fontSize: 'var(--font-size-xs)',
  fontWeight: 400,
}

/** What opens below the panel's edge would seem to have done nothing. Its block has its height a moment later. */
function showWhole({ currentTarget }: MouseEvent): void {
  const section = currentTarget.closest('section')
  setTimeout(() => section?.scrollIntoView({ block: 'nearest' }), 150)
}

/** A block of the panel that opens and closes. */
export const SectionFrame = ({ sectionKey, title, summary, isOpen, onToggle, children }: Props) => (
  <Box component="section" data-accordion-panel={sectionKey} sx={{ borderBottom: '1px solid var(--border-default)' }}>
    <h3 style={{ margin: 0 }}>
      <ButtonBase
        aria-label={title}
        aria-expanded={isOpen}
        onClick={(event) => {
          onToggle()
          if (!isOpen) showWhole(event)
        }}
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
        <span style={{ flexShrink: 0 }}>{title}</span>
        <Box component="span" sx={summaryLook}>
          {summary}
        </Box>
        <ExpandMore sx={{ fontSize: 16, transform: isOpen ? 'rotate(180deg)' : 'none' }} />
      </ButtonBase>
    </h3>
    {isOpen && (
      <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 1, px: 1.5, pb: 1.5 }}>{children}</Box>
    )}
  </Box>
)

export { Hint, Pair } from '../../ui/fields/fieldLayout.tsx'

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
