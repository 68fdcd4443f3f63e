import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import LinearProgress from '@mui/material/LinearProgress'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useEffect, useEffectEvent, useState, type SyntheticEvent } from 'react'
import { toHeskFilename } from '../../services/projectFolder/fileNames.ts'
import { handleImportPSD, handleImportPSDBatch } from './importPsds.ts'
import { psdBaseName } from './readPsd.ts'

interface NameProps {
  defaultName: string
  psdCount: number
  onCommit: (name: string) => void
  onCancel: () => void
}
function PsdPackNameDialog({ defaultName, psdCount, onCommit, onCancel }: NameProps) {
  const [typed, setTyped] = useState(defaultName)
  const name = typed.trim()
  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    if (name) onCommit(name)
  }
  return (
    <Dialog open fullWidth maxWidth="xs" onClose={onCancel}>
      <form onSubmit={submit}>
        <DialogTitle>Name this PSD pack</DialogTitle>
        <DialogContent>
          <TextField
            autoFocus
            fullWidth
            margin="dense"
            label={`File name for ${psdCount} PSDs`}
            value={typed}
            helperText={name ? `Will save as ${toHeskFilename(name)}` : 'Required'}
            onFocus={({ target }) => target.select()}
            onChange={({ target }) => setTyped(target.value)}
          />
        </DialogContent>
        <DialogActions>
          <Button color="inherit" onClick={onCancel}>
            Cancel
          </Button>
          <Button type="submit" variant="contained" disabled={!name}>
            Import
          </Button>
        </DialogActions>
      </form>
    </Dialog>
  )
}

interface Props {
  files: readonly File[]
  onClose: () => void
}
/** Imports while it is shown. */
function ImportProgress({ files, packName, onClose }: Props & { packName: string | null }) {
  const [{ message, percentage }, setProgress] = useState({ message: 'Reading PSD file...', percentage: 0 })
  const run = useEffectEvent(async () => {
    const report = (step: string, done: number) => setProgress({ message: step, percentage: done })
    await (packName ? handleImportPSDBatch(files, packName, report) : handleImportPSD(files[0]!, report))
    onClose()
  })
  useEffect(() => {
    const timer = setTimeout(() => void run())
    return () => clearTimeout(timer)
  }, [])
  return (
    <Dialog open fullWidth maxWidth="xs">
      <DialogTitle>Importing</DialogTitle>
      <DialogContent sx={{ display: 'grid', gap: 1.5 }}>
        <LinearProgress aria-label="Import progress" variant="determinate" value={percentage} />
        <Typography role="status" variant="body2" noWrap sx={{ color: 'text.secondary' }}>
          {message}
        </Typography>
      </DialogContent>
    </Dialog>
  )
}

export function PsdImportDialogs({ files, onClose }: Props) {
  const [packName, setPackName] = useState<string | null>(null)
  if (files.length === 1 || packName) return <ImportProgress files={files} packName={packName} onClose={onClose} />
  const defaultName = psdBaseName(files[0]!.name)
  return (
    <PsdPackNameDialog defaultName={defaultName} psdCount={files.length} onCommit={setPackName} onCancel={onClose} />
  )
}
