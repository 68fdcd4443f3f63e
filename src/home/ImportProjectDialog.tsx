import Inventory from '@mui/icons-material/Inventory2Outlined'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import LinearProgress from '@mui/material/LinearProgress'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import Typography from '@mui/material/Typography'
import { useEffect, useRef, useState } from 'react'
import { hasHost } from '../services/app/hasHost.ts'
import { toastService } from '../services/app/toastService.ts'
import { lastSegment } from '../services/projectFolder/library/folderPaths.ts'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../ui/dialogs/buttons.tsx'
import { unpackProject } from './importPackage.ts'
import { pickFolder } from '../services/app/pickFolder.ts'

interface DestinationProps {
  /** Null: the workspace. */
  folder: string | null
  choose: (folder: string | null) => void
  disabled: boolean
}
function Destination({ folder, choose, disabled }: DestinationProps) {
  const pickAnother = async () => {
    const picked = await pickFolder({ from: folder })
    if (picked) choose(picked)
  }
  return (
    <>
      <Typography component="h3" sx={{ mb: 1, fontSize: 13, color: 'text.secondary' }}>
        Unzip into
      </Typography>
      <ToggleButtonGroup
        exclusive
        size="small"
        value={folder === null ? 'workspace' : 'folder'}
        disabled={disabled}
        aria-label="Unzip into"
        sx={{ '& button': { px: 1.5 } }}
      >
        <ToggleButton value="workspace" onClick={() => choose(null)}>
          Workspace
        </ToggleButton>
        <ToggleButton
          value="folder"
          onClick={() => void pickAnother()}
          title={folder ?? undefined}
          sx={{ textTransform: 'none' }}
        >
          {folder?.split(/[\\/]/).filter(Boolean).slice(-2).join('/') ?? 'A folder…'}
        </ToggleButton>
      </ToggleButtonGroup>
      {folder && <Typography sx={{ mt: 1, fontSize: 13 }}>Shared with anyone who syncs this folder.</Typography>}
    </>
  )
}

/** An import that runs, and what it has come to. It ends with the dialog. */
function useImport(filePath: string, onImported: (projectPath: string) => void) {
  const [progress, setProgress] = useState<{ detail: string; percent: number } | null>(null)
  const [problem, setProblem] = useState('')
  const running = useRef<AbortController>(undefined)
  useEffect(() => () => running.current?.abort(), [])
  const start = async (folderPath: string | null) => {
    const { signal } = (running.current = new AbortController())
    setProblem('')
    setProgress({ detail: 'Reading archive…', percent: 0 })
    try {
      if (!hasHost()) throw new Error('Importing a project needs the desktop app.')
      const onProgress = (detail: string, percent: number) => signal.aborted || setProgress({ detail, percent })
      const made = await unpackProject({ archivePath: filePath, folderPath, onProgress, signal })
      if (made.registerRefusedReason) toastService.warning(made.registerRefusedReason)
      onImported(made.projectPath)
    } catch (error) {
      if (signal.aborted) return
      setProblem((error instanceof Error && error.message) || 'Failed to import project')
      setProgress(null)
    }
  }
  return { progress, problem, start }
}

interface Props {
  isOpen: boolean
  /** The package on the disk. */
  filePath: string
  onClose: () => void
  onImported: (projectPath: string) => void
}
/** Where a project that was sent as one file is to go. Closed while it is unpacked, it leaves nothing. */
export function ImportProjectDialog({ isOpen, filePath, onClose, onImported }: Props) {
  const [folder, setFolder] = useState<string | null>(null)
  const { progress, problem, start } = useImport(filePath, onImported)
  const isBusy = progress !== null
  return (
    <DialogFrame
      open={isOpen}
      title="Import Project"
      Icon={Inventory}
      subtitle={<span title={filePath}>{lastSegment(filePath)}</span>}
      onClose={onClose}
      actions={
        <>
          <QuietButton onClick={onClose}>Cancel</QuietButton>
          <MainButton
            autoFocus
            disabled={isBusy}
            startIcon={isBusy && <CircularProgress size={14} color="inherit" />}
            onClick={() => void start(folder)}
          >
            {isBusy ? 'Importing…' : 'Import'}
          </MainButton>
        </>
      }
    >
      <Destination folder={folder} choose={setFolder} disabled={isBusy} />
      {progress && (
        <Box sx={{ mt: 2.5 }}>
          <LinearProgress variant="determinate" value={progress.percent} aria-label="Importing" />
          <Typography noWrap sx={{ mt: 0.75, fontSize: 12, color: 'text.secondary' }}>
            {progress.detail}
          </Typography>
        </Box>
      )}
      {problem && (
        <Alert severity="error" sx={{ mt: 2.5 }}>
          {problem}
        </Alert>
      )}
    </DialogFrame>
  )
}
