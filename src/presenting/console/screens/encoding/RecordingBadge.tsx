import Box from '@mui/material/Box'
import { formatLength } from '../../../../services/app/amountTexts.ts'
import { usePolled } from '../usePolled.ts'

export const RedDot = () => (
  <Box component="span" sx={{ flex: 'none', width: 8, height: 8, borderRadius: '50%', bgcolor: 'error.main' }} />
)

export function Elapsed({ sinceMs }: { sinceMs: number }) {
  const seconds = Math.floor(Math.max(0, usePolled(Date.now, 1000) - sinceMs) / 1000)
  return <span style={{ fontVariantNumeric: 'tabular-nums' }}>{formatLength(seconds)}</span>
}

export const RecordingBadge = ({ startedAtMs, label = 'REC' }: { startedAtMs: number; label?: string }) => (
  <Box component="span" sx={{ flex: 'none', display: 'inline-flex', alignItems: 'center', gap: 0.5, fontSize: 11 }}>
    <RedDot />
    <Box component="b" sx={{ color: 'error.light' }}>
      {label}
    </Box>
    <Elapsed sinceMs={startedAtMs} />
  </Box>
)
