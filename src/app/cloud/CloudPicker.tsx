import Box from '@mui/material/Box'
import Breadcrumbs from '@mui/material/Breadcrumbs'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import Typography from '@mui/material/Typography'
import { useEffect, useState, type MouseEvent, type ReactNode } from 'react'
import { toastService } from '../../services/app/toastService.ts'
import { useLatestAnswer } from '../../services/app/useLatestAnswer.ts'
import type { CloudItem } from '../../services/google/googleDriveProvider.ts'
import { CloudFileBrowser } from './CloudFileBrowser.tsx'
import { cloudSources, type CloudSourceId } from './cloudSources.ts'
import { useMultiSelect } from './useMultiSelect.ts'

interface Props {
  source: CloudSourceId
  title: string
  /** "save" picks the folder that is shown. */
  mode?: 'open' | 'save'
  /** Which files are listed. */
  accepts: (item: CloudItem) => boolean
  isMultiple?: boolean
  onSelect: (items: CloudItem[]) => void
  onClose: () => void
}
const Middle = ({ children }: { children: ReactNode }) => (
  <Box sx={{ height: '100%', display: 'grid', placeItems: 'center' }}>{children}</Box>
)

function useFolder(sourceId: CloudSourceId, folder: CloudItem | null) {
  const source = cloudSources[sourceId]
  const listing = useLatestAnswer(folder, (asked) => source.listFolder(asked))
  const thumbnails = useLatestAnswer(listing.answer, (items) => source.fetchThumbnails(items)).answer ?? undefined
  useEffect(() => () => thumbnails?.forEach((url) => URL.revokeObjectURL(url)), [thumbnails])
  return { ...listing, thumbnails }
}

/** Files or a folder of the user's Dropbox or Google Drive. */
export function CloudPicker({ source: sourceId, title, mode = 'open', accepts, isMultiple, onSelect, onClose }: Props) {
  const source = cloudSources[sourceId]
  const [isConnected, setConnected] = useState(() => source.isConnected())
  const [trail, setTrail] = useState<CloudItem[]>([{ ...source.rootFolder, type: 'folder' }])
  const { answer, error, isPending, thumbnails } = useFolder(sourceId, isConnected ? trail.at(-1)! : null)
  const items = (isPending ? [] : (answer ?? [])).filter(
    (item) => item.type === 'folder' || (mode === 'open' && accepts(item)),
  )
  const selection = useMultiSelect(items.filter(({ type }) => type === 'file'))
  const picked = mode === 'save' ? trail.slice(-1) : selection.selectedItems
  const goTo = (folders: CloudItem[]) => {
    selection.clearSelection()
    setTrail(folders)
  }
  const press = (item: CloudItem, { shiftKey }: MouseEvent) => {
    if (item.type === 'folder') goTo([...trail, item])
    else if (!isMultiple) selection.select(item.id)
    else if (shiftKey) selection.rangeSelect(item.id)
    else selection.toggleSelect(item.id)
  }
  const connect = () =>
    source
      .connect()
      .then(setConnected, (failure: unknown) =>
        toastService.error((failure as Error).message || `${source.displayName} connection failed`),
      )
  const notice = () => {
    if (!isConnected)
      return <Button variant="contained" onClick={() => void connect()}>{`Connect to ${source.displayName}`}</Button>
    if (isPending) return <CircularProgress aria-label="Loading" size={24} />
    return error ? (
      <Typography role="alert" color="error">
        {(error as Error).message}
      </Typography>
    ) : (
      <Typography color="textSecondary">Nothing to choose here.</Typography>
    )
  }
  return (
    <Dialog
      open
      onClose={onClose}
      maxWidth="md"
      fullWidth
      aria-labelledby="cloud-picker"
      slotProps={{ paper: { sx: { height: 560 } } }}
    >
      <DialogTitle id="cloud-picker">{title}</DialogTitle>
      <Breadcrumbs aria-label="Folders" sx={{ px: 2, pb: 1 }}>
        {trail.map((folder, index) => (
          <Button
            key={folder.id}
            size="small"
            color="inherit"
            onClick={() => goTo([...trail.slice(0, index), { ...folder }])}
          >
            {folder.name}
          </Button>
        ))}
      </Breadcrumbs>
      <DialogContent dividers>
        {items.length ? (
          <CloudFileBrowser items={items} thumbnails={thumbnails} selected={picked} onPress={press} />
        ) : (
          <Middle>{notice()}</Middle>
        )}
      </DialogContent>
      <DialogActions sx={{ pt: 1.5 }}>
        {isMultiple && (
          <Button
            color="inherit"
            disabled={!items.some(({ type }) => type === 'file')}
            onClick={selection.selectAll}
            sx={{ mr: 'auto' }}
          >
            Select all
          </Button>
        )}
        <Button color="inherit" onClick={onClose}>
          Cancel
        </Button>
        <Button variant="contained" disabled={!isConnected || !picked.length} onClick={() => onSelect(picked)}>
          {mode === 'save' ? 'Save here' : 'Choose'}
        </Button>
      </DialogActions>
    </Dialog>
  )
}
