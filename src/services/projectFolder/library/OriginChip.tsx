import Chip from '@mui/material/Chip'
import Tooltip from '@mui/material/Tooltip'

interface OriginChipProps {
  origin?: string
  sharedLabel?: string
  /** False while the folder can't be reached. */
  available?: boolean
  readOnly?: boolean
  dense?: boolean
}

/** Marks projects and files that lie in a folder shared with others. */
export function OriginChip({ origin, sharedLabel, available, readOnly, dense = false }: OriginChipProps) {
  if (origin !== 'shared') return null
  const base = sharedLabel ? `Shared · ${sharedLabel}` : 'Shared'
  const isAway = available === false
  const [label, tooltip] = isAway
    ? [`${base} · Unavailable`, `${base} — not connected right now`]
    : readOnly
      ? ['Shared · read-only', `${base} — read-only on this Mac`]
      : [base, base]
  return (
    <Tooltip describeChild title={tooltip}>
      <Chip
        size="small"
        variant="outlined"
        color={isAway ? 'warning' : 'default'}
        label={label}
        sx={{ maxWidth: '100%', height: dense ? 16 : 20, fontSize: dense ? 10 : 11, '& .MuiChip-label': { px: 0.75 } }}
      />
    </Tooltip>
  )
}
