import Close from '@mui/icons-material/Close'
import EditOutlined from '@mui/icons-material/EditOutlined'
import ExpandMore from '@mui/icons-material/ExpandMore'
import Sensors from '@mui/icons-material/Sensors'
import ViewAgendaOutlined from '@mui/icons-material/ViewAgendaOutlined'
import ViewListOutlined from '@mui/icons-material/ViewListOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { isInDialog, isEditableTarget, onKeys } from '../../ui/keys/keyRouter.ts'
import { OptionsMenu } from '../../ui/menus/OptionsMenu.tsx'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import {
  deckIdOf,
  findPlaylistItem,
  loadedPlaylistItem,
  runningPlaylist,
} from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { consolePorts, ovcNextSlide } from '../../presenting/console/index.ts'
import { controlCollab } from '../../services/collab/controlCollab.ts'
import type { Playlist } from '../../services/playlists/records.ts'
import { AddPlaylistItemMenu } from '../adding/AddPlaylistItemMenu.tsx'
import { IconAction, Waiting } from '../parts.tsx'
import { PlaylistItemList } from '../rows/PlaylistItemList.tsx'
import { useListView } from '../rows/useListView.ts'
import { useAnswer } from '../useAnswer.ts'
import { usePaletteTarget, usePlaylists } from '../usePlaylists.ts'
import { followRunsheet } from './followRunsheet.ts'
import { OpenFileRow } from './OpenFileRow.tsx'
import { drivePcoLive, usePcoLiveDrive } from './pcoLiveDrive.ts'
import { newPlaylistEntries, PlaylistChoice } from './PlaylistChoice.tsx'
import { ovcSelectNext, ovcSelectPrev, ovcSetSelectedItemId, ovcSelectActivePlaylist } from './runsheet.ts'

const { getState } = useEditorStore

/** Slides pressed in a window that drives another one play only from the presentation that is loaded there. */
function takeHostAlong(): void {
  const { ovcSelectedItemId: itemId } = getState()
  const isDriving = controlCollab.getControlGrantSnapshot().myStatus === 'granted'
  if (itemId && isDriving) consolePorts.showControl.submitToHost('activate_hesk_item', { itemId })
}
function select(itemId: string): void {
  ovcSetSelectedItemId(itemId)
  takeHostAlong()
}

function handleKeys({ key, target, altKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
  if (altKey || ctrlKey || metaKey || isEditableTarget(target) || isInDialog(target)) return false
  if (key === 'ArrowDown' || key === 'ArrowUp') {
    if (key === 'ArrowDown' ? ovcSelectNext() : ovcSelectPrev()) takeHostAlong()
  }
  // As on a slide that was clicked last.
  else if (key === ' ' && (target as HTMLElement).role === 'listitem') void ovcNextSlide()
  else return false
  return true
}

function useConsoleArrowKeys(): void {
  useEffect(() => onKeys('mode', handleKeys), [])
}

/** The row whose slide is on the screens: after a clear, and during a prayer, the active row is not. */
function onAirItemId(state: EditorState): string | null {
  const active = findPlaylistItem(state, state.ovcActiveItemId)
  const { ovcLiveSlide: live } = state
  return active && live && deckIdOf(active) === (live.entry.fileId ?? live.file.id) ? active.id : null
}

function PlaylistSwitch({ playlist, playlists }: { playlist: Playlist; playlists: Playlist[] }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const name = playlist.name || 'Hesk Playlist'
  const others = playlists.filter(({ id }) => id !== playlist.id)
  const entries = [
    ...others.map((other) => ({ id: other.id, label: other.name, act: () => ovcSelectActivePlaylist(other.id) })),
    ...newPlaylistEntries,
  ]
  return (
    <>
      <Button
        color="inherit"
        aria-label={`Playlist: ${name}`}
        aria-haspopup="menu"
        endIcon={<ExpandMore />}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
        sx={{ width: '100%', justifyContent: 'space-between' }}
      >
        <Typography variant="h6" component="span" noWrap>
          {name}
        </Typography>
      </Button>
      <OptionsMenu entries={entries} anchor={anchor} close={() => setAnchor(null)} />
    </>
  )
}

function LiveDriveSwitch() {
  const { isEnabled } = usePcoLiveDrive()
  const toggle = () => {
    usePcoLiveDrive.setState({ isEnabled: !isEnabled })
    drivePcoLive(getState())
  }
  return <IconAction label="Drive Planning Center Live" Icon={Sensors} isOn={isEnabled} onClick={toggle} />
}

function Running({ playlist, playlists }: { playlist: Playlist; playlists: Playlist[] }) {
  const [view, setView] = useListView('ctrlHeskPlaylistViewMode', 'cards')
  const selectedId = useEditorStore((state) => loadedPlaylistItem(state)?.id ?? null)
  // Not while a schedule plays something else.
  const activeId = useEditorStore((state) => {
    const deckId = deckIdOf(playlist.items.find(({ id }) => id === state.ovcActiveItemId))
    return deckId && state.ovcLiveSlide && state.ovcLiveSlide.file.id !== deckId ? null : state.ovcActiveItemId
  })
  const onAirId = useEditorStore(onAirItemId)
  usePaletteTarget(useEditorStore((state) => state.playlistOverlay) ? undefined : playlist.id)
  useConsoleArrowKeys()
  const edit = () => getState().openPlaylistOverlay(playlist.id, 'control')
  return (
    <>
      <Box sx={{ p: 0.5, borderBottom: '1px solid var(--border-subtle)' }}>
        <PlaylistSwitch playlist={playlist} playlists={playlists} />
        <Box sx={{ display: 'flex', gap: 0.25 }}>
          <AddPlaylistItemMenu playlist={playlist} isIconOnly />
          <IconAction label="Edit playlist" Icon={EditOutlined} onClick={edit} />
          <IconAction
            label={view === 'cards' ? 'List view' : 'Card view'}
            Icon={view === 'cards' ? ViewListOutlined : ViewAgendaOutlined}
            onClick={() => setView(view === 'cards' ? 'list' : 'cards')}
          />
          {playlist.pcoLink && <LiveDriveSwitch />}
          <Box sx={{ flex: 1 }} />
          <IconAction label="Clear Hesk playlist" Icon={Close} onClick={() => ovcSelectActivePlaylist(null)} />
        </Box>
      </Box>
      <PlaylistItemList place="console" {...{ playlist, view, selectedId, activeId, onAirId }} onSelect={select} />
      <OpenFileRow playlist={playlist} isShown={selectedId === null} />
    </>
  )
}

/** The playlist that the console runs, or the choice of one. */
export function HeskPlaylistControlPanel() {
  const { isLoading } = useAnswer(followRunsheet)
  const playlists = usePlaylists()
  const playlist = useEditorStore(runningPlaylist)
  return (
    <Box
      component="nav"
      aria-label="Playlist"
      data-testid="ctrl-hesk-playlist-panel"
      sx={{ flex: 1, minHeight: 0, display: 'flex', flexDirection: 'column' }}
    >
      {playlist && <Running key={playlist.id} playlist={playlist} playlists={playlists} />}
      {!playlist && (isLoading ? <Waiting /> : <PlaylistChoice playlists={playlists} />)}
    </Box>
  )
}
