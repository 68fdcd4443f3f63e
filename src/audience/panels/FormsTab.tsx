import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { PhoneFormsSlot } from '../../editor/slots.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { counted } from '../../services/app/amountTexts.ts'
import { download } from '../../services/app/download.ts'
import type { FormSubmission } from '../../services/orvane/client/index.ts'
import {
  fieldValueText,
  formSubmissionsCsv,
  ovRefreshFormSubmissions,
  useEarlierAnswers,
} from '../interaction/forms.ts'
import { bareList, inRow, Quiet, stacked, timeOfDay } from './parts.tsx'

const SHOWN_ANSWERS = 20

/** By the mark at its head a spreadsheet knows the letters of other languages. */
const saveAnswers = (submissions: readonly FormSubmission[], of: string) =>
  download(new Blob(['\ufeff', formSubmissionsCsv(submissions)], { type: 'text/csv' }), `Form answers ${of}.csv`)
async function exportAnswers(): Promise<void> {
  await ovRefreshFormSubmissions()
  const { ovFormSubmissions, ovSession } = useEditorStore.getState()
  saveAnswers(ovFormSubmissions, ovSession?.shortCode ?? '')
}

const AnswerCount = ({ count, of = '', onExport }: { count: number; of?: string; onExport: () => unknown }) =>
  count > 0 && (
    <Box sx={{ ...inRow, fontSize: 13, justifyContent: 'space-between' }}>
      <span>{counted(count, 'answer') + of}</span>
      <Button size="small" onClick={() => void onExport()}>
        Export CSV
      </Button>
    </Box>
  )

/** The workspace's forms, and what people answered in this session. */
export function FormsTab() {
  const submissions = useEditorStore((state) => state.ovFormSubmissions)
  const { submissions: earlier } = useEarlierAnswers()
  return (
    <Box sx={stacked}>
      <AnswerCount count={submissions.length} onExport={exportAnswers} />
      <AnswerCount count={earlier.length} of=" of earlier sessions" onExport={() => saveAnswers(earlier, 'earlier')} />
      <div>
        <PhoneFormsSlot isNarrow />
      </div>
      <Box component="ul" sx={bareList}>
        {submissions
          .slice(-SHOWN_ANSWERS)
          .toReversed()
          .map(({ id, submittedAt, fields }) => (
            <Box component="li" key={id ?? submittedAt} sx={{ fontSize: 13, overflowWrap: 'anywhere' }}>
              <Quiet>{timeOfDay(submittedAt)}</Quiet>
              {fields.map(({ label, value }) => [label, fieldValueText(value)].filter(Boolean).join(': ')).join(' · ')}
            </Box>
          ))}
      </Box>
    </Box>
  )
}
