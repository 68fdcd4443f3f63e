import ChevronRight from '@mui/icons-material/ChevronRight'
import ExpandMore from '@mui/icons-material/ExpandMore'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import type { ReactNode } from 'react'

const cut = { overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' } as const
const cardLook = {
  width: '100%',
  justifyContent: 'start',
  gap: 1.5,
  p: 1,
  textAlign: 'left',
  border: '1px solid var(--border-default)',
  borderRadius: 'var(--radius-md)',
  '&:hover, &:focus-visible, &[aria-pressed=true]': { borderColor: 'var(--accent-main)' },
  '&[aria-pressed=true]': { boxShadow: 'inset 0 0 0 1px var(--accent-main)' },
}

interface CardProps {
  icon: ReactNode
  label: string
  sublabel?: string | undefined
  isChosen?: boolean
  onClick: () => void
}

export const SourceOptionCard = ({ icon, label, sublabel, isChosen, onClick }: CardProps) => (
  <ButtonBase aria-label={label} aria-pressed={isChosen} onClick={onClick} sx={cardLook}>
    {icon}
    <Box sx={{ minWidth: 0 }}>
      <Box sx={{ ...cut, fontSize: 14 }}>{label}</Box>
      {sublabel && <Box sx={{ ...cut, fontSize: 'var(--font-size-sm)', color: 'text.secondary' }}>{sublabel}</Box>}
    </Box>
  </ButtonBase>
)

interface HeaderProps {
  label: string
  count: number
  expanded: boolean
  onToggle: () => void
}

export const CollapsibleGroupHeader = ({ label, count, expanded, onToggle }: HeaderProps) => (
  <ButtonBase
    aria-expanded={expanded}
    onClick={onToggle}
    sx={{ width: '100%', justifyContent: 'start', fontSize: 'var(--font-size-xs)', color: 'text.secondary' }}
  >
    {expanded ? <ExpandMore fontSize="small" /> : <ChevronRight fontSize="small" />}
    {`${label.toUpperCase()}${count > 0 ? ` (${count})` : ''}`}
  </ButtonBase>
)
