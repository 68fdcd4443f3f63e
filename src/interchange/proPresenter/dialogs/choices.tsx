import Typography from '@mui/material/Typography'
import { Choice } from '../../../ui/fields/Choice.tsx'
import { Section } from '../../../ui/dialogs/Section.tsx'
import type { ReportProgress } from '../../../exports/dialogs/index.ts'
import type { ExportMode } from '../../../services/proPresenter/design/analyzeLayer.ts'

export interface Option<Value extends string> {
  value: Value
  label: string
  hint: string
}
interface Props<Value extends string> {
  title: string
  value: Value
  options: readonly Option<Value>[]
  onChange: (value: Value) => void
}
/** One of a few, and under them what the chosen one means. */
export const ExplainedChoice = <Value extends string>({ title, ...choice }: Props<Value>) => (
  <Section title={title}>
    <Choice label={title} {...choice} />
    <Typography variant="body2" sx={{ color: 'text.secondary' }}>
      {choice.options.find(({ value }) => value === choice.value)?.hint}
    </Typography>
  </Section>
)

export const modeOptions: readonly Option<ExportMode>[] = [
  { value: 'non-editable', label: 'Nothing', hint: 'Each slide is one picture, and looks just as it does here.' },
  {
    value: 'editable-text',
    label: 'Text',
    hint: 'The words can be changed there. Everything else is one picture behind them.',
  },
  {
    value: 'editable',
    label: 'Text and pictures',
    hint: 'The words can be changed there, and pictures and shapes can be moved.',
  },
]

export const reportSlides =
  (report: ReportProgress, signal: AbortSignal) =>
  (done: number, total: number): void => {
    signal.throwIfAborted()
    report({ share: done / total, message: `Slide ${done + 1} of ${total}` })
  }
