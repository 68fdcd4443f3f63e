import Close from '@mui/icons-material/Close'
import Alert from '@mui/material/Alert'
import Button from '@mui/material/Button'
import FormControlLabel from '@mui/material/FormControlLabel'
import IconButton from '@mui/material/IconButton'
import Paper from '@mui/material/Paper'
import Stack from '@mui/material/Stack'
import Switch from '@mui/material/Switch'
import Typography from '@mui/material/Typography'
import { useSyncExternalStore } from 'react'
import { collabStatus, setFollowEnabled, type CollabStatus } from '../../hooks/collabSession/currentSession.ts'
import { leaveCollabSession, startCollabSession } from '../../hooks/collabSession/session.ts'
import { saveBeforeLeaving } from '../../hooks/saving/leaveProject.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { CollabRole } from '../../services/collab/controlRecords.ts'
import { collabPanel } from './collabPanel.ts'
import { GuestControl, HostControl } from './ControlAccess.tsx'
import { PeerList } from './PeerList.tsx'

/** Above the canvas's own buttons. */
const place = { position: 'fixed', right: 16, bottom: 64, width: 340, maxHeight: 'calc(100vh - 128px)', zIndex: 1200 }

async function openSecondWindow(): Promise<void> {
  try {
    await globalThis.desktopAPI!.collab.openWindow()
  } catch (error) {
    toastService.error(`The second window did not open: ${error instanceof Error ? error.message : String(error)}`)
  }
}
/** What went wrong stands in the panel. */
const start = (mode: CollabRole) => startCollabSession(mode).catch(() => {})

function NoSession({ phase, error }: CollabStatus) {
  const isProjectOpen = useEditorStore((state) => state.currentProjectId !== null || state.files.length > 0)
  const isConnecting = phase === 'connecting'
  return (
    <Stack spacing={1.5}>
      <Typography variant="body2" color="text.secondary">
        Edit one project in two windows of this computer. Start the session in the window where the project is open,
        then join it from the other one.
      </Typography>
      {error && <Alert severity="error">{error}</Alert>}
      <Stack direction="row" spacing={1}>
        <Button variant="contained" disabled={isConnecting || !isProjectOpen} onClick={() => void start('host')}>
          Start Session
        </Button>
        <Button variant="outlined" disabled={isConnecting} onClick={() => void start('join')}>
          Join Session
        </Button>
      </Stack>
    </Stack>
  )
}

/** Asks first when something that a guest changed has reached nobody who saves it. */
async function leave({ mode }: CollabStatus): Promise<void> {
  if (mode === 'host' || (await saveBeforeLeaving())) leaveCollabSession()
}

function RunningSession(status: CollabStatus) {
  const isHost = status.mode === 'host'
  return (
    <Stack spacing={1.5}>
      {status.isHostMissing ? (
        <Alert severity="warning">
          The window that shares this project can’t be reached. What you change now is saved once it is back.
        </Alert>
      ) : (
        <Typography variant="body2">
          {isHost ? 'You share this project.' : 'You edit a project that another window shares. That window saves it.'}
        </Typography>
      )}
      <PeerList />
      <FormControlLabel
        control={<Switch checked={status.followEnabled} onChange={(_event, isOn) => setFollowEnabled(isOn)} />}
        label="Go where the others go"
      />
      {isHost ? <HostControl /> : <GuestControl />}
      <Button variant="outlined" color="error" onClick={() => void leave(status)}>
        {isHost ? 'End Session' : 'Leave Session'}
      </Button>
    </Stack>
  )
}

/** Starts, joins and ends a co-editing session, and shows who is in it. */
export function CollabDevPanel() {
  const status = useSyncExternalStore(collabStatus.subscribe, collabStatus.get)
  const isRunning = status.phase === 'hosting' || status.phase === 'joined'
  return (
    <Paper elevation={8} role="region" aria-labelledby="co-editing-title" sx={{ ...place, p: 2, overflow: 'auto' }}>
      <Stack direction="row" sx={{ alignItems: 'center', justifyContent: 'space-between', mb: 1 }}>
        <Typography id="co-editing-title" variant="subtitle1" component="h2">
          Co-Editing
        </Typography>
        <IconButton aria-label="Close co-editing panel" size="small" onClick={collabPanel.close}>
          <Close fontSize="small" />
        </IconButton>
      </Stack>
      {isRunning ? <RunningSession {...status} /> : <NoSession {...status} />}
      <Button size="small" sx={{ mt: 1 }} onClick={() => void openSecondWindow()}>
        Open Second Window
      </Button>
    </Paper>
  )
}
export default CollabDevPanel
