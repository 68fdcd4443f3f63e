import Close from '@mui/icons-material/Close'
import ErrorOutline from '@mui/icons-material/ErrorOutlineOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import IconButton from '@mui/material/IconButton'
import Paper from '@mui/material/Paper'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useEffect } from 'react'
import { RecordingSaveDialog } from './RecordingSaveDialog.tsx'
import { formatElapsed } from '../../services/app/amountTexts.ts'
import { followRecorder, toggleRecording, useRecording, type StartProblem } from './recordingState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { SystemSettingsButton } from '../../ui/notices/SystemSettingsButton.tsx'

// Over dialogs too: the problem to show may be in one.
const corner = { position: 'fixed', left: 16, bottom: 16, zIndex: 1600 } as const
const videoLostText = 'The video stopped — everything else is still recorded'
const guestsHiddenText = 'Guests are hidden while recording'

function StopButton() {
  const elapsed = useRecording((state) => formatElapsed(state.elapsedMs))
  const videoLost = useRecording((state) => state.videoLost)
  const hidesGuests = useEditorStore(({ liveGuests }) =>
    liveGuests.some(({ state }) => state === 'hidden-for-recording'),
  )
  const notice = videoLost ? videoLostText : hidesGuests ? guestsHiddenText : ''
  return (
    <Tooltip title={notice} placement="top-start">
      <ButtonBase
        aria-label={`${notice ? `${notice} · ` : 'Recording '}${elapsed} — click to stop`}
        onClick={() => void toggleRecording()}
        sx={{
          ...corner,
          justifyContent: 'flex-start',
          gap: 1,
          width: 32,
          height: 32,
          px: '9px',
          overflow: 'hidden',
          whiteSpace: 'nowrap',
          fontSize: 'var(--font-size-md)',
          fontVariantNumeric: 'tabular-nums',
          bgcolor: 'var(--bg-paper)',
          border: '1px solid var(--border-strong)',
          borderRadius: 9999,
          transition: 'width 0.2s',
          '&:hover, &:focus-visible': { width: hidesGuests ? 360 : 120 },
        }}
      >
        <Box
          aria-hidden
          sx={{
            flexShrink: 0,
            width: 12,
            height: 12,
            borderRadius: '50%',
            bgcolor: videoLost ? 'warning.main' : 'error.main',
          }}
        />
        {`${elapsed}${hidesGuests ? ` · ${guestsHiddenText}` : ''} · Stop`}
      </ButtonBase>
    </Tooltip>
  )
}

function StartProblemCard({ problem: { kind, title, body } }: { problem: StartProblem }) {
  const permissions = globalThis.desktopAPI?.permissions
  const dismiss = () => useRecording.setState({ problem: null })
  return (
    <Paper role="alert" sx={{ ...corner, width: 320, p: 2, border: '1px solid var(--border-default)' }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
        <ErrorOutline color="error" fontSize="small" />
        <Typography variant="subtitle1" sx={{ flex: 1 }}>
          {title}
        </Typography>
        <IconButton size="small" aria-label="Dismiss" onClick={dismiss}>
          <Close sx={{ fontSize: 16 }} />
        </IconButton>
      </Box>
      <Typography sx={{ my: 1, overflowWrap: 'anywhere' }}>{body}</Typography>
      {kind === 'stale' && (
        <Button size="small" variant="outlined" onClick={() => void permissions?.relaunch()}>
          Restart Hesk Editor
        </Button>
      )}
      {kind !== 'stale' && <SystemSettingsButton pane="screen" />}
    </Paper>
  )
}

/** Nothing to see until somebody records a session. */
export function RecordingControl() {
  const status = useRecording((state) => state.status)
  const problem = useRecording((state) => state.problem)
  const result = useRecording((state) => state.result)
  useEffect(followRecorder, [])
  if (status === 'recording') return <StopButton />
  if (status !== 'idle')
    return (
      <Paper role="status" sx={{ ...corner, px: 1.5, py: 0.75, borderRadius: 9999, fontSize: 'var(--font-size-md)' }}>
        {status === 'starting' ? 'Starting…' : 'Stopping…'}
      </Paper>
    )
  if (result) return <RecordingSaveDialog bundle={result} onClose={() => useRecording.setState({ result: null })} />
  return problem && <StartProblemCard problem={problem} />
}
