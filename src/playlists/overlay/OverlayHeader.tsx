import Close from '@mui/icons-material/Close'
import QueueMusic from '@mui/icons-material/QueueMusic'
import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import type { ReactNode } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { IconAction } from '../parts.tsx'

interface Props {
  title: ReactNode
  /** The line below the title. */
  facts: ReactNode
  children?: ReactNode
}

export const OverlayHeader = ({ title, facts, children }: Props) => (
  <Box
    component="header"
    sx={{
      display: 'flex',
      alignItems: 'center',
      gap: 1.25,
      px: 2,
      py: 1.25,
      bgcolor: 'var(--bg-paper)',
      borderBottom: '1px solid var(--border-default)',
      '& > *': { flexShrink: 0 },
    }}
  >
    <QueueMusic sx={{ fontSize: 28, color: 'var(--accent-main)' }} />
    <Box sx={{ '&&': { flex: '1 1 0' }, minWidth: 0 }}>
      <Typography variant="h4" component="h2" noWrap>
        {title}
      </Typography>
      <Typography
        variant="body2"
        component="div"
        color="textSecondary"
        sx={{ display: 'flex', alignItems: 'center', gap: 1, overflow: 'hidden', whiteSpace: 'nowrap' }}
      >
        {facts}
      </Typography>
    </Box>
    {children}
    <IconAction label="Close" Icon={Close} onClick={() => useEditorStore.getState().closePlaylistOverlay()} />
  </Box>
)
