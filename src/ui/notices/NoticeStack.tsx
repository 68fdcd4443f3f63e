import Box from '@mui/material/Box'
import type { ReactNode } from 'react'

/** Notices stand above each other at the foot of the window: none may hide what another says. */
export const NoticeStack = ({ children }: { children: ReactNode }) => (
  <Box
    sx={{
      position: 'fixed',
      inset: 'auto 24px 24px',
      zIndex: 'snackbar',
      display: 'flex',
      flexDirection: 'column',
      alignItems: 'flex-start',
      gap: 1,
      pointerEvents: 'none',
      '& > .MuiSnackbar-root': { position: 'static', transform: 'none', pointerEvents: 'auto' },
      '& > .MuiSnackbar-anchorOriginBottomCenter': { alignSelf: 'center' },
    }}
  >
    {children}
  </Box>
)
