import Alert from '@mui/material/Alert'
import Button from '@mui/material/Button'
import DialogActions from '@mui/material/DialogActions'
import Paper from '@mui/material/Paper'
import Step from '@mui/material/Step'
import StepLabel from '@mui/material/StepLabel'
import Stepper from '@mui/material/Stepper'
import Typography from '@mui/material/Typography'
import type { ComponentType } from 'react'
import { useAuth } from '../../hooks/useAuth.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { counted } from '../../services/app/amountTexts.ts'
import { SignInToSubmit, WorkProgress } from '../WorkProgress.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { ChoosePack } from './ChoosePack.tsx'
import { PackConfigureStep } from './PackConfigureStep.tsx'
import { PackCoverStep } from './PackCoverStep.tsx'
import { closePublisher, endCoverEditing, goToStep, publish } from './publisherActions.ts'
import { publisherSteps, usePublisher, type PublisherState, type PublisherStep } from './publisherState.ts'
import { VideoImportStep } from './VideoImportStep.tsx'
import { VideoProcessStep } from './VideoProcessStep.tsx'

function VideoPackPublishStep() {
  const { processResult, work, error, isPublished } = usePublisher()
  const { isAuthenticated } = useAuth()
  if (isPublished)
    return <Alert severity="success">Your video pack has been submitted to Vantry and is pending review.</Alert>
  if (work) return <WorkProgress {...work} />
  return (
    <>
      <Typography>{`${counted(processResult!.fileList.length, 'file')} ready to upload. Custom cover included.`}</Typography>
      {!isAuthenticated && <SignInToSubmit />}
      <MainButton disabled={!isAuthenticated} onClick={() => void publish()} sx={{ justifySelf: 'start' }}>
        {error ? 'Retry' : 'Publish to Vantry'}
      </MainButton>
    </>
  )
}

const steps: Record<
  PublisherStep,
  { Screen: ComponentType; isDone: (state: PublisherState) => boolean; doneTitle?: string }
> = {
  'Import Videos': {
    Screen: VideoImportStep,
    isDone: ({ videos }) => videos.length > 0 && videos.every(({ variant }) => variant),
  },
  'Configure Pack': { Screen: PackConfigureStep, isDone: ({ packName }) => packName.trim() !== '' },
  'Process Videos': {
    Screen: VideoProcessStep,
    isDone: ({ processResult }) => processResult !== null,
    doneTitle: 'Processing Complete',
  },
  Cover: { Screen: PackCoverStep, isDone: ({ hasCover }) => hasCover },
  Publish: {
    Screen: VideoPackPublishStep,
    isDone: ({ isPublished }) => isPublished,
    doneTitle: 'Published Successfully',
  },
}

function CurrentStep({ state }: { state: PublisherState }) {
  const { Screen, isDone, doneTitle } = steps[state.step]
  return (
    <>
      <Stepper activeStep={publisherSteps.indexOf(state.step) + Number(state.isPublished)} sx={{ mx: -1, mb: 1 }}>
        {publisherSteps.map((name) => (
          <Step key={name}>
            <StepLabel>{name}</StepLabel>
          </Step>
        ))}
      </Stepper>
      <Typography variant="h4" component="h3">
        {(isDone(state) && doneTitle) || state.step}
      </Typography>
      <Screen />
    </>
  )
}

function Actions({ state }: { state: PublisherState }) {
  const { outputDir, step, work, isPublished } = state
  const position = publisherSteps.indexOf(step)
  const [back, next] = outputDir && !isPublished ? [publisherSteps[position - 1], publisherSteps[position + 1]] : []
  if (work?.taskId)
    return (
      <DialogActions>
        <QuietButton onClick={() => useEditorStore.getState().cancelTask(work.taskId!)}>Stop</QuietButton>
        <MainButton onClick={closePublisher}>Go on in the background</MainButton>
      </DialogActions>
    )
  return (
    <DialogActions>
      <QuietButton disabled={work !== null} onClick={closePublisher} sx={{ mr: back || next ? 'auto' : 0 }}>
        {isPublished ? 'Done' : 'Cancel'}
      </QuietButton>
      {back && (
        <QuietButton disabled={work !== null} onClick={() => goToStep(back)}>
          Back
        </QuietButton>
      )}
      {next && (
        <MainButton disabled={work !== null || !steps[step].isDone(state)} onClick={() => goToStep(next)}>
          {next === 'Publish' ? 'Continue to publish' : 'Next'}
        </MainButton>
      )}
    </DialogActions>
  )
}

/** Below the editor's own bar, whose menus the person needs for the cover. */
const PackCoverEditBar = ({ packName, work }: PublisherState) => (
  <Paper
    role="region"
    aria-label="Pack cover"
    elevation={6}
    sx={{
      position: 'fixed',
      top: 56,
      left: '50%',
      zIndex: 'speedDial',
      transform: 'translateX(-50%)',
      display: 'flex',
      alignItems: 'center',
      gap: 1,
      py: 0.75,
      pl: 2,
      pr: 1,
      border: '1px solid var(--accent-main)',
      whiteSpace: 'nowrap',
    }}
  >
    <Typography noWrap sx={{ maxWidth: 320 }}>
      Editing pack cover for: <b>{packName}</b>
    </Typography>
    <Button
      size="small"
      color="inherit"
      disabled={work !== null}
      onClick={() => void endCoverEditing({ keepsEdits: false })}
    >
      Cancel
    </Button>
    <MainButton
      size="small"

      disabled={work !== null}
      onClick={() => void endCoverEditing({ keepsEdits: true })}
    >
      {work ? 'Saving...' : 'Done editing'}
    </MainButton>
  </Paper>
)

/** From a handful of video files to a pack of motions in the maker's catalogue. */
export function VideoPackPublisher() {
  const state = usePublisher()
  const { outputDir, error } = state
  if (state.coverBeforeEditing) return <PackCoverEditBar {...state} />
  // Only "Cancel" forgets the pack: a stray key must not cost the list of clips.
  const hide = () => usePublisher.setState({ isOpen: false })
  return (
    <DialogFrame
      title="Publish Video Pack"
      ignoresBackdrop
      onClose={hide}
      maxWidth={outputDir ? 'md' : 'xs'}
      contentSx={{
        display: 'grid',
        gridTemplateColumns: 'minmax(0, 1fr)',
        alignContent: 'start',
        gap: 2,
        ...(outputDir && { height: 420 }),
      }}
    >
      {outputDir ? <CurrentStep state={state} /> : <ChoosePack />}
      {error && <Alert severity="error">{error}</Alert>}
      <Actions state={state} />
    </DialogFrame>
  )
}
