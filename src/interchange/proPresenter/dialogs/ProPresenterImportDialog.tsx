import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import UploadFileOutlined from '@mui/icons-material/UploadFileOutlined'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import LinearProgress from '@mui/material/LinearProgress'
import Typography from '@mui/material/Typography'
import { useEffect, useEffectEvent, useRef, useState, type DragEvent } from 'react'
import { ExportDialogFrame } from '../../../exports/dialogs/index.ts'
import {
  ProPresenterImporter,
  type ProPresenterImportResult,
} from '../../../services/proPresenter/reading/ProPresenterImporter.ts'
import { noSlides } from '../wording.ts'

const creepMs = 200

interface Props {
  initialFile?: File
  /** The dialog stays until this has ended. */
  onImportComplete: (result: ProPresenterImportResult) => Promise<void> | void
  onClose: () => void
}

function useImport({ initialFile, onImportComplete, onClose }: Props) {
  const [work, setWork] = useState<{ name: string; progress: number } | null>(null)
  const [error, setError] = useState<string | null>(null)
  const isRunning = useRef(false)
  const start = async (file: File | undefined) => {
    if (!file || isRunning.current) return
    if (!/\.pro(bundle)?$/i.test(file.name)) return setError('Please select a .pro or .probundle file')
    isRunning.current = true
    setError(null)
    setWork({ name: file.name, progress: 10 })
    const creep = () => setWork((now) => now && { ...now, progress: Math.min(90, now.progress + 10) })
    const timer = setInterval(creep, creepMs)
    try {
      const result = await ProPresenterImporter.import(file).finally(() => clearInterval(timer))
      if (!result.slides.length) throw new Error(noSlides)
      setWork({ name: file.name, progress: 100 })
      await onImportComplete(result)
      onClose()
    } catch (thrown) {
      setError(thrown instanceof Error ? thrown.message : 'Import failed')
    }
    isRunning.current = false
    setWork(null)
  }
  const startWithGiven = useEffectEvent(() => void start(initialFile))
  useEffect(() => {
    const timer = setTimeout(() => startWithGiven())
    return () => clearTimeout(timer)
  }, [])
  return { work, error, start, clearError: () => setError(null) }
}

const zoneLook = {
  display: 'grid',
  placeItems: 'center',
  alignContent: 'center',
  gap: 0.75,
  minHeight: 220,
  p: 3,
  border: '2px dashed',
  borderRadius: 'var(--radius-lg)',
  textAlign: 'center',
} as const
const Quiet = ({ children }: { children: string }) => (
  <Typography variant="body2" sx={{ color: 'text.secondary', textAlign: 'center' }}>
    {children}
  </Typography>
)

function DropZone({ onFile }: { onFile: (file: File | undefined) => void }) {
  const [isOver, setOver] = useState(false)
  const chooser = useRef<HTMLInputElement>(null)
  const drag = (event: DragEvent) => {
    event.preventDefault()
    event.stopPropagation()
    setOver(event.type === 'dragover')
    if (event.type === 'drop') onFile(event.dataTransfer.files[0])
  }
  const choose = (input: HTMLInputElement) => {
    onFile(input.files?.[0])
    input.value = ''
  }
  const look = isOver ? { borderColor: 'primary.main', bgcolor: 'action.selected' } : { borderColor: 'divider' }
  return (
    <>
      <Box
        onClick={() => chooser.current!.click()}
        onDragOver={drag}
        onDragLeave={drag}
        onDrop={drag}
        sx={{ ...zoneLook, ...look, cursor: 'pointer' }}
      >
        <UploadFileOutlined sx={{ fontSize: 48, color: 'text.disabled' }} />
        <Typography>Drag & drop a ProPresenter file</Typography>
        <Quiet>.pro or .probundle</Quiet>
        <Quiet>or</Quiet>
        <Button variant="outlined" autoFocus>
          Browse Files
        </Button>
      </Box>
      <input ref={chooser} hidden type="file" accept=".pro,.probundle" onChange={({ target }) => choose(target)} />
    </>
  )
}

export function ProPresenterImportDialog(props: Props) {
  const { work, error, start, clearError } = useImport(props)
  const cancel = (
    <Button color="inherit" disabled={work !== null} onClick={props.onClose}>
      Cancel
    </Button>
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
        <Box sx={{ ...zoneLook, borderColor: 'divider', gap: 1.5 }}>
          <CircularProgress size={48} aria-hidden />
          <Typography>{work.name || 'Importing...'}</Typography>
          <LinearProgress
            aria-label="Import progress"
            variant="determinate"
            value={work.progress}
            sx={{ width: 200 }}
          />
          <Quiet>Processing presentation...</Quiet>
        </Box>
      ) : (
        <DropZone onFile={(file) => void start(file)} />
      )}
      <Quiet>ProPresenter 7 files will be converted to editable slides</Quiet>
    </ExportDialogFrame>
  )
}
