import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import Popover from '@mui/material/Popover'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useState, useSyncExternalStore, type MouseEvent, type SyntheticEvent } from 'react'
import {
  dismissedConflicts,
  parseConflictedCopyName,
  readConflictedCopy,
  type CopyReading,
} from './conflictedCopies.ts'

interface ConflictedCopyBadgeProps {
  conflicts?: readonly string[]
  dense?: boolean
}
const keepInside = (event: SyntheticEvent) => event.stopPropagation()

function describe(path: string): string {
  const { machine, date } = parseConflictedCopyName(path)
  return `Dropbox saved a second copy of this file${machine ? ` from ${machine}` : ''}${date ? ` on ${date}` : ''}.`
}

const ReadingPanel = ({ name, slideCount, savedAt }: CopyReading) => (
  <Box sx={{ mt: 1.5, p: 1.5, border: 1, borderColor: 'divider', borderRadius: 1 }}>
    <Typography variant="subtitle2">{name}</Typography>
    <Typography variant="body2" color="text.secondary">
      {`${slideCount} slides${savedAt ? ` · saved ${new Date(savedAt).toLocaleString()}` : ''}`}
    </Typography>
    <Typography variant="caption" color="text.secondary" component="p" sx={{ mt: 0.5 }}>
      Read-only — this is the copy, open beside your original so you can compare them.
    </Typography>
  </Box>
)

function CopyDetails({ path, onDismiss }: { path: string; onDismiss: () => void }) {
  const [reading, setReading] = useState<CopyReading | 'unread' | 'failed'>('unread')
  const open = async () => {
    setReading('unread')
    setReading((await readConflictedCopy(path)) ?? 'failed')
  }
  return (
    <Box sx={{ p: 2, width: 340 }}>
      <Typography variant="body2">{describe(path)}</Typography>
      <Typography variant="caption" color="text.secondary" noWrap title={path} component="p" sx={{ mt: 0.5 }}>
        {path}
      </Typography>
      {reading === 'failed' && (
        <Typography variant="body2" color="error" role="alert" sx={{ mt: 1 }}>
          That copy could not be read — it may still be syncing.
        </Typography>
      )}
      {typeof reading === 'object' && <ReadingPanel {...reading} />}
      <Box sx={{ display: 'flex', justifyContent: 'flex-end', gap: 1, mt: 1.5 }}>
        <Tooltip describeChild title="Stop showing this copy. Nothing on disk is deleted.">
          <Button size="small" color="inherit" onClick={onDismiss}>
            Keep mine
          </Button>
        </Tooltip>
        <Tooltip describeChild title="Read the copy beside your original, without touching either">
          <Button size="small" variant="contained" onClick={() => void open()}>
            Open it
          </Button>
        </Tooltip>
      </Box>
    </Box>
  )
}

/** Tells that a sync service kept two versions of a file, and shows the second without touching either. */
export function ConflictedCopyBadge({ conflicts = [], dense = false }: ConflictedCopyBadgeProps) {
  const dismissed = useSyncExternalStore(dismissedConflicts.subscribe, dismissedConflicts.get)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const path = conflicts.find((copy) => !dismissed.has(copy))
  if (!path) return null
  const close = () => setAnchor(null)
  const dismiss = () => {
    close()
    dismissedConflicts.add(path)
  }
  const open = (event: MouseEvent<HTMLElement>) => {
    event.stopPropagation()
    setAnchor(event.currentTarget)
  }
  return (
    // What happens in here must not open the list entry around it: events of the popover pass through its parents too.
    <Box component="span" onClick={keepInside} onKeyDown={keepInside} onDoubleClick={keepInside}>
      <ButtonBase
        onClick={open}
        aria-haspopup="dialog"
        aria-expanded={anchor !== null}
        sx={{
          px: 0.75,
          height: dense ? 16 : 20,
          fontSize: dense ? 10 : 11,
          whiteSpace: 'nowrap',
          color: 'error.main',
          border: 1,
          borderRadius: 10,
          '&:focus-visible': { outline: '2px solid', outlineOffset: 1 },
        }}
      >
        Conflicted copy
      </ButtonBase>
      <Popover
        open={anchor !== null}
        anchorEl={anchor}
        onClose={close}
        anchorOrigin={{ vertical: 'bottom', horizontal: 'left' }}
        slotProps={{ paper: { role: 'dialog', 'aria-label': 'Conflicted copy' } }}
      >
        <CopyDetails path={path} onDismiss={dismiss} />
      </Popover>
    </Box>
  )
}
