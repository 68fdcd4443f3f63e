import Box from '@mui/material/Box'
import type { Size } from '../../layers/mask.ts'

/** The outline of a format, as small as a letter: faster to tell apart than its name. */
export function FormatShape({ format: { width, height }, size = 18 }: { format: Size; size?: number }) {
  const scale = size / Math.max(width, height)
  return (
    <Box aria-hidden sx={{ flexShrink: 0, width: size, height: size, display: 'grid', placeItems: 'center' }}>
      <Box
        sx={{
          width: Math.max(4, Math.round(width * scale)),
          height: Math.max(4, Math.round(height * scale)),
          border: '1.5px solid currentColor',
          borderRadius: '2px',
        }}
      />
    </Box>
  )
}
