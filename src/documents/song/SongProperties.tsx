import CloudUploadOutlined from '@mui/icons-material/CloudUploadOutlined'
import Box from '@mui/material/Box'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import type { SongSession } from '../session/SongSession.ts'
import { ExportActionButton, FieldRow, PanelSection } from '../slides/panelParts.tsx'
import { saveSongToPlanningCenter } from './saveToPlanningCenter.ts'
import { useHeldSong } from './useHeldSong.ts'

const fields = [
  ['author', 'Author'],
  ['copyright', 'Copyright'],
  ['ccliNumber', 'CCLI number'],
  ['tempo', 'Tempo'],
  ['timeSignature', 'Time'],
  ['capo', 'Capo'],
] as const

export function SongProperties({ session }: { session: SongSession }) {
  const { song } = useHeldSong(session)
  const change = (field: (typeof fields)[number][0], text: string) => {
    const value = field === 'tempo' || field === 'capo' ? Number.parseInt(text, 10) : text.trim()
    session.setFacts({ [field]: value || undefined })
  }
  return (
    <PanelSection title="Song">
      {fields.map(([field, label]) => (
        <FieldRow key={field} label={label}>
          <CommitTextField
            label={label}
            showsLabel={false}
            value={String(song[field] ?? '')}
            onChange={(text) => change(field, text)}
          />
        </FieldRow>
      ))}
      {song.source?.kind === 'pco' && (
        <Box sx={{ mt: 0.5 }}>
          <ExportActionButton
            icon={<CloudUploadOutlined />}
            label="Save to Planning Center"
            loadingLabel="Saving..."
            run={() => (session.flush(), saveSongToPlanningCenter(session.read()))}
          />
        </Box>
      )}
    </PanelSection>
  )
}
