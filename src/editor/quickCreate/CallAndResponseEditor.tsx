import Box from '@mui/material/Box'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { joinPairs, parseReading } from '../../content/quickCreate/reading.ts'
import { QuickCreateFieldRow } from './QuickCreateFieldRow.tsx'
import type { QuickCreateForm } from './useQuickCreateForm.ts'

const pasteHint =
  'Line pairs, “Word:” prefixes like Leader:/All:, or a pasted spreadsheet (tab/CSV) — any of the three works.'

export function CallAndResponseEditor({ form }: { form: QuickCreateForm }) {
  const [pasted, setPasted] = useState('')
  const labels = form.options.labels!
  const [leaderLabel, allLabel] = [labels.leader || 'Leader', labels.all || 'All']
  const read = (text: string) => {
    setPasted(text)
    const { pairs, detectedLeaderLabel, detectedAllLabel } = parseReading(text)
    if (pairs.length) form.fill(joinPairs(pairs))
    if (detectedLeaderLabel && detectedAllLabel)
      form.setOptions({ labels: { leader: detectedLeaderLabel, all: detectedAllLabel } })
  }
  const labelField = (side: 'leader' | 'all', label: string) => (
    <TextField
      size="small"
      label={label}
      value={labels[side]}
      onChange={({ target: { value } }) => form.setOptions({ labels: { ...labels, [side]: value } })}
    />
  )
  const named: Record<string, string> = { call: leaderLabel, response: allLabel }
  return (
    <>
      <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 1.5 }}>
        {labelField('leader', 'Leader label')}
        {labelField('all', 'Response label')}
      </Box>
      <TextField
        autoFocus
        multiline
        minRows={4}
        maxRows={8}
        size="small"
        label="Paste the reading"
        placeholder={`${leaderLabel}: The Lord be with you\n${allLabel}: And also with you`}
        helperText={pasteHint}
        value={pasted}
        onChange={(event) => read(event.target.value)}
      />
      {form.fields.map((field) => (
        <QuickCreateFieldRow key={field.key} field={{ ...field, label: named[field.key] ?? field.label }} form={form} />
      ))}
    </>
  )
}
