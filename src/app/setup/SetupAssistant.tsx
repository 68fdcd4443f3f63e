import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import Dialog from '@mui/material/Dialog'
import Step from '@mui/material/Step'
import StepButton from '@mui/material/StepButton'
import Stepper from '@mui/material/Stepper'
import Typography from '@mui/material/Typography'
import { Suspense } from 'react'
import { useSetupSteps, type SetupVariant } from './useSetupSteps.ts'

interface Props {
  /** "boot" covers the window before the editor is first seen. */
  variant: SetupVariant
  initialSection?: string | undefined
  onComplete: () => void
}
/** What a newcomer needs before the work begins. Every step can be done later. */
export function SetupAssistant(props: Props) {
  const setup = useSetupSteps(props)
  const { steps, step, index, isBusy } = setup
  const isBoot = props.variant === 'boot'
  return (
    <Dialog
      open
      fullWidth
      fullScreen={isBoot}
      maxWidth="sm"
      aria-labelledby="setup-assistant-title"
      onClose={() => void setup.skipAll()}
      slotProps={{ paper: { sx: isBoot ? { bgcolor: '#0f0f0f', border: 0, borderRadius: 0 } : {} } }}
    >
      <Box sx={{ width: '100%', maxWidth: 600, mx: 'auto', p: 3, overflowY: 'auto' }}>
        <Box sx={{ display: 'flex', alignItems: 'center', mb: 2.5 }}>
          <Typography id="setup-assistant-title" variant="h4" component="h2" sx={{ flex: 1 }}>
            Setup Assistant
          </Typography>
          <Button color="inherit" disabled={isBusy} onClick={() => void setup.skipAll()}>
            Skip for now — jump right in
          </Button>
        </Box>
        <Stepper nonLinear activeStep={index} sx={{ mb: 3 }}>
          {steps.map(({ id, label }, at) => (
            <Step key={id} completed={setup.completed.includes(id)}>
              <StepButton
                color="inherit"
                disabled={isBusy || (isBoot && at > setup.furthest)}
                onClick={() => setup.goTo(at)}
              >
                {label}
              </StepButton>
            </Step>
          ))}
        </Stepper>
        <Suspense fallback={<CircularProgress size={24} aria-label="Loading" />}>
          <step.Step onNext={setup.next} onBack={setup.back} isBusy={isBusy} setBusy={setup.setBusy} />
        </Suspense>
        {step.mayBeSkipped && (
          <Button color="inherit" onClick={setup.skipStep} sx={{ mt: 1 }}>
            Skip this step
          </Button>
        )}
        {setup.problem && (
          <Alert severity="error" sx={{ mt: 2 }}>
            {setup.problem}
          </Alert>
        )}
      </Box>
    </Dialog>
  )
}
