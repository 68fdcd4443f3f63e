import FolderOutlined from '@mui/icons-material/FolderOutlined'
import Alert from '@mui/material/Alert'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { Card, Row } from '../settings/parts.tsx'
import { pickWorkspaceFolder } from '../workspace/pickWorkspaceFolder.ts'
import { setUpWorkspace } from '../workspace/setUpWorkspace.ts'
import type { StepProps } from './steps.ts'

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
      <Typography variant="h3" component="h3">
        Where should your work live?
      </Typography>
      <Typography sx={{ mt: 0.5, mb: 2, color: 'text.secondary', textWrap: 'pretty' }}>
        One folder holds your projects, library, themes and settings. A folder that is backed up or shared is a good
        choice.
      </Typography>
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
      <Button variant="contained" disabled={isBusy || !path} onClick={() => void next()} sx={{ mt: 2.5 }}>
        {isBusy ? 'Setting up…' : 'Continue'}
      </Button>
    </>
  )
}
