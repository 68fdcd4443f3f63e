import AddIcon from '@mui/icons-material/Add'
import AddToPhotosOutlinedIcon from '@mui/icons-material/AddToPhotosOutlined'
import DeleteOutlinedIcon from '@mui/icons-material/DeleteOutlined'
import EditOutlinedIcon from '@mui/icons-material/EditOutlined'
import ImageOutlinedIcon from '@mui/icons-material/ImageOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Popover from '@mui/material/Popover'
import Typography from '@mui/material/Typography'
import { useMemo, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { activePlace } from '../../hooks/editorStore/canvasSize.ts'
import { withFileMutation } from '../../hooks/editorStore/withFileMutation.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { StoreSlide } from '../../model/records.ts'
import { useSlideStill } from '../../previews/useSlideStill.ts'
import { NameDialog } from '../../ui/dialogs/NameDialog.tsx'
import { FieldButton } from '../../ui/fields/FieldButton.tsx'
import { stackLook } from '../../ui/fields/fieldLayout.tsx'
import { focusRing } from '../../ui/fields/fieldLook.ts'
import { BarButton } from '../canvas/optionsBar/barParts.tsx'
import { transparencyBackdrop } from './checkerboard.ts'

const { getState } = useEditorStore

interface Snapshot {
  id: string
  name: string
}

const isBase = ({ id }: Snapshot) => id === 'main'
const labelOf = (snapshot: Snapshot) => (isBase(snapshot) ? 'Main' : snapshot.name || 'Unnamed')

/** One that is taken would put the canvas in that snapshot's place. */
function freeName(snapshots: readonly Snapshot[]): string {
  let number = snapshots.length + 1
  while (snapshots.some(({ name }) => name === `Version ${number}`)) number++
  return `Version ${number}`
}

function SnapshotTile({ snapshot, slide, onClick }: { snapshot: Snapshot; slide: StoreSlide; onClick: () => void }) {
  const { languageCode, formatId, snapshotId } = useEditorStore(useShallow(activePlace))
  const reading = useMemo(() => ({ languageCode, snapshotId: snapshot.id }), [languageCode, snapshot.id])
  const { url, place } = useSlideStill({ fileId: slide.fileId ?? '', slideId: slide.id, formatId, reading }, slide)
  const isActive = snapshotId === snapshot.id
  return (
    <ButtonBase
      aria-current={isActive}
      onClick={onClick}
      sx={{ ...focusRing, flex: 1, minWidth: 0, gap: 1.25, justifyContent: 'start', fontSize: 13 }}
    >
      <Box
        ref={place}
        sx={{
          flexShrink: 0,
          display: 'grid',
          placeItems: 'center',
          width: 80,
          height: 50,
          border: '2px solid',
          borderColor: isActive ? 'primary.main' : 'transparent',
          borderRadius: 'var(--radius-sm)',
        }}
        style={{ background: url ? `url("${url}") center / cover, ${transparencyBackdrop}` : transparencyBackdrop }}
      >
        {!url && <ImageOutlinedIcon sx={{ fontSize: 16, color: 'text.secondary' }} />}
      </Box>
      <Typography noWrap variant="inherit">
        {labelOf(snapshot)}
      </Typography>
    </ButtonBase>
  )
}

function rename(snapshotId: string, name: string): void {
  withFileMutation(getState, getState().activeFileId, 'Rename snapshot', () =>
    getState().renameSnapshotInVariant(snapshotId, name),
  )
}

/** The versions of the open slide, in the language and format that are being edited. */
export default function SnapshotList({ anchor, onClose }: { anchor: HTMLElement; onClose: () => void }) {
  const slide = useEditorStore((state) => state.slides.find(({ id }) => id === state.activeSlideId))
  const [named, setNamed] = useState<Snapshot | 'new' | null>(null)
  const snapshots = getState().getAvailableSnapshots()
  const closing = (act: () => unknown) => () => {
    onClose()
    act()
  }
  if (named === 'new')
    return (
      <NameDialog
        title="New Snapshot"
        label="Snapshot name"
        defaultValue={freeName(snapshots)}
        onClose={onClose}
        onSubmit={(name) => void getState().createSnapshotInVariant(name)}
      />
    )
  if (named)
    return (
      <NameDialog
        title="Rename Snapshot"
        label="Snapshot name"
        submitLabel="Rename"
        defaultValue={named.name}
        onClose={onClose}
        onSubmit={(name) => rename(named.id, name)}
      />
    )
  return (
    <Popover
      open
      anchorEl={anchor}
      onClose={onClose}
      anchorOrigin={{ vertical: 'bottom', horizontal: 'left' }}
      slotProps={{ paper: { role: 'dialog', 'aria-label': 'Snapshots' } }}
    >
      <Box sx={{ ...stackLook, width: 300, p: 1 }}>
        {slide &&
          snapshots.map((snapshot) => (
            <Box key={snapshot.id} sx={{ display: 'flex', alignItems: 'center' }}>
              <SnapshotTile
                snapshot={snapshot}
                slide={slide}
                onClick={closing(() => getState().switchToVariant({ snapshotId: snapshot.id }))}
              />
              <FieldButton
                name={`Make a slide of ${labelOf(snapshot)}`}
                onClick={closing(() => getState().createSlideFromSnapshot(snapshot.id))}
              >
                <AddToPhotosOutlinedIcon />
              </FieldButton>
              <FieldButton
                name={`Rename ${labelOf(snapshot)}`}
                disabled={isBase(snapshot)}
                onClick={() => setNamed(snapshot)}
              >
                <EditOutlinedIcon />
              </FieldButton>
              <FieldButton
                name={`Delete ${labelOf(snapshot)}`}
                isDestructive
                disabled={isBase(snapshot)}
                onClick={() => getState().deleteSnapshotFromVariant(snapshot.id)}
              >
                <DeleteOutlinedIcon />
              </FieldButton>
            </Box>
          ))}
        <BarButton startIcon={<AddIcon />} onClick={() => setNamed('new')}>
          New snapshot…
        </BarButton>
      </Box>
    </Popover>
  )
}
