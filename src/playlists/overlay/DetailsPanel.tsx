import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { changePlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { confirmService } from '../../services/app/confirmService.ts'
import { errorText } from '../../services/app/errorText.ts'
import { openWebAddress } from '../../services/app/openWebAddress.ts'
import { toastService } from '../../services/app/toastService.ts'
import { planItemAddress } from '../../services/planningCenter/pcoSettings.ts'
import { isSectionHeader, planItemIdOf } from '../../services/playlists/items.ts'
import type { DividerItem, Playlist, PlaylistItem } from '../../services/playlists/records.ts'
import { Badge } from '../parts.tsx'
import { Notes } from '../rows/cells.tsx'
import { itemEditsOf, type ItemPatch } from '../rows/itemEdits.ts'
import { Caption, ColorSwatches, LengthEditor, SavedField } from './fields.tsx'
import { describeSize, typeLabelOf } from './playlistTexts.ts'
import { PresentationDetails } from './PresentationDetails.tsx'

/** Blanks keep the old name. */
export const renamePlaylist = (playlistId: string, name: string) =>
  name.trim() && changePlaylist(playlistId, (playlist) => ({ ...playlist, name: name.trim() }))

async function deletePlaylist({ id, name }: Playlist): Promise<void> {
  const isConfirmed = await confirmService.confirm({
    title: `Delete "${name}"?`,
    body: 'Its order, times and notes are deleted. Its songs and presentations stay in the library.',
    confirmLabel: 'Delete',
    confirmColor: 'error',
  })
  if (!isConfirmed) return
  try {
    await useEditorStore.getState().deletePlaylistById('', id)
    useEditorStore.getState().closePlaylistOverlay()
  } catch (error) {
    toastService.error(errorText(error))
  }
}

const PlaylistDetails = ({ playlist }: { playlist: Playlist }) => (
  <>
    <SavedField label="Playlist name" value={playlist.name} onSave={(name) => renamePlaylist(playlist.id, name)} />
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
      <Badge>{typeLabelOf(playlist)}</Badge>
      <Typography color="textSecondary">{describeSize(playlist)}</Typography>
    </Box>
    {playlist.pcoLink && <Typography color="textSecondary">Linked to “{playlist.pcoLink.planName}”</Typography>}
    <Typography color="textSecondary">Select an item to edit its details.</Typography>
    <Button color="error" sx={{ mt: 'auto', alignSelf: 'start' }} onClick={() => void deletePlaylist(playlist)}>
      Delete playlist…
    </Button>
  </>
)

const HeaderDetails = ({ item, patch }: { item: DividerItem; patch: (fields: ItemPatch) => unknown }) => (
  <>
    <SavedField
      label="Label"
      value={item.label}
      helperText={item.pcoItemId && 'Linked to Planning Center'}
      onSave={(text) => text.trim() && patch({ label: text.trim() })}
    />
    <TextField
      select
      label="Type"
      helperText="Headers are section bars in the Order view; timed items (announcements, host segments) carry a length."
      value={item.role ?? 'header'}
      onChange={({ target }) => void patch({ role: target.value as DividerItem['role'] })}
    >
      <MenuItem value="header">Section header</MenuItem>
      <MenuItem value="item">Timed item</MenuItem>
    </TextField>
  </>
)

const PlanNotes = ({ item, planId }: { item: PlaylistItem; planId: string | undefined }) => (
  <Box sx={{ display: 'grid', gap: 0.5, justifyItems: 'start' }}>
    <Caption>From Planning Center — edit there</Caption>
    <Notes item={{ pcoNotes: item.pcoNotes }} />
    {planId && (
      <Button
        size="small"
        sx={{ ml: -0.5 }}
        onClick={() => openWebAddress(planItemAddress(planId, planItemIdOf(item)))}
      >
        Edit in Planning Center
      </Button>
    )}
  </Box>
)

function ItemDetails({ playlist, item }: { playlist: Playlist; item: PlaylistItem }) {
  const { patch: patchRow, update } = itemEditsOf(playlist.id)
  const patch = (fields: ItemPatch) => patchRow(item.id, fields)
  return (
    <>
      {item.kind === 'item' ? (
        <PresentationDetails {...{ playlist, item, patch }} />
      ) : (
        <HeaderDetails {...{ item, patch }} />
      )}
      {!isSectionHeader(item) && (
        <LengthEditor
          seconds={item.lengthSec}
          onChange={(change) => update(item.id, (row) => ({ ...row, lengthSec: change(row.lengthSec) }))}
        />
      )}
      <ColorSwatches color={item.color} onChange={(color) => patch({ color })} />
      {/* An emptied note stays as an empty one: a sync then clears it in the plan too. */}
      <SavedField label="Note" multiline minRows={2} value={item.note ?? ''} onSave={(note) => patch({ note })} />
      {!!item.pcoNotes?.length && <PlanNotes item={item} planId={playlist.pcoLink?.planId} />}
    </>
  )
}

/** The selected row, else the playlist itself. */
export const DetailsPanel = ({ playlist, item }: { playlist: Playlist; item: PlaylistItem | undefined }) => (
  <Box
    component="aside"
    aria-label="Details"
    sx={{
      width: 320,
      flexShrink: 0,
      display: 'flex',
      flexDirection: 'column',
      gap: 2,
      p: 2,
      overflowY: 'auto',
      bgcolor: 'var(--bg-paper)',
      borderLeft: '1px solid var(--border-default)',
      '& > *': { flexShrink: 0 },
      '& .MuiFormHelperText-root': { mx: 0, lineHeight: 1.35 },
    }}
  >
    {item ? <ItemDetails key={item.id} playlist={playlist} item={item} /> : <PlaylistDetails playlist={playlist} />}
  </Box>
)
