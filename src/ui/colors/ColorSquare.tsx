import Link from '@mui/icons-material/Link'
import Box from '@mui/material/Box'

export const checkerboard = 'repeating-conic-gradient(#808080 0% 25%, #b0b0b0 0% 50%) 0 0 / 8px 8px'

export const squareLook = {
  flexShrink: 0,
  border: '1px solid var(--border-strong)',
  borderRadius: 'var(--radius-sm)',
  '&:hover': { borderColor: 'var(--accent-hover)' },
  '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: 1 },
  '&:disabled': { opacity: 0.5 },
} as const

/** On the corner of a colour that follows a swatch. */
export function BoundBadge({ sidePx }: { sidePx: number }) {
  const diameter = Math.max(11, Math.round(0.42 * sidePx))
  return (
    <Box
      data-bound-badge
      sx={{
        position: 'absolute',
        right: -3,
        bottom: -3,
        display: 'grid',
        placeItems: 'center',
        width: diameter,
        height: diameter,
        borderRadius: '50%',
        color: '#fff',
        bgcolor: 'var(--accent-main)',
        boxShadow: '0 0 0 1px var(--bg-paper)',
        pointerEvents: 'none',
      }}
    >
      <Link sx={{ fontSize: Math.max(9, Math.round(0.3 * sidePx)) }} />
    </Box>
  )
}
