import Box from '@mui/material/Box'
import type { ReactNode } from 'react'

/** The last row of a step, placed as the buttons of every dialog are. */
export const StepButtons = ({ children }: { children: ReactNode }) => (
  <Box sx={{ display: 'flex', justifyContent: 'flex-end', gap: 1, mt: 2.5 }}>{children}</Box>
)
