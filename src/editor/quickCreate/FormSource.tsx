import AddIcon from '@mui/icons-material/Add'
import Button from '@mui/material/Button'
import Chip from '@mui/material/Chip'
import CircularProgress from '@mui/material/CircularProgress'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemText from '@mui/material/ListItemText'
import Typography from '@mui/material/Typography'
import { Suspense, useState } from 'react'
import { counted } from '../../services/app/amountTexts.ts'
import type { FormDefinition } from '../../services/forms/formsService.ts'
import { useFormsRegistry } from '../../services/forms/useFormsRegistry.ts'
import { MainButton } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { PhoneFormsSlot } from '../slots.ts'

const destinationOf = ({ destination }: FormDefinition) =>
  destination?.kind === 'pco' ? 'Planning Center' : 'Kept here'

/** Picks one of the workspace's phone forms, or has a new one made. */
export function FormSource({
  selectedFormId,
  onPickForm,
}: {
  selectedFormId: string | null
  onPickForm: (formId: string) => void
}) {
  const forms = useFormsRegistry()?.forms
  /** Those that were there when the panel opened; null while it is closed. */
  const [before, setBefore] = useState<string[] | null>(null)
  if (!forms) return <CircularProgress size={20} aria-label="Reading the forms" />
  const closePanel = () => {
    const [newest] = forms.filter(({ id }) => !before?.includes(id)).toSorted((a, b) => b.createdAt - a.createdAt)
    if (newest) onPickForm(newest.id)
    setBefore(null)
  }
  return (
    <>
      {selectedFormId && !forms.some(({ id }) => id === selectedFormId) && (
        <Typography role="alert" color="error">
          That form no longer exists — pick another below.
        </Typography>
      )}
      {!forms.length && <Typography color="textSecondary">No forms yet.</Typography>}
      {forms.map((form) => (
        <ListItemButton
          key={form.id}
          selected={form.id === selectedFormId}
          aria-pressed={form.id === selectedFormId}
          onClick={() => onPickForm(form.id)}
          sx={{ border: 1, borderColor: 'divider', borderRadius: 1 }}
        >
          <ListItemText primary={form.name || 'Untitled form'} secondary={counted(form.fields.length, 'field')} />
          <Chip size="small" label={destinationOf(form)} />
        </ListItemButton>
      ))}
      <Button variant="outlined" startIcon={<AddIcon />} onClick={() => setBefore(forms.map(({ id }) => id))}>
        New form…
      </Button>
      {before && (
        <DialogFrame
          title="Phone forms"
          maxWidth="sm"
          onClose={closePanel}
          paperSx={{ height: 480 }}
          actions={<MainButton onClick={closePanel}>Done</MainButton>}
        >
          <Suspense fallback={null}>
            <PhoneFormsSlot />
          </Suspense>
        </DialogFrame>
      )}
    </>
  )
}
