import FolderOutlined from '@mui/icons-material/FolderOutlined'
import Alert from '@mui/material/Alert'
import Button from '@mui/material/Button'
import { useEffect, useState } from 'react'
import { toastService } from '../../services/app/toastService.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { pickWorkspaceFolder } from '../../projects/workspace/pickWorkspaceFolder.ts'
import { setPendingWorkspaceRoot } from '../../projects/workspace/pendingWorkspaceRoot.ts'
import { switchWorkspaceRoot } from '../../projects/workspace/switchWorkspaceRoot.ts'
import { Card, Intro, Row } from './parts.tsx'

const shownForMs = 6000

function useWorkspace() {
  const [root, setRoot] = useState('')
  const [isBusy, setBusy] = useState(false)
  const [problem, setProblem] = useState('')
  /** Can't be used while something is live, but from the next start on. */
  const [refusedPath, setRefusedPath] = useState<string | null>(null)
  useEffect(() => {
    void getWorkspaceRoot().then(setRoot)
  }, [])
  const switchTo = async (path: string) => {
    const answer = await switchWorkspaceRoot(path)
    if (!answer.ok) {
      setProblem(answer.reason)
      setRefusedPath(path)
      return
    }
    setRoot(answer.root)
    toastService.success(`Workspace is now ${answer.root}`, shownForMs)
  }
  const change = async () => {
    const path = await pickWorkspaceFolder(root)
    if (!path || path === root) return
    setBusy(true)
    setProblem('')
    setRefusedPath(null)
    await switchTo(path).catch((error: unknown) =>
      setProblem((error instanceof Error && error.message) || 'Failed to change the workspace folder'),
    )
    setBusy(false)
  }
  const changeLater = () => {
    setPendingWorkspaceRoot(refusedPath!)
    setProblem('')
    setRefusedPath(null)
    toastService.info('The editor moves to that folder when it starts the next time.', shownForMs)
  }
  return { root, isBusy, problem, refusedPath, change, changeLater }
}

export function StoragePanel() {
  const { root, isBusy, problem, refusedPath, change, changeLater } = useWorkspace()
  return (
    <>
      <Intro>The one folder that holds your projects, library, themes and settings.</Intro>
      <Card>
        <Row icon={<FolderOutlined />} title="Workspace folder" text={root}>
          <Button color="inherit" onClick={() => void globalThis.desktopAPI?.showItemInFolder(root)}>
            Show
          </Button>
          <Button variant="outlined" disabled={isBusy} onClick={() => void change()}>
            {isBusy ? 'Changing…' : 'Change…'}
          </Button>
        </Row>
      </Card>
      {problem && (
        <Alert
          severity="error"
          sx={{ mt: 2 }}
          action={
            refusedPath && (
              <Button color="inherit" size="small" onClick={changeLater}>
                Change at the next start
              </Button>
            )
          }
        >
          {problem}
        </Alert>
      )}
    </>
  )
}
