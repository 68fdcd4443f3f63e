import Box from '@mui/material/Box'

/** Two slides, one in front of the other. */
export const ProductMark = ({ size }: { size: number }) => (
  <Box component="svg" viewBox="0 0 56 56" aria-hidden sx={{ width: size, height: size, display: 'block' }}>
    <rect width="56" height="56" rx="13" fill="#2570d4" />
    <rect x="18" y="13" width="27" height="19" rx="3" fill="#ffffff" opacity="0.45" />
    <rect x="11" y="22" width="29" height="21" rx="3" fill="#ffffff" />
    <rect x="16" y="28" width="19" height="3" rx="1.5" fill="#2570d4" />
    <rect x="16" y="34" width="12" height="3" rx="1.5" fill="#2570d4" opacity="0.6" />
  </Box>
)
