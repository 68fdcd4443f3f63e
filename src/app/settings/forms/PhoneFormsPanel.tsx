import Add from '@mui/icons-material/Add'
import AssignmentOutlined from '@mui/icons-material/AssignmentOutlined'
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import EditOutlined from '@mui/icons-material/EditOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import { useState } from 'react'
import { counted } from '../../../services/app/amountTexts.ts'
import { confirmService } from '../../../services/app/confirmService.ts'
import { errorText } from '../../../services/app/errorText.ts'
import { toastService } from '../../../services/app/toastService.ts'
import {
  createEmptyForm,
  createForm,
  deleteForm,
  updateForm,
  type FormDefinition,
} from '../../../services/forms/formsService.ts'
import { useFormsRegistry } from '../../../services/forms/useFormsRegistry.ts'
import { framePorts } from '../../../ui/requests/framePorts.ts'
import { Card, Intro, Row } from '../parts.tsx'
import { FormEditor } from './FormEditor.tsx'

async function askToDelete({ id, name }: FormDefinition): Promise<void> {
  const question = { title: 'Delete form', body: `Delete "${name}"? This can't be undone.`, confirmLabel: 'Delete' }
  if (!(await confirmService.confirm({ ...question, confirmColor: 'error' }))) return
  try {
    // With its row would go the only button that takes it off the phones.
    const { phoneForms } = framePorts()
    if (phoneForms?.openIds.includes(id)) await phoneForms.ovCloseForm(id)
    await deleteForm(id)
  } catch (error) {
    toastService.error(`The form was not deleted: ${errorText(error)}`)
  }
}

function PhonesButton({ id }: { id: string }) {
  const { phoneForms } = framePorts.use()
  if (!phoneForms) return null
  const isOpen = phoneForms.openIds.includes(id)
  const toggle = () =>
    (isOpen ? phoneForms.ovCloseForm(id) : phoneForms.ovOpenForm(id)).catch((error) =>
      toastService.error(errorText(error, 'Could not update the form on phones')),
    )
  return (
    <Button variant={isOpen ? 'contained' : 'outlined'} onClick={toggle}>
      {isOpen ? 'Close on phones' : 'Open on phones'}
    </Button>
  )
}

function FormRow({ form, hasFocus, onEdit }: { form: FormDefinition; hasFocus: boolean; onEdit: () => void }) {
  const { id, name, fields, destination } = form
  const answers =
    destination?.kind === 'pco' ? 'answers are kept for Planning Center, not sent there' : 'answers stay in Hesk'
  return (
    <Card>
      <Row icon={<AssignmentOutlined />} title={name} text={`${counted(fields.length, 'field')} · ${answers}`}>
        <PhonesButton id={id} />
        <IconButton autoFocus={hasFocus} aria-label={`Edit ${name}`} size="small" onClick={onEdit}>
          <EditOutlined fontSize="small" />
        </IconButton>
        <IconButton aria-label={`Delete ${name}`} size="small" onClick={() => askToDelete(form)}>
          <DeleteOutlined fontSize="small" />
        </IconButton>
      </Row>
    </Card>
  )
}

/** The editor stays, with all that was typed, until the form is on the disk. */
const closeOnceSaved = (saving: Promise<unknown>, close: () => void) =>
  void saving.then(close, (error) => toastService.error(`The form was not saved: ${errorText(error)}`))

/** The keyboard goes on at the button that opened an editor. */
type EditorStage = 'unopened' | 'open' | 'closed'

function FormEntry({ form }: { form: FormDefinition }) {
  const [stage, setStage] = useState<EditorStage>('unopened')
  if (stage !== 'open') return <FormRow form={form} hasFocus={stage === 'closed'} onEdit={() => setStage('open')} />
  const close = () => setStage('closed')
  const save = (edited: FormDefinition) => closeOnceSaved(updateForm(form.id, edited), close)
  return <FormEditor initial={form} isNew={false} onCancel={close} onSave={save} />
}

function NewFormEditor({ close }: { close: () => void }) {
  const [form] = useState(createEmptyForm)
  return <FormEditor isNew initial={form} onCancel={close} onSave={(made) => closeOnceSaved(createForm(made), close)} />
}
function NewForm() {
  const [stage, setStage] = useState<EditorStage>('unopened')
  if (stage === 'open') return <NewFormEditor close={() => setStage('closed')} />
  return (
    <Button
      autoFocus={stage === 'closed'}
      variant="outlined"
      startIcon={<Add />}
      sx={{ mt: 1.5 }}
      onClick={() => setStage('open')}
    >
      New form
    </Button>
  )
}

const narrow = {
  '& > p:empty': { display: 'none' },
  '& div:has(> div > h4)': { flexWrap: 'wrap', gap: 0.5 },
  '& div:has(> h4)': { flexBasis: '80%' },
}
/** `isNarrow`: in the console's column, where each form's buttons stand below its name. */
export function PhoneFormsPanel({ isNarrow = false }: { isNarrow?: boolean; onClose?: () => void }) {
  const registry = useFormsRegistry()
  if (!registry) return null
  return (
    <Box sx={isNarrow ? narrow : undefined}>
      <Intro>
        {!(isNarrow && registry.forms.length) &&
          'Sign-ups, prayer requests and connection cards that people fill in on their phones.'}
        {registry.pending.length > 0 && (
          <Box component="span" sx={{ display: 'block', mt: 1, color: 'error.main' }}>
            {counted(registry.pending.length, 'pending PCO submission')}
          </Box>
        )}
      </Intro>
      {registry.forms.map((form) => (
        <FormEntry key={form.id} form={form} />
      ))}
      <NewForm />
    </Box>
  )
}
