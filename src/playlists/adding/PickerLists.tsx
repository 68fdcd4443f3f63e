import Alert from '@mui/material/Alert'
import Button from '@mui/material/Button'
import List from '@mui/material/List'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemText from '@mui/material/ListItemText'
import ListSubheader from '@mui/material/ListSubheader'
import { Fragment, useCallback, type DragEvent } from 'react'
import { openSettings } from '../../ui/requests/panelRequests.ts'
import { PRESENTATION_DRAG_TYPE } from '../../ui/palette/presentationDrag.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'
import type { ProPresenterRef } from '../../services/playlists/records.ts'
import type { LibraryFileEntry } from '../../services/projectFolder/library/libraryEntries.ts'
import { ensureLibraryReady } from '../../services/projectFolder/library/libraryReady.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { OriginChip } from '../../services/projectFolder/library/OriginChip.tsx'
import { useLibraryRevision } from '../../services/projectFolder/library/useLibraryProjects.ts'
import {
  listProPresenterLibraryPresentations,
  ppLibraryItemKey,
} from '../../services/proPresenter/network/libraries.ts'
import { Badge, Remark, Waiting } from '../parts.tsx'
import { useAnswer } from '../useAnswer.ts'
import { searchLibrary } from './quickEntry.ts'
import { foldForSearch } from '../../services/projectFolder/library/songTitles.ts'

/** A library of thousands would take seconds to draw; nobody scrolls that far. */
const maxShown = 200
const rowLook = { borderRadius: 'var(--radius-md)', gap: 1 }
const MoreRemark = ({ count }: { count: number }) =>
  count > maxShown && <Remark>{count - maxShown} more. Search to find them.</Remark>

export const OriginOf = ({ file: { origin, sharedLabel, available, readOnly } }: { file: LibraryFileEntry }) => (
  <OriginChip {...{ origin, sharedLabel, available, readOnly }} />
)

function startDrag({ dataTransfer }: DragEvent, { projectId, id: fileId, name }: LibraryFileEntry): void {
  dataTransfer.effectAllowed = 'copy'
  dataTransfer.setData(PRESENTATION_DRAG_TYPE, JSON.stringify({ projectId, fileId, name }))
}

export function LibraryList({ search, onPick }: { search: string; onPick: (file: LibraryFileEntry) => void }) {
  useLibraryRevision()
  if (useAnswer(ensureLibraryReady).isLoading) return <Waiting />
  const files = searchLibrary(search)
  if (!files.length && search) return <Remark>No presentations match your search.</Remark>
  if (!files.length)
    return <Remark>No presentations found in your Library. Save a presentation to the Library first.</Remark>
  return (
    <List dense disablePadding>
      {files.slice(0, maxShown).map((file) => (
        <ListItemButton
          key={`${file.origin}:${file.id}`}
          aria-label={file.name}
          draggable
          onDragStart={(event) => startDrag(event, file)}
          onClick={() => onPick(file)}
          sx={rowLook}
        >
          <ListItemText
            primary={file.name}
            secondary={getLibraryService().getProjectByOrigin(file.origin, file.projectId)?.name}
          />
          {file.isSong && <Badge>Song</Badge>}
          <OriginOf file={file} />
        </ListItemButton>
      ))}
      <MoreRemark count={files.length} />
    </List>
  )
}

const NotConnected = () => (
  <Alert
    severity="info"
    action={
      <Button sx={{ whiteSpace: 'nowrap' }} onClick={() => openSettings('connections')}>
        Open Settings
      </Button>
    }
  >
    Connect to ProPresenter (Settings → Network) to browse its library here.
  </Alert>
)

interface ProPresenterProps {
  search: string
  onRowClick: (ref: ProPresenterRef, name: string) => void
}
export function ProPresenterList({ search, onRowClick }: ProPresenterProps) {
  const host = useEditorStore((state) => state.ppHost)
  const port = useEditorStore((state) => state.ppPort)
  const isConnected = useEditorStore((state) => state.ppStatus === 'connected')
  const list = useCallback(() => listProPresenterLibraryPresentations(host, port), [host, port])
  const { value: all = [], error, isLoading } = useAnswer(isConnected ? list : null)
  if (!isConnected) return <NotConnected />
  if (isLoading) return <Waiting />
  if (error) return <Alert severity="error">Failed to load PP libraries: {errorText(error)}</Alert>
  const found = all.filter(({ name }) => foldForSearch(name).includes(foldForSearch(search)))
  if (!found.length && search) return <Remark>No ProPresenter presentations match your search.</Remark>
  if (!found.length) return <Remark>No presentations found in any ProPresenter library.</Remark>
  return (
    <List dense disablePadding>
      {found.slice(0, maxShown).map((row, index) => (
        <Fragment key={ppLibraryItemKey(row)}>
          {row.libraryId !== found[index - 1]?.libraryId && <ListSubheader>{row.libraryName}</ListSubheader>}
          <ListItemButton
            sx={rowLook}
            onClick={() => onRowClick({ source: 'pp', uuid: row.uuid, libraryId: row.libraryId }, row.name)}
          >
            <ListItemText primary={row.name} />
          </ListItemButton>
        </Fragment>
      ))}
      <MoreRemark count={found.length} />
    </List>
  )
}
