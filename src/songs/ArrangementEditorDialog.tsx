import Add from '@mui/icons-material/Add'
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useMemo, useState } from 'react'
import { deriveArrangementSections, resolveSlideIdsByName, type ArrangedSlide } from '../content/songs/arrangements.ts'
import { playOrderOf } from '../content/songs/rebindArrangements.ts'
import type { Arrangement } from '../model/records.ts'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
import { SubmitButtons } from '../ui/dialogs/buttons.tsx'
import { ArrangementColumn } from './ArrangementColumn.tsx'
import { PlayOrderList, SectionDot } from './PlayOrderList.tsx'

export interface EditedArrangement {
  name: string
  sections: string[]
  slideIds: string[]
}
export interface ArrangementEditorProps {
  open: boolean
  onClose: () => void
  /** In the order of the file. */
  slides: readonly ArrangedSlide[]
  /** Absent for a new arrangement. */
  initial?: Pick<Arrangement, 'name' | 'sections' | 'slideIds'> | null | undefined
  existingNames: readonly string[]
  onSave: (result: EditedArrangement, previousName: string | null) => void
}

const fold = (name: string) => name.trim().toLowerCase()
const Hint = ({ children }: { children: string }) => (
  <Typography variant="body2" sx={{ p: 1, color: 'text.secondary' }}>
    {children}
  </Typography>
)

function ArrangementForm({ onClose, slides, initial, existingNames, onSave }: ArrangementEditorProps) {
  const sections = useMemo(() => deriveArrangementSections(slides), [slides])
  const idsOf = (label: string) => resolveSlideIdsByName([label], slides)
  const groupOf = (label: string) => slides.find(({ id }) => id === idsOf(label)[0])?.groupId
  const [name, setName] = useState(initial?.name ?? '')
  const [order, setOrder] = useState(() =>
    initial ? playOrderOf(initial, slides).filter((one) => idsOf(one).length) : [],
  )
  const isTaken = fold(name) !== fold(initial?.name ?? '') && existingNames.some((one) => fold(one) === fold(name))
  const isDuplicate = name.trim() !== '' && isTaken
  const canSave = name.trim() !== '' && order.length > 0 && !isDuplicate
  const save = () => {
    if (!canSave) return
    onSave(
      { name: name.trim(), sections: order, slideIds: resolveSlideIdsByName(order, slides) },
      initial?.name ?? null,
    )
    onClose()
  }
  return (
    <DialogFrame
      title={initial ? 'Edit arrangement' : 'New arrangement'}
      maxWidth="sm"
      onClose={onClose}
      onSubmit={save}
      contentSx={{ display: 'grid', gap: 2, gridTemplateColumns: '1fr 1fr' }}
      actions={
        <SubmitButtons onCancel={onClose} disabled={!canSave}>
          Save
        </SubmitButtons>
      }
    >
      <TextField
        autoFocus
        label="Arrangement name"
        placeholder="e.g. Sunday Morning"
        value={name}
        error={isDuplicate}
        helperText={isDuplicate && 'An arrangement with this name already exists'}
        onChange={(event) => setName(event.target.value)}
        sx={{ gridColumn: '1 / -1' }}
      />
      <ArrangementColumn title="Play order">
        {!order.length && <Hint>Click sections on the right to add them.</Hint>}
        <PlayOrderList order={order} groupOf={groupOf} onChange={setOrder} />
      </ArrangementColumn>
      <ArrangementColumn title="Sections in this presentation">
        {!sections.length && <Hint>This presentation has no slides to arrange.</Hint>}
        {sections.map(({ label }) => (
          <Button
            key={label}
            fullWidth
            color="inherit"
            aria-label={`Add ${label}`}
            onClick={() => setOrder([...order, label])}
            sx={{ justifyContent: 'flex-start', gap: 1, fontWeight: 400, textAlign: 'left' }}
          >
            <SectionDot groupId={groupOf(label)} />
            {label}
            <Add sx={{ ml: 'auto', fontSize: 16, color: 'text.secondary' }} />
          </Button>
        ))}
      </ArrangementColumn>
      <Typography variant="caption" sx={{ gridColumn: '1 / -1', color: 'text.secondary' }}>
        Click a section to append it to the play order. Add it more than once to repeat it; drag to reorder.
      </Typography>
    </DialogFrame>
  )
}

/** Edits a name and an order of sections; whoever opened it stores the result. */
export function ArrangementEditorDialog(props: ArrangementEditorProps) {
  const { open, initial, slides } = props
  // It starts anew for another arrangement, and once more when the slides come after it opened.
  const purpose = `${initial ? `edit:${initial.name}` : 'new'} ${slides.length > 0}`
  return open && <ArrangementForm key={purpose} {...props} />
}
