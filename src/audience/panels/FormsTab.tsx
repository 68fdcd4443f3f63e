import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { PhoneFormsSlot } from '../../editor/slots.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { counted } from '../../services/app/amountTexts.ts'
import { download } from '../../services/app/download.ts'
import { fieldValueText, formSubmissionsCsv, ovRefreshFormSubmissions } from '../interaction/forms.ts'
import { bareList, inRow, Quiet, stacked, timeOfDay } from './parts.tsx'

const SHOWN_ANSWERS = 20

async function exportAnswers(): Promise<void> {
  await ovRefreshFormSubmissions()
  const { ovFormSubmissions, ovSession } = useEditorStore.getState()
  // By the mark at its head a spreadsheet knows the letters of other languages.
  download(
    new Blob(['\ufeff', formSubmissionsCsv(ovFormSubmissions)], { type: 'text/csv' }),
    `Form answers ${ovSession?.shortCode ?? ''}.csv`,
  )
}

/** The workspace's forms, and what people answered in this session. */
export function FormsTab() {
  const submissions = useEditorStore((state) => state.ovFormSubmissions)
  return (
    <Box sx={stacked}>
      {submissions.length > 0 && (
        <Box sx={{ ...inRow, fontSize: 13, justifyContent: 'space-between' }}>
          <span>{counted(submissions.length, 'answer')}</span>
          <Button size="small" onClick={() => void exportAnswers()}>
            Export CSV
          </Button>
        </Box>
      )}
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
