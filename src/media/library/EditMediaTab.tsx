import AudiotrackIcon from '@mui/icons-material/Audiotrack'
import Box from '@mui/material/Box'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useMemo, useState } from 'react'
import { formatLength } from '../../services/app/amountTexts.ts'
import type { MediaDragItem } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { stackLook } from '../../ui/fields/fieldLayout.tsx'
import { SegmentedControl } from '../../ui/fields/SegmentedControl.tsx'
import { EmptyNote, matches } from '../parts.tsx'
import { useProjectAssets } from '../useProjectAssets.ts'
import { LibraryContext } from './libraryActions.ts'
import { ProjectMediaTab } from './ProjectMediaTab.tsx'

const kinds = [
  { value: 'all', label: 'All' },
  { value: 'video', label: 'Video' },
  { value: 'image', label: 'Image' },
  { value: 'audio', label: 'Audio' },
]

const EditAudioRow = ({ name, duration }: { name: string; duration: number | undefined }) => (
  <Box data-testid="edit-media-audio-row" sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
    <AudiotrackIcon fontSize="small" />
    <Typography noWrap sx={{ flex: 1 }}>
      {name}
    </Typography>
    {duration ? formatLength(duration) : null}
  </Box>
)
function AudioRows({ query, isAlone }: { query: string; isAlone: boolean }) {
  const named = (useProjectAssets() ?? [])
    .filter(({ mimeType }) => mimeType?.startsWith('audio/'))
    .map((entry) => ({ ...entry, name: entry.originalName || entry.storedName }))
  const found = named.filter(({ name }) => matches(name, query))
  if (!found.length)
    return (
      isAlone && (
        <EmptyNote title={query.trim() ? 'No media matches your search.' : 'No sound files in this project yet.'} />
      )
    )
  return found.map(({ hash, name, duration }) => <EditAudioRow key={hash} name={name} duration={duration} />)
}

/** The project's media beside the timeline. */
export function EditMediaTab({ onAdd }: { onAdd: (item: MediaDragItem) => void }) {
  const [query, setQuery] = useState('')
  const [kind, setKind] = useState('all')
  const actions = useMemo(() => ({ isPicking: false, choose: onAdd, add: onAdd, openMenu: () => {} }), [onAdd])
  return (
    <Box data-testid="edit-media-tab" sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 1, py: 1.5 }}>
      <TextField
        size="small"
        placeholder="Search media…"
        value={query}
        onChange={(event) => setQuery(event.target.value)}
        slotProps={{ htmlInput: { 'aria-label': 'Search media', 'data-testid': 'edit-media-search' } }}
      />
      <SegmentedControl label="Kind of media" options={kinds} value={kind} onChange={setKind} />
      {kind !== 'audio' && (
        <Box data-testid="edit-media-grid" sx={stackLook}>
          <LibraryContext value={actions}>
            <ProjectMediaTab query={query} only={kind === 'all' ? undefined : kind} />
          </LibraryContext>
        </Box>
      )}
      {['all', 'audio'].includes(kind) && (
        <Box data-testid="edit-media-audio-list" sx={stackLook}>
          <AudioRows query={query} isAlone={kind === 'audio'} />
        </Box>
      )}
    </Box>
  )
}
