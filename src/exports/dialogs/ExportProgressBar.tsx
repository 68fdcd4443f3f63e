import Box from '@mui/material/Box'
import LinearProgress from '@mui/material/LinearProgress'
import Typography from '@mui/material/Typography'
import type { ExportProgress } from './useExportRun.ts'

export const ExportProgressBar = ({ share, message }: ExportProgress) => (
  <Box sx={{ display: 'grid', gap: 0.75 }}>
    <Box sx={{ display: 'flex', gap: 2, justifyContent: 'space-between', color: 'text.secondary' }}>
      <Typography role="status" noWrap sx={{ fontSize: 13 }}>
        {message}
      </Typography>
      {share !== null && <Typography sx={{ fontSize: 13 }}>{`${Math.round(100 * share)}%`}</Typography>}
    </Box>
    <LinearProgress
      aria-label="Export progress"
      variant={share === null ? 'indeterminate' : 'determinate'}
      value={100 * (share ?? 0)}
    />
  </Box>
)

export const ExportError = ({ children }: { children: string }) => (
  <Typography role="alert" sx={{ color: 'error.main', fontSize: 13, whiteSpace: 'pre-line', overflowWrap: 'anywhere' }}>
    {children}
  </Typography>
)
