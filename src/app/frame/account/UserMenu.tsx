import PersonOutline from '@mui/icons-material/PersonOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { useEffect, useRef, useState } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { framePorts, type Account } from '../../../ui/requests/framePorts.ts'
import { UserMenuDropdown } from './UserMenuDropdown.tsx'

/** Zero is the start value, and nobody's request. */
export function useOpenRequest(open: () => void): void {
  const openRequestId = useEditorStore((state) => state.accountMenuOpenRequestId)
  const seen = useRef(openRequestId)
  useEffect(() => {
    if (openRequestId === seen.current) return
    seen.current = openRequestId
    if (openRequestId > 0) open()
  }, [openRequestId, open])
}

function SignInButton({ LoginModal }: { LoginModal: NonNullable<Account['LoginModal']> }) {
  const [isOpen, setOpen] = useState(false)
  useOpenRequest(() => setOpen(true))
  return (
    <>
      <ButtonBase
        aria-label="Sign In"
        onClick={() => setOpen(true)}
        sx={{
          justifyContent: 'flex-start',
          flexShrink: 0,
          height: 34,
          width: 34,
          maxWidth: 160,
          px: '7px',
          overflow: 'hidden',
          borderRadius: 9999,
          bgcolor: 'rgba(74,158,255,0.18)',
          color: 'var(--accent-hover)',
          transition: 'width 0.2s',
          '& span': { opacity: 0, transition: 'opacity 0.2s' },
          '&:hover, &:focus-visible': { width: 92, '& span': { opacity: 1 } },
        }}
      >
        <PersonOutline sx={{ fontSize: 20 }} />
        <Box component="span" sx={{ ml: 0.75, whiteSpace: 'nowrap', fontSize: 'var(--font-size-md)' }}>
          Sign In
        </Box>
      </ButtonBase>
      <LoginModal open={isOpen} onClose={() => setOpen(false)} />
    </>
  )
}

export function UserMenu() {
  const { user, LoginModal } = framePorts.use().account
  if (user) return <UserMenuDropdown user={user} />
  return LoginModal && <SignInButton LoginModal={LoginModal} />
}
