import Alert from '@mui/material/Alert'
import Checkbox from '@mui/material/Checkbox'
import CircularProgress from '@mui/material/CircularProgress'
import FormControlLabel from '@mui/material/FormControlLabel'
import ListItemText from '@mui/material/ListItemText'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { counted } from '../../services/app/amountTexts.ts'
import { errorText } from '../../services/app/errorText.ts'
import { summarizeShareContents, type ShareSummary } from '../../services/packs/submission/projectContents.ts'
import type { ProvenanceOptions } from '../../services/projectFolder/packages/shareFields.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'

const choices = {
  keepDerivedFrom: [
    'Include the source-document link',
    'Lets a co-worker in your church regenerate these slides from the source doc. Another church that receives this share will be able to see which document it came from — not its contents.',
  ],
  keepScript: [
    'Include your teaching script',
    'The recipient gets your full manuscript alongside the deck, not just the slides.',
  ],
}

function describeIncluded({ slideCount, imageCount, fontCount, videoCount }: ShareSummary): string {
  const parts = [counted(slideCount, 'slide'), counted(imageCount, 'image'), counted(fontCount, 'font')]
  return `This share includes: ${[...parts, ...(videoCount ? [counted(videoCount, 'video')] : [])].join(', ')}.`
}
function describeLeftOut({ linkedDocuments: titles, hasScript }: ShareSummary): string | null {
  const documents = titles.length > 0 && `${counted(titles.length, 'linked Google Doc')} (${titles.join(', ')})`
  const parts = [documents, hasScript && 'your full teaching script'].filter(Boolean)
  return parts.length ? `It does not include: ${parts.join(', or ')}.` : null
}

interface Props {
  service: ProjectService
  cloudBackendActive: boolean
  onCancel: () => void
  onConfirm: (provenance: ProvenanceOptions) => void
}
export function ShareReviewDialog({ service, cloudBackendActive, onCancel, onConfirm }: Props) {
  const [summary, setSummary] = useState<ShareSummary | null>(null)
  const [failure, setFailure] = useState<string | null>(null)
  const [kept, setKept] = useState({ keepDerivedFrom: false, keepScript: false })
  useEffect(() => {
    const read = async () => summarizeShareContents(service.getScopedBackend(), (await service.loadProject())!)
    read().then(setSummary, (error: unknown) => setFailure(errorText(error)))
  }, [service])
  const choice = (name: keyof typeof choices) => (
    <FormControlLabel
      sx={{ alignItems: 'start' }}
      control={
        <Checkbox
          size="small"
          checked={kept[name]}
          onChange={(_event, isKept) => setKept({ ...kept, [name]: isKept })}
        />
      }
      label={<ListItemText primary={choices[name][0]} secondary={choices[name][1]} sx={{ mt: 1 }} />}
    />
  )
  return (
    <DialogFrame
      title="Review before sharing"
      onClose={onCancel}
      contentSx={{ display: 'grid', gap: 1 }}
      actions={
        <>
          <QuietButton onClick={onCancel}>Cancel</QuietButton>
          <MainButton disabled={!summary} onClick={() => onConfirm(kept)}>
            Share
          </MainButton>
        </>
      }
    >
      {failure && <Alert severity="error">{failure}</Alert>}
      {summary ? (
        <Typography>{describeIncluded(summary)}</Typography>
      ) : (
        !failure && <CircularProgress size={24} aria-label="Reading the project" />
      )}
      {summary && describeLeftOut(summary) && <Typography>{describeLeftOut(summary)}</Typography>}
      {Boolean(summary?.linkedDocuments.length) && choice('keepDerivedFrom')}
      {summary?.hasScript && choice('keepScript')}
      {cloudBackendActive && (
        <Alert severity="info">
          This project stores files in a connected cloud folder, so every save already uploads there — this review only
          covers what leaves via this share, not that ongoing sync.
        </Alert>
      )}
    </DialogFrame>
  )
}
