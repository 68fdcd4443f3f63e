import { CommitTextField } from '../../../ui/fields/CommitTextField.tsx'
import { SelectField } from '../../../ui/fields/SelectField.tsx'
import { thenStep, type SectionProps } from '../section.ts'

const types = Object.entries({ text: 'Text', email: 'Email', number: 'Number', multiline: 'Multiline' })

export default function InputFieldSection({ layer, onChange, pushHistory }: SectionProps) {
  const input = { inputType: 'text', fieldName: '', ...layer.input } as Record<string, string | undefined>
  const field = (key: string) => ({
    value: input[key] ?? '',
    onChange: (text: string) => onChange({ input: { ...input, [key]: text } }),
  })
  return (
    <>
      <CommitTextField label="Field Name" {...field('fieldName')} onCommit={pushHistory} />
      <SelectField
        label="Type"
        value={input['inputType']!}
        options={types}
        onChange={thenStep(field('inputType').onChange)}
      />
      <CommitTextField label="Placeholder" {...field('placeholder')} onCommit={pushHistory} />
      <CommitTextField
        label="Consent Text (shown next to input for PII)"
        multiline
        rows={2}
        {...field('consentText')}
        onCommit={pushHistory}
      />
    </>
  )
}
