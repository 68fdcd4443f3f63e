import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Checkbox from '@mui/material/Checkbox'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import FormControlLabel from '@mui/material/FormControlLabel'
import LinearProgress from '@mui/material/LinearProgress'
import Link from '@mui/material/Link'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState, type SubmitEvent } from 'react'
import { openWebAddress } from '../../services/app/openWebAddress.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { fileBugReport, type FilingResult } from './fileBugReport.ts'
import type { AttachedRecording } from './RecordingSaveDialog.tsx'
import { takeDecklinkDiagnostics } from './diagnostics.ts'
import { useLatestAnswer } from '../../services/app/useLatestAnswer.ts'

export interface BugReportRequest {
  recordingFilename: string | null
  recording: AttachedRecording | null
  decklinkDestinationId: string | null
  screenshot: string | null
}

function Filed({ result, onClose }: { result: FilingResult; onClose: () => void }) {
  const { issueNumber, issueUrl, recordingUploaded, uploadError, diagnosticsUploaded, diagnosticsUploadError } = result
  const sent = [recordingUploaded && 'the recording', diagnosticsUploaded && "the output's diagnostics"].filter(Boolean)
  return (
    <>
      <DialogContent>
        <Typography>
          Thank you. Your report was sent
          {issueUrl && (
            <>
              {' as '}
              <Link component="button" onClick={() => openWebAddress(issueUrl)}>{`#${issueNumber}`}</Link>
            </>
          )}
          {sent.length ? `, with ${sent.join(' and ')}.` : '.'}
        </Typography>
        {uploadError && (
          <Alert severity="warning" sx={{ mt: 2 }}>{`The recording could not be sent: ${uploadError}`}</Alert>
        )}
        {diagnosticsUploadError && (
          <Alert
            severity="warning"
            sx={{ mt: 2 }}
          >{`The diagnostics could not be sent: ${diagnosticsUploadError}`}</Alert>
        )}
      </DialogContent>
      <DialogActions>
        <MainButton autoFocus onClick={onClose}>
          Close
        </MainButton>
      </DialogActions>
    </>
  )
}

interface CheckProps {
  label: string
  isOn: boolean
  set: (isOn: boolean) => void
}
const Check = ({ label, isOn, set }: CheckProps) => (
  <FormControlLabel
    label={label}
    control={<Checkbox size="small" checked={isOn} onChange={({ target }) => set(target.checked)} />}
  />
)

interface ReportFormProps {
  request: BugReportRequest
  message: string
  setMessage: (message: string) => void
  onFiled: (result: FilingResult) => void
  onClose: () => void
}
function ReportForm({ request, message, setMessage, onFiled, onClose }: ReportFormProps) {
  const { recordingFilename, recording, screenshot } = request
  // Taken at once: the card remembers only its last moments.
  const timings = useLatestAnswer(request, (asked) => takeDecklinkDiagnostics(asked.decklinkDestinationId)).answer
  const [hasTimings, setHasTimings] = useState(true)
  const [hasPicture, setHasPicture] = useState(screenshot !== null)
  const [uploadsRecording, setUploadsRecording] = useState(recording !== null)
  const [sending, setSending] = useState<{ percent: number | null } | null>(null)
  const [problem, setProblem] = useState<string | null>(null)
  const send = async (event: SubmitEvent) => {
    event.preventDefault()
    setProblem(null)
    setSending({ percent: null })
    try {
      const onUpload = (percent: number) => setSending({ percent })
      const screenshotDataUrl = hasPicture ? screenshot : null
      const diagnostics = hasTimings ? timings : null
      onFiled(
        await fileBugReport({
          message: message.trim(),
          screenshotDataUrl,
          recording,
          uploadsRecording,
          diagnostics,
          onUpload,
        }),
      )
    } catch (error) {
      setProblem((error instanceof Error && error.message) || 'Send failed — please try again')
      setSending(null)
    }
  }
  const sizeMb = recording && (recording.sizeBytes / 1024 / 1024).toFixed(1)
  return (
    <form onSubmit={(event) => void send(event)}>
      <DialogContent sx={{ display: 'grid', gap: 1.5 }}>
        <TextField
          autoFocus
          fullWidth
          multiline
          minRows={4}
          maxRows={10}
          label="What went wrong?"
          placeholder="What did you do, what did you expect, and what happened instead?"
          value={message}
          disabled={sending !== null}
          slotProps={{ inputLabel: { shrink: true } }}
          onChange={({ target }) => setMessage(target.value)}
        />
        {screenshot && (
          <Box sx={{ display: 'flex', alignItems: 'center', gap: 2 }}>
            <Box
              component="img"
              src={screenshot}
              alt="The window as it was"
              sx={{ width: 140, borderRadius: 'var(--radius-sm)', opacity: hasPicture ? 1 : 0.3 }}
            />
            <Check label="Send this picture of the window" isOn={hasPicture} set={setHasPicture} />
          </Box>
        )}
        {recording && (
          <Check label={`Send the recording (${sizeMb} MB)`} isOn={uploadsRecording} set={setUploadsRecording} />
        )}
        {timings && <Check label="Send the DeckLink output's diagnostics" isOn={hasTimings} set={setHasTimings} />}
        {recordingFilename && !recording && (
          <Typography>{`Please attach ${recordingFilename} to the report.`}</Typography>
        )}
        <Typography variant="caption" sx={{ color: 'text.secondary' }}>
          The names of your last commands, the version and the kind of computer are sent along.
        </Typography>
        {problem && <Alert severity="error">{problem}</Alert>}
        {sending && (
          <LinearProgress
            aria-label="Sending"
            {...(sending.percent !== null && { variant: 'determinate', value: sending.percent })}
          />
        )}
      </DialogContent>
      <DialogActions>
        <QuietButton disabled={sending !== null} onClick={onClose}>
          Cancel
        </QuietButton>
        <MainButton type="submit" disabled={!message.trim() || sending !== null}>
          {sending ? 'Sending…' : 'Send'}
        </MainButton>
      </DialogActions>
    </form>
  )
}

export function BugReportDialog({ request, onClose }: { request: BugReportRequest; onClose: () => void }) {
  const [result, setResult] = useState<FilingResult | null>(null)
  const [message, setMessage] = useState('')
  // A stray Escape must not take a description with it.
  const isSafeToClose = result !== null || !message.trim()
  return (
    <DialogFrame title="Report a Bug" isBare maxWidth="sm" onClose={isSafeToClose ? onClose : null}>
      {result ? (
        <Filed result={result} onClose={onClose} />
      ) : (
        <ReportForm {...{ request, message, setMessage, onClose }} onFiled={setResult} />
      )}
    </DialogFrame>
  )
}
