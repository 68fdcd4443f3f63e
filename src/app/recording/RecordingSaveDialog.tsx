import Link from '@mui/material/Link'
import Typography from '@mui/material/Typography'
import { download } from '../../services/app/download.ts'
import { openWebAddress } from '../../services/app/openWebAddress.ts'
import { openBugReport } from '../../ui/errors/reportRequest.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { readLastBugReport } from './lastBugReport.ts'
import type { RecordingResult } from './SessionRecorder.ts'

/** A recording as a bug report takes it along. */
export interface AttachedRecording {
  filename: string
  zipPath: string
  sizeBytes: number
  digest: object | null
  machineClass: string | null
}
const attachmentOf = (bundle: RecordingResult): AttachedRecording | null =>
  bundle.kind === 'file'
    ? {
        filename: bundle.filename,
        zipPath: bundle.zipPath,
        sizeBytes: bundle.sizeBytes,
        digest: bundle.digest?.recording ?? null,
        machineClass: bundle.digest?.machineClass ?? null,
      }
    : null

function describe(bundle: RecordingResult): string {
  const { traceEventCount, replayEventCount, meta } = bundle
  const bytes = bundle.kind === 'file' ? bundle.sizeBytes : bundle.blob.size
  const folder = bundle.kind === 'file' && bundle.savedDir ? ` · saved to ${bundle.savedDir}` : ''
  const [seconds, megabytes] = [meta.durationMs / 1000, bytes / 1024 / 1024].map((value) => value.toFixed(1))
  return `${traceEventCount} custom events · ${replayEventCount} interaction events · ${seconds}s · ${megabytes} MB${folder}`
}

export function RecordingSaveDialog({ bundle, onClose }: { bundle: RecordingResult; onClose: () => void }) {
  const last = readLastBugReport()
  const isFile = bundle.kind === 'file'
  const save = () => {
    if (isFile) void globalThis.desktopAPI?.showItemInFolder(bundle.zipPath)
    else download(bundle.blob, bundle.filename)
  }
  const closeAfter = (act: () => void) => () => {
    act()
    onClose()
  }
  const discard = () => {
    if (isFile) globalThis.desktopAPI?.recording.spoolDiscard({ zipPath: bundle.zipPath }).catch(() => {})
  }
  const attach = () => {
    if (!isFile) save()
    openBugReport({ recordingFilename: bundle.filename, recording: attachmentOf(bundle) })
  }
  return (
    <DialogFrame
      title="Recording ready"
      onClose={onClose}
      maxWidth="sm"
      actions={
        <>
          <QuietButton onClick={closeAfter(discard)}>Discard</QuietButton>
          <QuietButton onClick={closeAfter(save)}>{isFile ? 'Show in Finder' : 'Save .zip'}</QuietButton>
          <MainButton onClick={closeAfter(attach)}>Save & Attach to bug report</MainButton>
        </>
      }
    >
      <Typography sx={{ overflowWrap: 'anywhere' }}>{describe(bundle)}</Typography>
      {last && (
        <Typography variant="body2" sx={{ mt: 1.5, color: 'text.secondary' }}>
          {'Last report: '}
          <Link component="button" onClick={() => openWebAddress(last.issueUrl)}>{`#${last.issueNumber}`}</Link>
          {last.recordingUploaded && ' (recording received)'}
        </Typography>
      )}
    </DialogFrame>
  )
}
