import Alert from '@mui/material/Alert'
import AlertTitle from '@mui/material/AlertTitle'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import { counted } from '../../services/app/amountTexts.ts'
import { openWebAddress } from '../../services/app/openWebAddress.ts'
import { addressOfKey } from '../../services/site/siteManifest.ts'
import type { PublishResult } from '../publish/publishSite.ts'
import { sweepOlderFiles, useSitePublishing } from './sitePublishing.ts'

const row = { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: 1, mt: 1 }
const Lines = ({ lines }: { lines: readonly string[] }) => (
  <Box component="ul" sx={{ m: 0, pl: 2.25, overflowWrap: 'anywhere' }}>
    {lines.map((line, index) => (
      <li key={index}>{line}</li>
    ))}
  </Box>
)

function SweepNotice({ keys }: { keys: readonly string[] }) {
  const sweep = useSitePublishing((state) => state.sweep)
  const files = counted(keys.length, 'older file')
  if (sweep === 'running')
    return (
      <Box sx={row}>
        <CircularProgress aria-hidden size={14} />
        Sweeping…
      </Box>
    )
  if (!sweep)
    return (
      <Box sx={row}>
        {`${files} can be swept.`}
        <Button size="small" variant="outlined" onClick={() => void sweepOlderFiles(keys)}>{`Sweep ${files}`}</Button>
      </Box>
    )
  if (sweep.isForbidden) return <Box sx={row}>{`${files} can be swept — ask a staff account to sweep.`}</Box>
  if (!sweep.ok)
    return (
      <Box
        sx={{ ...row, color: 'warning.main' }}
      >{`Sweep failed — ${sweep.error?.replace(/\.$/, '') || 'unknown error'}.`}</Box>
    )
  const kept = sweep.refused.length ? ` · ${sweep.refused.length} kept (still referenced)` : ''
  return (
    <Box
      sx={row}
    >{`Swept ${counted(sweep.deleted, 'file')}${kept}${sweep.invalidationId ? ' · CDN invalidated' : ''}`}</Box>
  )
}

interface Props {
  result: PublishResult
  dryRun: boolean
  onOpenInBrowse: () => void
}
function Summary({ result, dryRun, onOpenInBrowse }: Props) {
  const { ok, counts, manifest, supersededS3Keys: older, elapsedMs } = result
  return (
    <Alert severity={ok && !dryRun ? 'success' : 'info'}>
      <AlertTitle>{dryRun ? 'What would publish' : ok ? 'Published' : 'Stopped'}</AlertTitle>
      <div>{`${counted(counts.packs, 'pack')} · ${counts.rendered} to render · ${counts.skipped} unchanged`}</div>
      <div>
        {[counted(counts.components, 'component'), counted(counts.tiles, 'tile'), counted(counts.pages, 'page')].join(
          ' · ',
        )}
      </div>
      {dryRun && <Lines lines={result.plan} />}
      {manifest && (
        <>
          <div>{`${counted(counts.uploads, 'file')} uploaded in ${(elapsedMs / 1000).toFixed(1)}s · site.json written last`}</div>
          <Box sx={row}>
            <Button
              size="small"
              variant="outlined"
              onClick={() => openWebAddress(addressOfKey(manifest.base, 'index.html'))}
            >
              View site
            </Button>
            <Button size="small" variant="outlined" onClick={onOpenInBrowse}>
              Open in Browse
            </Button>
          </Box>
          {older.length > 0 && <SweepNotice keys={older} />}
        </>
      )}
    </Alert>
  )
}

export function PublishResultView(props: Props) {
  const { refusals, failedRows, notes } = props.result
  return (
    <>
      {refusals.length > 0 && (
        <Alert severity="error">
          <AlertTitle>Nothing was published.</AlertTitle>
          <Lines lines={refusals} />
        </Alert>
      )}
      {failedRows.length > 0 && (
        <Alert severity="warning">
          <AlertTitle>The site was left on its previous version — site.json was not written.</AlertTitle>
          <Lines lines={failedRows} />
        </Alert>
      )}
      {!refusals.length && <Summary {...props} />}
      {notes.length > 0 && (
        <Box sx={{ color: 'text.secondary', fontSize: 12 }}>
          <Lines lines={notes} />
        </Box>
      )}
    </>
  )
}
