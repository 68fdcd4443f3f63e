import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import Alert from '@mui/material/Alert'
import LinearProgress from '@mui/material/LinearProgress'
import Typography from '@mui/material/Typography'
import { ExportDialogFrame } from '../../exports/dialogs/index.ts'
import { BusyZone, DropZone, Quiet } from '../decks/DropZone.tsx'
import { useDeckImport, type DeckImportProps, type DeckReader } from '../decks/useDeckImport.ts'
import { QuietButton } from '../../ui/dialogs/buttons.tsx'
import type { SlideImportResult } from '../decks/slideImport.ts'
import { parsePptx } from './parsePptx.ts'

const reader: DeckReader<SlideImportResult> = {
  ending: /\.pptx$/i,
  wrongFile: 'Please select a .pptx file',
  noSlides: 'No slides found in this .pptx file',
  read: parsePptx,
}

export function PptxImportDialog(props: DeckImportProps<SlideImportResult>) {
  const { work, error, start } = useDeckImport(reader, props)
  const cancel = (
    <QuietButton disabled={work !== null} onClick={props.onClose}>
      Cancel
    </QuietButton>
  )
  return (
    <ExportDialogFrame
      title="Import PowerPoint"
      Icon={SlideshowOutlined}
      isBusy={work !== null}
      onClose={props.onClose}
      actions={cancel}
    >
      {work ? (
        <BusyZone>
          <Typography sx={{ fontWeight: 600, overflowWrap: 'anywhere' }}>{work.name}</Typography>
          <LinearProgress
            aria-label="Import progress"
            variant="determinate"
            value={work.progress}
            sx={{ width: 200 }}
          />
          <Quiet>{work.progress < 100 ? 'Importing…' : 'Almost done'}</Quiet>
        </BusyZone>
      ) : (
        <DropZone accept=".pptx" onFile={(file) => void start(file)}>
          <Typography>Drop a .pptx file here</Typography>
          <Quiet>or click to browse</Quiet>
        </DropZone>
      )}
      {error && <Alert severity="error">{error}</Alert>}
      <Quiet>
        Imports text, pictures and common shapes with the deck’s layouts and colors. Tables, charts, videos and notes
        are left out.
      </Quiet>
    </ExportDialogFrame>
  )
}
