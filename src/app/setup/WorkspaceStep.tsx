import FolderOutlined from '@mui/icons-material/FolderOutlined'
import Alert from '@mui/material/Alert'
import Button from '@mui/material/Button'
import { useEffect, useState } from 'react'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { Card, Row } from '../settings/parts.tsx'
import { pickWorkspaceFolder } from '../../projects/workspace/pickWorkspaceFolder.ts'
import { setUpWorkspace } from '../../projects/workspace/setUpWorkspace.ts'
import { MainButton } from '../../ui/dialogs/buttons.tsx'
import { StepButtons } from './StepButtons.tsx'
import type { StepProps } from './steps.ts'
import { StepHeading } from './stepParts.tsx'

/** The folder that everything goes into. */
export function WorkspaceStep({ onNext, isBusy, setBusy }: StepProps) {
  const [path, setPath] = useState('')
  const [problem, setProblem] = useState('')
  useEffect(() => {
    void getWorkspaceRoot().then(setPath)
  }, [])
  const choose = async () => setPath((await pickWorkspaceFolder(path)) ?? path)
  const next = async () => {
    setBusy(true)
    setProblem('')
    const failure = await setUpWorkspace(path)
    setBusy(false)
    if (failure) setProblem(failure)
    else onNext()
  }
  return (
    <>
      <StepHeading title="Where should your work live?">
        One folder holds your projects, library, themes and settings. A folder that is backed up or shared is a good
        choice.
      </StepHeading>
      <Card>
        <Row icon={<FolderOutlined />} title="Workspace folder" text={path}>
          <Button color="inherit" disabled={isBusy} onClick={() => void choose()}>
            Change…
          </Button>
        </Row>
      </Card>
      {problem && (
        <Alert severity="error" sx={{ mt: 2 }}>
          {problem}
        </Alert>
      )}
      <StepButtons>
        <MainButton disabled={isBusy || !path} onClick={() => void next()}>
          {isBusy ? 'Setting up…' : 'Continue'}
        </MainButton>
      </StepButtons>
    </>
  )
}
