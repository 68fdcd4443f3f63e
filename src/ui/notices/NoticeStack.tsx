import Box from '@mui/material/Box'
import type { ReactNode } from 'react'

/**
 * Notices stand above each other at the foot of the window: none may hide what another says. Short messages lie over
 * dialogs. Warnings, which stay, lie below them: they would cover a tall one's buttons.
 */
export const NoticeStack = ({ children }: { children: ReactNode }) => (
  <Box
    sx={{
      // Without a level of its own, so that each notice has one. The button of a recording is in the left corner.
      position: 'absolute',
      inset: 'auto 56px 24px',
      display: 'flex',
      flexDirection: 'column',
      alignItems: 'flex-start',
      gap: 1,
      pointerEvents: 'none',
      '& > .MuiSnackbar-root': { position: 'static', transform: 'none', pointerEvents: 'auto' },
      '& > .MuiSnackbar-anchorOriginBottomCenter': { alignSelf: 'center' },
      '& > .MuiSnackbar-anchorOriginBottomLeft': { zIndex: 'drawer' },
    }}
  >
    {children}
  </Box>
)
