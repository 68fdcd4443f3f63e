import Redo from '@mui/icons-material/Redo'
import Undo from '@mui/icons-material/Undo'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import Tooltip from '@mui/material/Tooltip'
import { useEffect } from 'react'
import { onKeys } from '../../ui/keys/keyRouter.ts'
import { changePlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Playlist } from '../../services/playlists/records.ts'
import { Badge, IconAction } from '../parts.tsx'
import { PlanLinkBar } from '../plans/PlanLinkBar.tsx'
import type { ListView } from '../rows/PlaylistItemRow.tsx'
import { useListView } from '../rows/useListView.ts'
import { presentPlaylist } from '../showPlaylist.ts'
import { usePaletteTarget, usePlaylists } from '../usePlaylists.ts'
import { DetailsPanel, renamePlaylist } from './DetailsPanel.tsx'
import { SavedField } from './fields.tsx'
import { OrderView } from './OrderView.tsx'
import { OverlayHeader } from './OverlayHeader.tsx'
import { handleOverlayKeys, stepHistory } from './overlayKeys.ts'
import { typeLabelOf } from './playlistTexts.ts'
import { ThemeChoice } from './ThemeChoice.tsx'

interface NameProps {
  name: string
  onNameCommit: (name: string) => unknown
}
const NameField = ({ name, onNameCommit }: NameProps) => (
  <SavedField
    variant="standard"
    fullWidth
    value={name}
    onSave={onNameCommit}
    slotProps={{ htmlInput: { 'aria-label': 'Rename playlist' } }}
    sx={{
      maxWidth: 420,
      '& .MuiInput-root': { font: 'inherit', '&:not(:hover)::before': { borderColor: 'transparent' } },
      '& input': { py: 0.25, textOverflow: 'ellipsis' },
    }}
  />
)

function HistoryButtons() {
  const history = useEditorStore((state) => state.playlistOverlayHistory)
  return (
    <Box sx={{ display: 'flex' }}>
      <IconAction label="Undo" Icon={Undo} disabled={!history?.past.length} onClick={() => stepHistory('undo')} />
      <IconAction label="Redo" Icon={Redo} disabled={!history?.future.length} onClick={() => stepHistory('redo')} />
    </Box>
  )
}

interface ViewProps {
  view: ListView
  onViewModeChange: (view: ListView) => void
}
const ViewSwitch = ({ view, onViewModeChange }: ViewProps) => (
  <ToggleButtonGroup
    exclusive
    size="small"
    value={view}
    onChange={(_event, next: ListView | null) => next && onViewModeChange(next)}
  >
    <ToggleButton value="list" title="List view" sx={{ px: 1.25, py: 0.5 }}>
      List
    </ToggleButton>
    <ToggleButton value="cards" title="Card view" sx={{ px: 1.25, py: 0.5 }}>
      Cards
    </ToggleButton>
  </ToggleButtonGroup>
)

function PlaylistSettings({ playlist }: { playlist: Playlist }) {
  const patch = (fields: Partial<Playlist>) => changePlaylist(playlist.id, (stored) => ({ ...stored, ...fields }))
  const onServiceStartChange = (time: string) => patch({ serviceStart: time || undefined })
  return (
    <>
      <ThemeChoice
        isCompact
        label="Theme"
        themeId={playlist.theme?.projectId}
        chooseText="Playlist theme…"
        noneText="None (follows the active theme)"
        onChange={(theme) => patch({ theme })}
      />
      <SavedField
        type="time"
        label="Starts at"
        title="Service start time — drives wall-clock row times"
        value={playlist.serviceStart ?? ''}
        onSave={onServiceStartChange}
        slotProps={{ inputLabel: { shrink: true }, htmlInput: { sx: { py: 0.875, px: 1 } } }}
      />
    </>
  )
}

/** Where a service is planned. */
export function PlaylistEditor({ playlist }: { playlist: Playlist }) {
  const [view, setView] = useListView('playlistOverlayViewMode', 'list')
  const selected = useEditorStore((state) => playlist.items.find(({ id }) => id === state.selectedItemId))
  usePlaylists()
  usePaletteTarget(playlist.id)
  useEffect(() => onKeys('overlay', handleOverlayKeys), [])
  const { id, name, pcoLink } = playlist
  const onNameCommit = (typed: string) => renamePlaylist(id, typed)
  const onControlWithOrvane = () => void presentPlaylist(id)
  return (
    <>
      <OverlayHeader
        title={<NameField name={name} onNameCommit={onNameCommit} />}
        facts={<Badge>{typeLabelOf(playlist)}</Badge>}
      >
        <HistoryButtons />
        <PlaylistSettings playlist={playlist} />
        <ViewSwitch view={view} onViewModeChange={setView} />
        <Tooltip describeChild title="Run this playlist on the Present screen">
          <Button variant="contained" onClick={onControlWithOrvane}>
            Control with Orvane
          </Button>
        </Tooltip>
      </OverlayHeader>
      {pcoLink && <PlanLinkBar playlist={playlist} link={pcoLink} />}
      <Box sx={{ flex: 1, minHeight: 0, display: 'flex' }}>
        <OrderView playlist={playlist} view={view} />
        <DetailsPanel playlist={playlist} item={selected} />
      </Box>
    </>
  )
}
