import Add from '@mui/icons-material/Add'
import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import Divider from '@mui/material/Divider'
import IconButton from '@mui/material/IconButton'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { Fragment, Suspense, useState } from 'react'
import { ArrangementColumn, PlayOrderList } from '../../songs/index.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'

/** In groups; a count above one offers numbered labels. */
const standardSections: Record<string, number>[] = [
  { Verse: 6, 'Pre-Chorus': 2, Chorus: 3, Bridge: 2 },
  { Intro: 1, Interlude: 1, Instrumental: 1, Turnaround: 1 },
  { Tag: 1, Vamp: 1, Outro: 1, Ending: 1 },
]

const columnHeight = 'min(340px, 48vh)'

function SectionChips({ songSections, onAdd }: { songSections: readonly string[]; onAdd: (label: string) => void }) {
  const chip = (label: string, shown = label) => (
    <Chip
      key={label}
      size="small"
      label={shown}
      aria-label={`Add ${label}`}
      onClick={() => onAdd(label)}
      sx={{ m: 0.25 }}
    />
  )
  const numbered = (base: string, count: number) =>
    Array.from({ length: count }, (_, at) => chip(count > 1 ? `${base} ${at + 1}` : base, at ? String(at + 1) : base))
  return (
    <>
      {songSections.length > 0 && (
        <>
          <Typography variant="caption" component="h4" sx={{ color: 'text.secondary' }}>
            In this song
          </Typography>
          {[...new Set(songSections)].map((label) => chip(label))}
        </>
      )}
      {standardSections.map((group, at) => (
        <Fragment key={at}>
          {(at > 0 || songSections.length > 0) && <Divider sx={{ my: 0.75 }} />}
          {Object.entries(group).map(([base, count]) => (
            <Box key={base} sx={{ display: count > 1 ? 'block' : 'inline' }}>
              {numbered(base, count)}
            </Box>
          ))}
        </Fragment>
      ))}
    </>
  )
}

function NewLabel({ onAdd }: { onAdd: (label: string) => void }) {
  const [label, setLabel] = useState('')
  const add = () => {
    if (label.trim()) onAdd(label.trim())
    setLabel('')
  }
  return (
    <Box sx={{ gridColumn: 2, display: 'flex', alignItems: 'center', gap: 0.5 }}>
      <TextField
        fullWidth
        size="small"
        placeholder="Add a new label"
        value={label}
        onChange={({ target }) => setLabel(target.value)}
        onKeyDown={({ key }) => key === 'Enter' && add()}
      />
      <IconButton aria-label="Add label" disabled={!label.trim()} onClick={add}>
        <Add />
      </IconButton>
    </Box>
  )
}

interface Props {
  initialSequence: readonly string[]
  songSections: readonly string[]
  onSave: (sequence: string[]) => void
  onClose: () => void
}
/** The order in which a song is played. It may name parts that have no words, such as an intro. */
export function DocumentArrangementEditor({ initialSequence, songSections, onSave, onClose }: Props) {
  const [sequence, setSequence] = useState([...initialSequence])
  const add = (label: string) => setSequence([...sequence, label])
  const save = () => {
    onSave(sequence)
    onClose()
  }
  return (
    <DialogFrame
      title="Edit Arrangement"
      onClose={onClose}
      maxWidth="sm"
      contentSx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: '8px 16px' }}
      actions={
        <>
          <QuietButton onClick={onClose}>Cancel</QuietButton>
          <MainButton onClick={save}>Save</MainButton>
        </>
      }
    >
      <ArrangementColumn height={columnHeight} title="Arrangement">
        {!sequence.length && (
          <Typography variant="body2" sx={{ color: 'text.secondary' }}>
            Click sections on the right to add them.
          </Typography>
        )}
        <Suspense>
          <PlayOrderList order={sequence} groupOf={() => undefined} onChange={setSequence} />
        </Suspense>
      </ArrangementColumn>
      <ArrangementColumn height={columnHeight} title="Sections">
        <SectionChips songSections={songSections} onAdd={add} />
      </ArrangementColumn>
      <NewLabel onAdd={add} />
    </DialogFrame>
  )
}
