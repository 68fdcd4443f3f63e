import Alert from '@mui/material/Alert'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import Table from '@mui/material/Table'
import TableBody from '@mui/material/TableBody'
import TableCell from '@mui/material/TableCell'
import TableHead from '@mui/material/TableHead'
import TableRow from '@mui/material/TableRow'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { counted, formatElapsed, formatSize } from '../../services/app/amountTexts.ts'
import type { VideoEntry } from '../../services/packs/video/videoPackLayout.ts'
import { changePack, chooseVideos } from './publisherActions.ts'
import { usePublisher } from './publisherState.ts'

const columns = ['Filename', 'Resolution', 'Codec', 'Duration', 'Size', 'Variant', 'Action', '']

function ClipRow({ clip, remove }: { clip: VideoEntry; remove: () => void }) {
  const { filename, sourcePath, probe, variant, needsTranscode } = clip
  const facts = [
    probe.codec,
    probe.duration && formatElapsed(probe.duration * 1000),
    probe.size && formatSize(probe.size),
  ]
  return (
    <TableRow>
      <TableCell title={filename} sx={{ width: '100%', maxWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis' }}>
        {filename}
      </TableCell>
      <TableCell>{`${probe.width}x${probe.height}`}</TableCell>
      {facts.map((fact, column) => (
        <TableCell key={column}>{fact || '—'}</TableCell>
      ))}
      <TableCell>
        <Chip size="small" label={variant ?? 'Below HD'} color={variant ? 'default' : 'warning'} />
      </TableCell>
      <TableCell>
        <Chip
          size="small"
          variant="outlined"
          label={!sourcePath ? 'From last run' : needsTranscode ? 'Transcode' : 'Pass-through'}
        />
      </TableCell>
      <TableCell>
        <Button size="small" color="inherit" aria-label={`Remove ${filename}`} onClick={remove}>
          Remove
        </Button>
      </TableCell>
    </TableRow>
  )
}

export function VideoImportStep() {
  const { videos, work } = usePublisher()
  const [loaded] = useState(videos.length)
  return (
    <>
      <Typography sx={{ color: 'text.secondary' }}>
        Select one or more video files to include in the pack. Each file will be probed for metadata.
      </Typography>
      {loaded > 0 && (
        <Alert severity="info">{`${counted(loaded, 'video')} loaded from project assets. You can add more with the button below.`}</Alert>
      )}
      <Button
        variant="outlined"
        disabled={work !== null}
        onClick={() => void chooseVideos()}
        sx={{ justifySelf: 'start' }}
      >
        {work ? work.text : 'Choose Video Files'}
      </Button>
      {videos.some(({ variant }) => !variant) && (
        <Alert severity="warning">Clips below HD can&apos;t be part of a pack. Remove them to go on.</Alert>
      )}
      {videos.length > 0 && (
        <Table size="small" sx={{ '& th, & td': { px: 1, whiteSpace: 'nowrap', borderColor: 'divider' } }}>
          <TableHead>
            <TableRow>
              {columns.map((name) => (
                <TableCell key={name}>{name}</TableCell>
              ))}
            </TableRow>
          </TableHead>
          <TableBody>
            {videos.map((clip) => (
              <ClipRow
                key={clip.index}
                clip={clip}
                remove={() => changePack({ videos: videos.filter((one) => one !== clip) })}
              />
            ))}
          </TableBody>
        </Table>
      )}
    </>
  )
}
