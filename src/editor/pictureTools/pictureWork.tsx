import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import { create } from 'zustand'

/** What a network on this computer is doing; one thing at a time. */
export const usePictureWork = create<{ note: string | null }>()(() => ({ note: null }))

export function PictureWorkNote() {
  const { note } = usePictureWork()
  return (
    note && (
      <Box role="status" sx={{ display: 'flex', alignItems: 'center', gap: 1, fontSize: 12, whiteSpace: 'nowrap' }}>
        <CircularProgress size={12} aria-hidden />
        {note}
      </Box>
    )
  )
}
