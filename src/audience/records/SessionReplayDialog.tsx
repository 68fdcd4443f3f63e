import CircularProgress from '@mui/material/CircularProgress'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemText from '@mui/material/ListItemText'
import { useCallback, useState } from 'react'
import { getReplay, listSessions } from '../../services/orvane/client/index.ts'
import { QuietButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { Problem, Quiet, useReading } from '../panels/parts.tsx'
import { ovEnsureToken, serviceAccess, sessionAccess } from '../session/access.ts'
import { dateAndTime, dotted, lengthOf } from './SessionRecordsDialog.tsx'
import { SessionReplayPlayer } from './SessionReplayPlayer.tsx'

async function connect(): Promise<void> {
  if (!(await ovEnsureToken({ isQuiet: true }))) throw new Error('Not connected to Orvane')
}
const readSessions = async () =>
  (await connect().then(() => listSessions(serviceAccess()))).sessions.toSorted((a, b) => b.createdAt - a.createdAt)
const Waiting = ({ error }: { error: string | undefined }) =>
  error ? <Problem>{error}</Problem> : <CircularProgress aria-label="Loading" size={24} />

function PastSessionsList({ onPick }: { onPick: (sessionId: string) => void }) {
  const { value: sessions, error } = useReading(readSessions)
  if (!sessions) return <Waiting error={error} />
  if (!sessions.length) return <Quiet>No past sessions yet.</Quiet>
  return sessions.map((session) => (
    <ListItemButton key={session.id} data-testid="past-session" onClick={() => onPick(session.id)}>
      <ListItemText
        primary={dotted(session.shortCode, session.name)}
        secondary={dotted(dateAndTime(session.createdAt), session.status, lengthOf(session))}
      />
    </ListItemButton>
  ))
}

function Replay({ sessionId }: { sessionId: string }) {
  const { value: replay, error } = useReading(useCallback(() => getReplay(sessionAccess(sessionId)), [sessionId]))
  return replay ? <SessionReplayPlayer replay={replay} /> : <Waiting error={error} />
}

/** The account's sessions as the service kept them. */
export function SessionReplayDialog({ onClose }: { onClose: () => void }) {
  const [sessionId, setSessionId] = useState<string | null>(null)
  const back = sessionId && <QuietButton onClick={() => setSessionId(null)}>Back to sessions</QuietButton>
  return (
    <DialogFrame
      title={sessionId ? 'Session Replay' : 'Past Sessions'}
      beside={back}
      maxWidth={sessionId ? 'lg' : 'sm'}
      onClose={onClose}
    >
      {sessionId ? <Replay sessionId={sessionId} /> : <PastSessionsList onPick={setSessionId} />}
    </DialogFrame>
  )
}
