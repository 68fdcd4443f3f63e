import FolderOutlined from '@mui/icons-material/FolderOutlined'
import Alert from '@mui/material/Alert'
import AlertTitle from '@mui/material/AlertTitle'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { Card, Row } from '../settings/parts.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { readSetupAssistantState } from './setupState.ts'
import { StepButtons } from './StepButtons.tsx'
import { setupSteps, type StepProps } from './steps.ts'
import { isRestartPending } from './permissionRequests.ts'
import { StepHeading } from './stepParts.tsx'

function RestartBox() {
  const [isRestarting, setRestarting] = useState(false)
  const restart = () => {
    setRestarting(true)
    globalThis.desktopAPI!.permissions.relaunch().catch(() => setRestarting(false))
  }
  return (
    <Alert severity="warning" sx={{ mt: 2 }}>
      <AlertTitle>Restart to finish enabling Screen Recording</AlertTitle>
      Until you restart, recording your screen from the Help menu will fail with a stale-permission message — it needs a
      fresh launch to pick up the grant.
      <Button
        variant="outlined"
        color="inherit"
        loading={isRestarting}
        onClick={restart}
        sx={{ display: 'flex', mt: 1 }}
      >
        Restart Hesk Editor to apply Screen Recording
      </Button>
    </Alert>
  )
}

export function ReadyStep({ onNext, onBack }: StepProps) {
  const [path, setPath] = useState('')
  useEffect(() => {
    void getWorkspaceRoot().then(setPath)
  }, [])
  const { skipped } = readSetupAssistantState()
  const left = setupSteps.filter(({ id }) => id !== 'ready' && skipped.includes(id))
  return (
    <>
      <StepHeading title="You're all set!">Your library folder has been created and is ready to use.</StepHeading>
      <Card>
        <Row
          icon={<FolderOutlined />}
          title="Library Location"
          text={`.../${path.split(/[\\/]/).filter(Boolean).slice(-2).join('/')}`}
        />
      </Card>
      {left.length > 0 && (
        <Typography sx={{ mt: 2 }}>
          {`You skipped ${left.map(({ label }) => label).join(' and ')} — pick up where you left off any time from Help ▸ Setup Assistant.`}
        </Typography>
      )}
      {isRestartPending() && <RestartBox />}
      <StepButtons>
        <QuietButton onClick={onBack}>Back</QuietButton>
        <MainButton autoFocus onClick={onNext}>
          Get Started
        </MainButton>
      </StepButtons>
    </>
  )
}
