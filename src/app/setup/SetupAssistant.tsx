import Alert from '@mui/material/Alert'
import CircularProgress from '@mui/material/CircularProgress'
import Step from '@mui/material/Step'
import StepButton from '@mui/material/StepButton'
import Stepper from '@mui/material/Stepper'
import { Suspense } from 'react'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { QuietButton } from '../../ui/dialogs/buttons.tsx'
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
    <DialogFrame
      title="Setup Assistant"
      maxWidth="sm"
      isBusy={isBusy}
      ignoresBackdrop
      // The steps differ in height, and their row must stay where it is.
      paperSx={{ alignSelf: 'flex-start', mt: 'max(16px, 50vh - 290px)' }}
      onClose={() => void setup.skipAll()}
      beside={
        <QuietButton disabled={isBusy} onClick={() => void setup.skipAll()}>
          Skip for now — jump right in
        </QuietButton>
      }
      {...(isBoot && { sx: { bgcolor: '#0f0f0f' }, transitionDuration: 0 })}
    >
      <Stepper
        nonLinear
        alternativeLabel
        activeStep={index}
        sx={{ mb: 2, '& .MuiStepLabel-label.MuiStepLabel-alternativeLabel': { mt: 0.5 }, '& button': { py: 0, my: 0 } }}
      >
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
        <QuietButton onClick={setup.skipStep} sx={{ float: 'left', mt: -4.25, ml: -1 }}>
          Skip this step
        </QuietButton>
      )}
      {setup.problem && (
        <Alert severity="error" sx={{ mt: 2 }}>
          {setup.problem}
        </Alert>
      )}
    </DialogFrame>
  )
}
