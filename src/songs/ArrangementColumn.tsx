import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import type { ReactNode } from 'react'

interface Props {
  title: string
  height?: string
  children: ReactNode
}
export const ArrangementColumn = ({ title, height = 'min(300px, 36vh)', children }: Props) => (
  <Box component="section" aria-label={title} sx={{ minWidth: 0 }}>
    <Typography variant="subtitle2" component="h3" sx={{ mb: 0.75, color: 'text.secondary' }}>
      {title}
    </Typography>
    <Box sx={{ height, overflowY: 'auto', p: 0.75, border: 1, borderColor: 'divider', borderRadius: 1 }}>
      {children}
    </Box>
  </Box>
)
