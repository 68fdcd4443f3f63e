import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import { Suspense, useEffect, useState } from 'react'
import { BrandKitWizard } from '../../brands/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import {
  findCandidate,
  nameProjectAfterBrand,
  openBrandProject,
  readBrandProjectPath,
  type Candidate,
} from './brandProject.ts'
import { StepButtons } from './StepButtons.tsx'
import { StepHeading } from './stepParts.tsx'
import type { StepProps } from './steps.ts'

type State =
  | { is: 'working' | 'ready' }
  | { is: 'choose'; candidate: Candidate }
  | { is: 'existing'; path: string }
  | { is: 'error'; message: string }

const opened = (path?: string) => openBrandProject(path).then((): State => ({ is: 'ready' }))
const failed = (error: unknown): State => ({
  is: 'error',
  message: errorText(error, 'Failed to set up your default project.'),
})
async function firstState(): Promise<State> {
  const path = await readBrandProjectPath()
  if (path) return { is: 'existing', path }
  const candidate = await findCandidate()
  return candidate ? { is: 'choose', candidate } : opened()
}

const Working = () => (
  <Box role="status" sx={{ display: 'flex', alignItems: 'center', justifyContent: 'center', gap: 1.5, py: 5 }}>
    <CircularProgress size={20} />
    Setting up your workspace…
  </Box>
)

/** The project that carries logo, colours and fonts. */
export function BrandStep({ onNext, setBusy }: StepProps) {
  const [state, setState] = useState<State>({ is: 'working' })
  useEffect(() => void firstState().catch(failed).then(setState), [])
  const whileWorking = async (work: Promise<unknown>) => {
    setState({ is: 'working' })
    setBusy(true)
    await work
    setBusy(false)
  }
  const open = (path?: string) => void whileWorking(opened(path).catch(failed).then(setState))
  switch (state.is) {
    case 'choose':
      return (
        <>
          <StepHeading title="Set up your brand">
            {`Add your logo, colors, and fonts to "${state.candidate.name}", or start a fresh project just for your brand.`}
          </StepHeading>
          <StepButtons>
            <QuietButton onClick={() => open()}>Create a brand project…</QuietButton>
            <MainButton onClick={() => open(state.candidate.path)}>Use this project</MainButton>
          </StepButtons>
        </>
      )
    case 'existing':
      return (
        <>
          <StepHeading title="Your brand is set up">
            You can change your logo, colors, and fonts any time from the Assets panel's Brands tab.
          </StepHeading>
          <StepButtons>
            <QuietButton onClick={() => open(state.path)}>Edit brand kit</QuietButton>
            <MainButton onClick={onNext}>Continue</MainButton>
          </StepButtons>
        </>
      )
    case 'error':
      return (
        <>
          <Alert severity="error">{state.message}</Alert>
          <StepButtons>
            <MainButton onClick={onNext}>Continue</MainButton>
          </StepButtons>
        </>
      )
    default:
      return (
        <>
          <Working />
          <Suspense fallback={null}>
            {state.is === 'ready' && (
              <BrandKitWizard onClose={() => void whileWorking(nameProjectAfterBrand()).then(onNext)} />
            )}
          </Suspense>
        </>
      )
  }
}
