import Typography from '@mui/material/Typography'
import type { Editability } from '../powerPoint/writeDeck.ts'
import { Choice } from '../../ui/fields/Choice.tsx'
import { Section } from '../../ui/dialogs/Section.tsx'
import { Tick } from './ExportOptionsPanel.tsx'

interface Props<Value> {
  value: Value
  onChange: (value: Value) => void
}
const Note = ({ children }: { children: string }) => (
  <Typography variant="body2" sx={{ color: 'text.secondary' }}>
    {children}
  </Typography>
)

const editabilities = [
  { value: 'flattened', label: 'Nothing', note: 'Each slide is one picture, and looks the same on every computer.' },
  { value: 'editable-text', label: 'Text', note: 'Text boxes lie over a picture of the design. They need your fonts.' },
  { value: 'fully-editable', label: 'Text and pictures', note: 'Pictures and shapes can be moved and resized too.' },
] as const

export const PowerPointOptionsPanel = ({ value, onChange }: Props<Editability>) => (
  <Section title="Editable in PowerPoint">
    <Choice label="What stays editable" value={value} options={editabilities} onChange={onChange} />
    <Note>{editabilities.find((one) => one.value === value)!.note}</Note>
  </Section>
)

export const PsdOptionsPanel = ({ value, onChange }: Props<boolean>) => (
  <Section title="Layers">
    <Note>Each slide becomes one layered file. Text stays editable, and groups become folders.</Note>
    <Tick label="Keep shadows and glows as layer styles" checked={value} onChange={onChange} />
  </Section>
)
