import FolderOutlined from '@mui/icons-material/FolderOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { Card, Row } from '../settings/parts.tsx'
import { readSetupAssistantState } from './setupState.ts'
import { listSteps, type StepProps } from './steps.ts'

export function ReadyStep({ onNext, onBack }: StepProps) {
  const [path, setPath] = useState('')
  useEffect(() => {
    void getWorkspaceRoot().then(setPath)
  }, [])
  const { skipped } = readSetupAssistantState()
  const left = listSteps().filter(({ id }) => id !== 'ready' && skipped.includes(id))
  return (
    <>
      <Typography variant="h3" component="h3">
        You&apos;re all set!
      </Typography>
      <Typography sx={{ mt: 0.5, mb: 2, color: 'text.secondary' }}>
        Your library folder has been created and is ready to use.
      </Typography>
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
      <Box sx={{ display: 'flex', gap: 1, mt: 2.5 }}>
        <Button color="inherit" onClick={onBack}>
          Back
        </Button>
        <Button autoFocus variant="contained" onClick={onNext}>
          Get Started
        </Button>
      </Box>
    </>
  )
}
