import Box from '@mui/material/Box'
import { useId, type ReactNode } from 'react'

/** A heading over a group of controls. */
export function Section({ title, children }: { title: string; children: ReactNode }) {
  const id = useId()
  return (
    <Box role="group" aria-labelledby={id} sx={{ display: 'grid', gap: 1 }}>
      <Box component="h3" id={id} sx={{ m: 0, fontSize: 12, fontWeight: 600, color: 'text.secondary' }}>
        {title}
      </Box>
      {children}
    </Box>
  )
}
