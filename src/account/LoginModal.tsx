import { useEffect } from 'react'
import { useAuth } from '../hooks/useAuth.ts'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
import { SignInForm } from './SignInForm.tsx'

export function LoginModal({ onClose }: { onClose: () => void }) {
  const { isAuthenticated } = useAuth()
  useEffect(() => {
    if (isAuthenticated) onClose()
  }, [isAuthenticated, onClose])
  if (isAuthenticated) return null
  return (
    <DialogFrame
      title="Sign in to Vantry"
      onClose={onClose}
      paperSx={{ width: 400 }}
      maxWidth="sm"
      contentSx={{ pb: 3 }}
    >
      <SignInForm />
    </DialogFrame>
  )
}
