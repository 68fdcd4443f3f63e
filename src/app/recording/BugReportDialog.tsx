import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import FormControlLabel from '@mui/material/FormControlLabel'
import LinearProgress from '@mui/material/LinearProgress'
import Link from '@mui/material/Link'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState, type SubmitEvent } from 'react'
import { openWebAddress } from '../../services/app/openWebAddress.ts'
import { fileBugReport, type FilingResult } from './fileBugReport.ts'
import type { AttachedRecording } from './RecordingSaveDialog.tsx'

export interface BugReportRequest {
  recordingFilename: string | null
  recording: AttachedRecording | null
  screenshot: string | null
}

function Filed({ result, onClose }: { result: FilingResult; onClose: () => void }) {
  const { issueNumber, issueUrl, recordingUploaded, uploadError } = result
  return (
    <>
      <DialogContent>
        <Typography>
          {'Thank you. Your report was sent'}
          {issueUrl && (
            <>
              {' as '}
              <Link component="button" onClick={() => openWebAddress(issueUrl)}>{`#${issueNumber}`}</Link>
            </>
          )}
          {recordingUploaded ? ', with the recording.' : '.'}
        </Typography>
        {uploadError && (
          <Alert severity="warning" sx={{ mt: 2 }}>{`The recording could not be sent: ${uploadError}`}</Alert>
        )}
      </DialogContent>
      <DialogActions>
        <Button variant="outlined" autoFocus onClick={onClose}>
          Close
        </Button>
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
  onFiled: (result: FilingResult) => void
  onClose: () => void
}
function ReportForm({ request, onFiled, onClose }: ReportFormProps) {
  const { recordingFilename, recording, screenshot } = request
  const [message, setMessage] = useState('')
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
      onFiled(
        await fileBugReport({ message: message.trim(), screenshotDataUrl, recording, uploadsRecording, onUpload }),
      )
    } catch (error) {
      setProblem((error instanceof Error && error.message) || 'Send failed — please try again')
      setSending(null)
    }
  }
  const sizeMb = recording && (recording.sizeBytes / 1024 / 1024).toFixed(1)
  return (
    <form onSubmit={(event) => void send(event)}>
      <DialogContent sx={{ display: 'grid', gap: 1.5, '&&': { pt: 1 } }}>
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
        <Button color="inherit" disabled={sending !== null} onClick={onClose}>
          Cancel
        </Button>
        <Button type="submit" variant="contained" disabled={!message.trim() || sending !== null}>
          {sending ? 'Sending…' : 'Send'}
        </Button>
      </DialogActions>
    </form>
  )
}

export function BugReportDialog({ request, onClose }: { request: BugReportRequest; onClose: () => void }) {
  const [result, setResult] = useState<FilingResult | null>(null)
  return (
    <Dialog open maxWidth="sm" fullWidth aria-labelledby="bug-report-title">
      <DialogTitle id="bug-report-title">Report a Bug</DialogTitle>
      {result ? (
        <Filed result={result} onClose={onClose} />
      ) : (
        <ReportForm request={request} onFiled={setResult} onClose={onClose} />
      )}
    </Dialog>
  )
}
