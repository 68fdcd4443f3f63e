import Add from '@mui/icons-material/Add'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import MenuItem from '@mui/material/MenuItem'
import Select from '@mui/material/Select'
import Typography from '@mui/material/Typography'
import { useState, type FormEvent } from 'react'
import {
  createFormField,
  type FormDefinition,
  type FormDestination,
  type FormField,
} from '../../../services/forms/formsService.ts'
import { Card } from '../parts.tsx'
import { FormFieldLine, TextLine } from './FormFieldLine.tsx'

/** What was typed for Planning Center stays while the other destination is chosen. */
interface DestinationDraft {
  kind: FormDestination['kind']
  formId: string
  formName: string
}
const destinationOf = ({ kind, formId, formName }: DestinationDraft): FormDestination =>
  kind === 'pco' ? { kind, formId: formId.trim(), formName: formName.trim() } : { kind }

function DestinationLine({ draft, onChange }: { draft: DestinationDraft; onChange: (next: DestinationDraft) => void }) {
  return (
    <Box sx={{ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 1 }}>
      <Typography sx={{ color: 'text.secondary' }}>Destination</Typography>
      <Select
        size="small"
        value={draft.kind}
        onChange={({ target }) => onChange({ ...draft, kind: target.value })}
        inputProps={{ 'aria-label': 'Destination' }}
        sx={{ width: 160, flexShrink: 0 }}
      >
        <MenuItem value="hesk">Hesk</MenuItem>
        <MenuItem value="pco">Planning Center</MenuItem>
      </Select>
      {draft.kind === 'pco' && (
        <>
          <Box sx={{ flex: '1 1 140px' }}>
            <TextLine name="PCO form id" value={draft.formId} onChange={(formId) => onChange({ ...draft, formId })} />
          </Box>
          <Box sx={{ flex: '1 1 140px' }}>
            <TextLine
              name="PCO form name"
              value={draft.formName}
              onChange={(formName) => onChange({ ...draft, formName })}
            />
          </Box>
        </>
      )}
    </Box>
  )
}

const FieldLines = ({ fields, onChange }: { fields: FormField[]; onChange: (next: FormField[]) => void }) => (
  <>
    {fields.map((field, at) => (
      <FormFieldLine
        key={field.id}
        field={field}
        onChange={(changes) => onChange(fields.with(at, { ...field, ...changes }))}
        onRemove={() => onChange(fields.toSpliced(at, 1))}
      />
    ))}
    <Button startIcon={<Add />} sx={{ justifySelf: 'start' }} onClick={() => onChange([...fields, createFormField()])}>
      Add field
    </Button>
  </>
)

interface Props {
  initial: FormDefinition
  isNew: boolean
  onCancel: () => void
  onSave: (form: FormDefinition) => void
}
export function FormEditor({ initial, isNew, onCancel, onSave }: Props) {
  const [name, setName] = useState(initial.name)
  const [fields, setFields] = useState(initial.fields)
  const [draft, setDraft] = useState<DestinationDraft>({
    kind: 'hesk',
    formId: '',
    formName: '',
    ...initial.destination,
  })
  const save = (event: FormEvent) => {
    event.preventDefault()
    if (name.trim()) onSave({ ...initial, name: name.trim(), fields, destination: destinationOf(draft) })
  }
  return (
    <Card>
      <Box component="form" onSubmit={save} sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 1.25 }}>
        <TextLine autoFocus name="Form name" value={name} onChange={setName} />
        <FieldLines fields={fields} onChange={setFields} />
        <DestinationLine draft={draft} onChange={setDraft} />
        <Box sx={{ display: 'flex', justifyContent: 'flex-end', gap: 1 }}>
          <Button onClick={onCancel}>Cancel</Button>
          <Button type="submit" variant="contained" disabled={!name.trim()}>
            {isNew ? 'Add form' : 'Save'}
          </Button>
        </Box>
      </Box>
    </Card>
  )
}
