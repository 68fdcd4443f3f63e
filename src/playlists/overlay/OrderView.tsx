import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { commandPalette } from '../../ui/palette/paletteState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { newPresentationItem, newSectionHeader, newTimedItem } from '../../services/playlists/items.ts'
import type { Playlist, PlaylistItem } from '../../services/playlists/records.ts'
import { formatTotal, timetableOf } from '../../services/playlists/times.ts'
import type { LibraryFileEntry } from '../../services/projectFolder/library/libraryEntries.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { AddPlaylistItemMenu } from '../adding/AddPlaylistItemMenu.tsx'
import { ChoosePresentation } from '../adding/ChoosePresentation.tsx'
import type { QuickEntryHandlers } from '../adding/quickEntry.ts'
import { QuickEntryRow } from '../adding/QuickEntryRow.tsx'
import { refOfFile } from '../adding/refOfFile.ts'
import { columns, figures, rowGap } from '../rows/columns.ts'
import { itemEditsOf } from '../rows/itemEdits.ts'
import { PlaylistItemList } from '../rows/PlaylistItemList.tsx'
import type { ListView } from '../rows/PlaylistItemRow.tsx'
import { Caption } from './fields.tsx'

const { getState } = useEditorStore

/** The new row is selected, so that a length typed next is its own. */
function quickEntryHandlers(playlist: Playlist, searchFor: (title: string) => void): QuickEntryHandlers {
  const edits = itemEditsOf(playlist.id)
  const append = (item: PlaylistItem) => {
    getState().selectItem(item.id)
    return edits.add(null, item)
  }
  const onPickResult = async (file: LibraryFileEntry) => {
    const ref = await refOfFile(file, playlist.playlistType)
    return ref && append(newPresentationItem(ref, file.name))
  }
  return {
    onPickResult,
    onAddSong(title) {
      const file = getLibraryService().findSongMatch({ title })[0]?.match
      return file ? onPickResult(file) : searchFor(title)
    },
    async onAddMedia(title) {
      const item = newTimedItem(title)
      const fillTarget = { itemId: item.id, label: item.label, isDivider: true }
      return (await append(item)) && commandPalette.open({ fillTarget })
    },
    onAddHeader: (title) => append(newSectionHeader(title)),
    onAddItem: (title) => append(newTimedItem(title)),
    onSetSelectedLength: (seconds) => edits.patch(getState().selectedItemId ?? '', { lengthSec: seconds || undefined }),
  }
}

const ColumnHeader = ({ serviceStart }: { serviceStart: string | undefined }) => (
  <Typography
    variant="overline"
    component="div"
    color="textSecondary"
    sx={{ display: 'flex', gap: rowGap, pl: '19px', pt: 1, lineHeight: '20px' }}
  >
    <Box sx={{ width: columns.symbol }} />
    {serviceStart && <Box sx={{ width: columns.start }}>{serviceStart}</Box>}
    <Box sx={{ width: columns.length }}>LENGTH</Box>
    TITLE
  </Typography>
)

export function OrderView({ playlist, view }: { playlist: Playlist; view: ListView }) {
  const selectedId = useEditorStore((state) => state.selectedItemId)
  const [search, setSearch] = useState<string | null>(null)
  const { starts, ends, totalSec } = timetableOf(playlist)
  return (
    <Box sx={{ flex: 1, minWidth: 0, maxWidth: 980, mx: 'auto', display: 'flex', flexDirection: 'column' }}>
      <ColumnHeader serviceStart={ends ? playlist.serviceStart : undefined} />
      <PlaylistItemList
        place="planning"
        {...{ playlist, view, selectedId, starts }}
        onSelect={(itemId) => getState().selectItem(itemId)}
        onSelectNone={() => getState().selectItem(null)}
        emptyText="Playlist has no items. Type the name of a song or presentation below to add it."
      />
      <Box sx={{ p: 1, pb: 1.5, borderTop: '1px solid var(--border-subtle)' }}>
        <Box sx={{ display: 'flex', gap: 1 }}>
          <QuickEntryRow autoFocus={!playlist.items.length} {...quickEntryHandlers(playlist, setSearch)} />
          <AddPlaylistItemMenu playlist={playlist} />
        </Box>
        <Box sx={{ display: 'flex', alignItems: 'baseline', gap: 2, mt: 1, px: 0.5, whiteSpace: 'nowrap' }}>
          <Caption>Type a title, “# Name” for a header, or “4:30” for the selected item’s length.</Caption>
          <Box sx={{ flex: 1 }} />
          {totalSec > 0 && ends && <Typography sx={figures}>Ends {ends}</Typography>}
          {totalSec > 0 && <Typography sx={{ ...figures, fontWeight: 600 }}>Total {formatTotal(totalSec)}</Typography>}
        </Box>
      </Box>
      {search !== null && (
        <ChoosePresentation playlist={playlist} initialSearch={search} onClose={() => setSearch(null)} />
      )}
    </Box>
  )
}
