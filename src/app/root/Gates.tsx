import Box from '@mui/material/Box'
import Modal from '@mui/material/Modal'
import { lazy, Suspense, useState, type ReactNode } from 'react'
import { framePorts } from '../../ui/requests/framePorts.ts'
import { LoginPage } from '../frame/account/LoginPage.tsx'
import { readSetupAssistantState } from '../setup/setupState.ts'
import { ToastHost } from '../../ui/notices/ToastHost.tsx'
import { isShowRunning } from '../../hooks/showRunning.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { chooseRootScreen, enterEditor, hasEnteredEditor } from './rootScreen.ts'

const MarketingPage = lazy(() => import('../marketing/MarketingPage.tsx'))
const SetupAssistant = lazy(async () => ({ default: (await import('../setup/SetupAssistant.tsx')).SetupAssistant }))
const Empty = () => <Box sx={{ height: '100vh', bgcolor: '#0f0f0f' }} />

/** What may have to come before the editor: signing in, or the page that greets visitors. */
export function Gates({ children }: { children: ReactNode }) {
  const { user, isLoading } = framePorts.use().account
  const [hasEntered, setHasEntered] = useState(hasEnteredEditor)
  const [isSetUp, setIsSetUp] = useState(false)
  const [wasOpen, setWasOpen] = useState(false)
  const isShowing = useEditorStore(isShowRunning)
  const screen = chooseRootScreen({ isLoading, isSignedIn: user !== null, hasEntered, wasOpen, isShowing })
  if (screen === 'editor' && !wasOpen) setWasOpen(true)
  const isNewcomer = user !== null && hasHost() && !isSetUp && !readSetupAssistantState().answeredAt
  if (screen === 'editor' || screen === 'locked')
    return (
      <>
        {children}
        {/* Over the editor, not in its place: a form that asked for the sign-in, or a running show, must stay. */}
        <Suspense>{isNewcomer && <SetupAssistant variant="boot" onComplete={() => setIsSetUp(true)} />}</Suspense>
        <Modal open={screen === 'locked'}>
          <Box role="dialog" aria-label="Sign in to continue" sx={{ position: 'fixed', inset: 0, overflow: 'auto' }}>
            <LoginPage />
          </Box>
        </Modal>
      </>
    )
  const open = () => {
    enterEditor()
    setHasEntered(true)
  }
  return (
    <Suspense fallback={<Empty />}>
      {screen === 'waiting' && <Empty />}
      {screen === 'sign-in' && <LoginPage />}
      {screen === 'landing' && <MarketingPage onOpenEditor={open} />}
      <ToastHost />
    </Suspense>
  )
}
