import Box from '@mui/material/Box'
import { lazy, Suspense, useState, type ReactNode } from 'react'
import {
  framePorts,
  loadMarketingPage,
  loadSetupAssistant,
  LoginPage,
  readSetupAssistantState,
  ToastHost,
} from '../app/index.ts'
import { hasHost } from '../services/app/hasHost.ts'
import { chooseRootScreen, enterEditor, hasEnteredEditor } from './rootScreen.ts'

const MarketingPage = lazy(loadMarketingPage)
const SetupAssistant = lazy(async () => ({ default: (await loadSetupAssistant()).SetupAssistant }))
const Empty = () => <Box sx={{ height: '100vh', bgcolor: '#0f0f0f' }} />

/** What may have to come before the editor: signing in, or the page that greets visitors. */
export function Gates({ children }: { children: ReactNode }) {
  const { user, isLoading } = framePorts.use().account
  const [hasEntered, setHasEntered] = useState(hasEnteredEditor)
  const [isSetUp, setIsSetUp] = useState(false)
  const screen = chooseRootScreen({ isLoading, isSignedIn: user !== null, hasEntered })
  const isNewcomer = user !== null && hasHost() && !isSetUp && !readSetupAssistantState().answeredAt
  if (screen === 'editor' && !isNewcomer) return children
  const open = () => {
    enterEditor()
    setHasEntered(true)
  }
  return (
    <Suspense fallback={<Empty />}>
      {screen === 'waiting' && <Empty />}
      {screen === 'sign-in' && <LoginPage />}
      {screen === 'editor' && <SetupAssistant variant="boot" onComplete={() => setIsSetUp(true)} />}
      {screen === 'landing' && <MarketingPage onOpenEditor={open} />}
      <ToastHost />
    </Suspense>
  )
}
