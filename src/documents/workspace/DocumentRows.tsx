import ArticleOutlined from '@mui/icons-material/ArticleOutlined'
import Box from '@mui/material/Box'
import ListItemButton from '@mui/material/ListItemButton'
import Typography from '@mui/material/Typography'
import type { ReactNode } from 'react'
import { describeTimeAgo } from '../../projects/cards/projectTexts.ts'

export const DocumentList = ({ title, children }: { title: string; children: ReactNode }) => (
  <Box component="section" aria-label={title}>
    <Typography variant="overline" component="h2" sx={{ color: 'text.secondary', textTransform: 'uppercase' }}>
      {title}
    </Typography>
    <Box sx={{ maxHeight: 220, overflowY: 'auto' }}>{children}</Box>
  </Box>
)

interface RowProps {
  name: string
  /** Milliseconds. */
  time?: number
  onOpen: () => unknown
  /** Controls beside it, which don't open it. */
  children?: ReactNode
}
export const DocumentRow = ({ name, time, onOpen, children }: RowProps) => (
  <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5 }}>
    <ListItemButton
      dense
      aria-label={`Open ${name}`}
      onClick={() => onOpen()}
      sx={{ minWidth: 0, gap: 1.25, px: 1, borderRadius: 1 }}
    >
      <ArticleOutlined sx={{ fontSize: 18, color: 'text.secondary' }} />
      <Typography noWrap sx={{ flex: 1 }}>
        {name}
      </Typography>
      <Typography variant="caption" sx={{ flex: 'none', color: 'text.secondary' }}>
        {time ? describeTimeAgo(time) : ''}
      </Typography>
    </ListItemButton>
    {children}
  </Box>
)
