import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { counted } from '../../services/app/amountTexts.ts'
import { scanVideoPackOutputs, type ScanResult } from '../../services/packs/video/encodeVideoPack.ts'
import { WorkProgress } from '../WorkProgress.tsx'
import { MainButton } from '../../ui/dialogs/buttons.tsx'
import { currentPlan, processVideos, skipToCover } from './publisherActions.ts'
import { usePublisher } from './publisherState.ts'

const start = () => void processVideos('Resolving project folder...')

function Resume({ scan: { complete, found, missing } }: { scan: ScanResult }) {
  const rest = complete ? ' — full pack already encoded.' : `, ${missing.length} still to generate.`
  return (
    <>
      <Alert
        severity={complete ? 'success' : 'info'}
      >{`Found ${counted(found.length, 'existing file')} in this project folder${rest}`}</Alert>
      <Box sx={{ display: 'flex', gap: 1 }}>
        {complete && <MainButton onClick={() => void skipToCover()}>Skip to Cover</MainButton>}
        <Button variant={complete ? 'outlined' : 'contained'} onClick={() => void processVideos('Resuming…')}>
          {complete ? 'Re-run Missing Steps' : 'Resume Processing'}
        </Button>
        <Button color="inherit" onClick={start}>
          Re-run From Scratch
        </Button>
      </Box>
      <Typography variant="caption" sx={{ color: 'text.secondary' }}>
        Resume reuses encoded videos and only regenerates missing files. Re-run from scratch still skips work whose
        output is already valid on disk; delete the project folder if you truly want a clean rebuild.
      </Typography>
    </>
  )
}

/** Looks at the folder each time it is shown: a run that failed has left its outputs there. */
function BeforeRun({ count }: { count: number }) {
  const [scan, setScan] = useState<ScanResult | null | 'checking'>('checking')
  useEffect(() => {
    const hasRendition = ({ found }: ScanResult) => found.some((path) => /^exports\/(HD|4K)\//.test(path))
    scanVideoPackOutputs(currentPlan()).then(
      (result) => setScan(hasRendition(result) ? result : null),
      (error: unknown) => (console.warn('[VideoPackPublisher] Resume scan failed:', error), setScan(null)),
    )
  }, [])
  if (scan === 'checking') return <WorkProgress text="Checking for existing outputs…" />
  if (scan) return <Resume scan={scan} />
  return (
    <>
      <Typography>{`Ready to process ${counted(count, 'video')}.`}</Typography>
      <MainButton onClick={start} sx={{ justifySelf: 'start' }}>
        Start Processing
      </MainButton>
    </>
  )
}

export function VideoProcessStep() {
  const { videos, processResult, work } = usePublisher()
  if (work) return <WorkProgress {...work} />
  if (!processResult) return <BeforeRun count={videos.length} />
  return (
    <Alert severity="success">{`Successfully processed ${counted(videos.length, 'video')}. Ready to design cover.`}</Alert>
  )
}
