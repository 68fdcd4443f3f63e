import WarningAmber from '@mui/icons-material/WarningAmber'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { jsonValuesEqual } from '../../model/equality.ts'
import { counted } from '../../services/app/amountTexts.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { SiteBuild } from '../curation/siteApi.ts'
import {
  bootstrap,
  dismissJob,
  isJobRunning,
  normalizeCuration,
  publish,
  reloadPublished,
  resetToPublished,
  useWebsiteStore,
} from '../curation/useWebsiteStore.ts'
import { conflictNotice, jobStatusText } from './buildTexts.ts'
import { line } from './paneParts.tsx'
import { HistoryDialog, PreviewLink, PublishConfirmDialog, RollbackConfirmDialog } from './PublishDialogs.tsx'
import { saveCurationFile } from './saveCurationFile.ts'

const staleHint = 'The catalog data behind the last build was more than 48 hours old. Republish once it refreshes.'
const told = (work: Promise<unknown>) => void work.catch((error: unknown) => toastService.error(errorText(error)))

function Status({ isEdited }: { isEdited: boolean }) {
  const { load, job, conflict, publishedIsDefault, warnings, staleData } = useWebsiteStore()
  const start = publishedIsDefault ? 'Starting from the site as it is today' : 'Starting from the published curation'
  const atRest = [start, isEdited && 'edited', warnings.length > 0 && counted(warnings.length, 'warning')].filter(
    Boolean,
  )
  const text = job ? jobStatusText(job) : conflict ? conflictNotice : load === 'ready' ? atRest.join(' · ') : ''
  const isWarning = job ? job.phase === 'failed' || job.phase === 'timeout' : conflict
  return (
    <>
      <Typography
        role="status"
        variant="body2"
        title={text}
        sx={{
          color: isWarning ? 'warning.main' : 'text.secondary',
          lineHeight: 1.25,
          maxHeight: '2.5em',
          overflow: 'hidden',
        }}
      >
        {text}
      </Typography>
      {conflict && (
        <Button size="small" onClick={() => told(reloadPublished())}>
          Reload
        </Button>
      )}
      {job?.kind === 'preview' && job.phase === 'done' && job.buildId && <PreviewLink buildId={job.buildId} />}
      {job && !isJobRunning(job) && (
        <Button size="small" color="inherit" onClick={dismissJob}>
          Dismiss
        </Button>
      )}
      {staleData && (
        <Box title={staleHint} sx={{ ...line, gap: 0.5, color: 'warning.main', fontSize: 12 }}>
          <WarningAmber sx={{ fontSize: 16 }} />
          Catalog data is out of date
        </Box>
      )}
    </>
  )
}

export function WebsiteTopBar() {
  const { load, draft, published, siteData, job } = useWebsiteStore()
  const [dialog, setDialog] = useState<'publish' | 'history' | SiteBuild | null>(null)
  useEffect(() => void (useWebsiteStore.getState().load === 'idle' && bootstrap()), [])
  const isReady = load === 'ready' && draft !== null && siteData !== null
  const isEdited = isReady && !jsonValuesEqual(draft, published)
  const isFree = isReady && !isJobRunning(job)
  const close = () => setDialog(null)
  const quiet = { size: 'small', color: 'inherit' } as const
  return (
    <Box sx={{ ...line, height: '100%', px: 2, '& button': { flex: 'none' } }}>
      <Typography component="h1" sx={{ mr: 1, fontWeight: 600 }}>
        Website
      </Typography>
      <Status isEdited={isEdited} />
      <Button {...quiet} disabled={!isEdited} onClick={resetToPublished} sx={{ ml: 'auto' }}>
        Reset to published
      </Button>
      <Button
        {...quiet}
        disabled={!isReady}
        onClick={() => told(saveCurationFile(normalizeCuration(draft, siteData!).curation))}
      >
        Export curation.json
      </Button>
      <Button {...quiet} disabled={!isFree} onClick={() => setDialog('history')}>
        History
      </Button>
      <Button size="small" variant="outlined" disabled={!isFree} onClick={() => void publish(true)}>
        Preview
      </Button>
      <Button size="small" variant="contained" disabled={!isFree} onClick={() => setDialog('publish')}>
        Publish
      </Button>
      {dialog === 'publish' && <PublishConfirmDialog onClose={close} />}
      {dialog === 'history' && <HistoryDialog onClose={close} onRollback={setDialog} />}
      {dialog && typeof dialog === 'object' && (
        <RollbackConfirmDialog build={dialog} isEdited={isEdited} onClose={close} />
      )}
    </Box>
  )
}
