import Box from '@mui/material/Box'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import type { ModuleField, ModuleInstance } from '../../../bridge/moduleRecords.ts'
import { errorText } from '../../services/app/errorText.ts'
import type { OptionValues } from '../../services/providers/index.ts'
import { ActionOptionFields } from '../../ui/actions/ActionOptionFields.tsx'
import { SubmitButtons } from '../../ui/dialogs/buttons.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'

const isSecret = ({ type }: ModuleField) => type.startsWith('secret')

export function ModuleInstanceDialog({ instance, onClose }: { instance: ModuleInstance; onClose: () => void }) {
  const [label, setLabel] = useState(instance.label)
  // Only what was typed: the module may still be filling in its own values.
  const [typed, setTyped] = useState<OptionValues>({})
  const [problem, setProblem] = useState<string | null>(null)
  const fields = instance.definitions?.configFields ?? []
  const typedOf = (wantsSecrets: boolean) =>
    Object.fromEntries(
      fields.filter((one) => isSecret(one) === wantsSecrets && one.id in typed).map(({ id }) => [id, typed[id]]),
    )
  const save = () =>
    globalThis
      .moduleHost!.updateConfig(instance.instanceId, {
        label: label.trim(),
        config: { ...instance.config, ...typedOf(false) },
        secrets: typedOf(true),
      })
      .then(onClose, (error: unknown) => setProblem(errorText(error)))
  const buttons = <SubmitButtons onCancel={onClose}>Save</SubmitButtons>
  const status = problem && (
    <Box role="alert" sx={{ color: 'error.main' }}>
      {problem}
    </Box>
  )
  const note = fields.length
    ? fields.some(isSecret) && 'A password stays as it is until another one is typed.'
    : 'Its settings show once it is on and has started.'
  return (
    <DialogFrame
      title={instance.label}
      maxWidth="sm"
      ignoresBackdrop
      onClose={onClose}
      onSubmit={save}
      status={status}
      actions={buttons}
      contentSx={{ display: 'grid', gap: 2 }}
    >
      <TextField size="small" label="Name" value={label} onChange={({ target }) => setLabel(target.value)} />
      <ActionOptionFields fields={fields} values={{ ...instance.config, ...typed }} onChange={setTyped} />
      {note && <Box sx={{ fontSize: 12, color: 'text.secondary' }}>{note}</Box>}
    </DialogFrame>
  )
}
