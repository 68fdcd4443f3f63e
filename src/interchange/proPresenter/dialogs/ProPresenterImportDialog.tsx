import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import Alert from '@mui/material/Alert'
import CircularProgress from '@mui/material/CircularProgress'
import LinearProgress from '@mui/material/LinearProgress'
import Typography from '@mui/material/Typography'
import { ExportDialogFrame } from '../../../exports/dialogs/index.ts'
import {
  ProPresenterImporter,
  type ProPresenterImportResult,
} from '../../../services/proPresenter/reading/ProPresenterImporter.ts'
import { BusyZone, DropZone, Quiet } from '../../decks/DropZone.tsx'
import { useDeckImport, type DeckImportProps, type DeckReader } from '../../decks/useDeckImport.ts'
import { noSlides } from '../wording.ts'
import { QuietButton } from '../../../ui/dialogs/buttons.tsx'

const reader: DeckReader<ProPresenterImportResult> = {
  ending: /\.pro(bundle)?$/i,
  wrongFile: 'Please select a .pro or .probundle file',
  noSlides,
  read: (file) => ProPresenterImporter.import(file),
}

export function ProPresenterImportDialog(props: DeckImportProps<ProPresenterImportResult>) {
  const { work, error, start, clearError } = useDeckImport(reader, props)
  const cancel = (
    <QuietButton disabled={work !== null} onClick={props.onClose}>
      Cancel
    </QuietButton>
  )
  return (
    <ExportDialogFrame
      title="Import ProPresenter"
      Icon={SlideshowOutlined}
      isBusy={work !== null}
      onClose={props.onClose}
      actions={cancel}
    >
      {error && (
        <Alert severity="error" onClose={clearError}>
          {error}
        </Alert>
      )}
      {work ? (
        <BusyZone>
          <CircularProgress size={48} aria-hidden />
          <Typography>{work.name || 'Importing...'}</Typography>
          <LinearProgress
            aria-label="Import progress"
            variant="determinate"
            value={work.progress}
            sx={{ width: 200 }}
          />
          <Quiet>Processing presentation...</Quiet>
        </BusyZone>
      ) : (
        <DropZone accept=".pro,.probundle" onFile={(file) => void start(file)}>
          <Typography>Drag & drop a ProPresenter file</Typography>
          <Quiet>.pro or .probundle</Quiet>
          <Quiet>or</Quiet>
        </DropZone>
      )}
      <Quiet>ProPresenter 7 files will be converted to editable slides</Quiet>
    </ExportDialogFrame>
  )
}
