import Box from '@mui/material/Box'
import Breadcrumbs from '@mui/material/Breadcrumbs'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { useEffect, useState, type MouseEvent, type ReactNode } from 'react'
import { toastService } from '../../services/app/toastService.ts'
import { useLatestAnswer } from '../../services/app/useLatestAnswer.ts'
import type { CloudItem } from '../../services/google/googleDriveProvider.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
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
    <DialogFrame
      title={title}
      top={
        <Breadcrumbs aria-label="Folders" sx={{ ml: -1 }}>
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
      }
      onClose={onClose}
      maxWidth="md"
      paperSx={{ height: 560 }}
      actions={
        <>
          {isMultiple && (
            <QuietButton
              disabled={!items.some(({ type }) => type === 'file')}
              onClick={selection.selectAll}
              sx={{ mr: 'auto' }}
            >
              Select all
            </QuietButton>
          )}
          <QuietButton onClick={onClose}>Cancel</QuietButton>
          <MainButton disabled={!isConnected || !picked.length} onClick={() => onSelect(picked)}>
            {mode === 'save' ? 'Save here' : 'Choose'}
          </MainButton>
        </>
      }
    >
      {items.length ? (
        <CloudFileBrowser items={items} thumbnails={thumbnails} selected={picked} onPress={press} />
      ) : (
        <Middle>{notice()}</Middle>
      )}
    </DialogFrame>
  )
}
