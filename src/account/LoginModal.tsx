import Close from '@mui/icons-material/Close'
import Dialog from '@mui/material/Dialog'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import IconButton from '@mui/material/IconButton'
import { useEffect } from 'react'
import { useAuth } from '../hooks/useAuth.ts'
import { SignInForm } from './SignInForm.tsx'

export function LoginModal({ onClose }: { onClose: () => void }) {
  const { isAuthenticated } = useAuth()
  useEffect(() => {
    if (isAuthenticated) onClose()
  }, [isAuthenticated, onClose])
  if (isAuthenticated) return null
  return (
    <Dialog open onClose={onClose} aria-labelledby="sign-in-title" slotProps={{ paper: { sx: { width: 400 } } }}>
      <DialogTitle id="sign-in-title">Sign in to Vantry</DialogTitle>
      <DialogContent sx={{ pb: 3 }}>
        <SignInForm />
      </DialogContent>
      <IconButton aria-label="Close" onClick={onClose} sx={{ position: 'absolute', top: 12, right: 12 }}>
        <Close fontSize="small" />
      </IconButton>
    </Dialog>
  )
}
