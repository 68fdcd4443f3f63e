import { counted } from '../../services/app/amountTexts.ts'
import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import type { AutoGenPrompt } from '../../hooks/editorStore/playlistSlice.ts'
import { QuestionDialog } from '../QuestionDialog.tsx'
import { MainButton } from '../../ui/dialogs/buttons.tsx'

export function AutoGenerateMissingSongsDialog({ prompt }: { prompt: AutoGenPrompt }) {
  const { titles, answer } = prompt
  const isOne = titles.length === 1
  const confirm = (
    <MainButton autoFocus onClick={() => answer(true)}>
      Auto-generate
    </MainButton>
  )
  return (
    <QuestionDialog title="Auto-generate missing songs?" confirm={confirm} onCancel={() => answer(false)}>
      <Typography>
        {counted(titles.length, 'song')} from this Planning Center plan {isOne ? 'is' : 'are'} not in your library yet.
        Auto-generate {isOne ? 'it' : 'them'} from PCO chord charts using the chosen theme?
      </Typography>
      <Box component="ul" sx={{ maxHeight: 200, overflowY: 'auto', m: 0, pl: 2.5, fontWeight: 600 }}>
        {titles.map((title, index) => (
          <li key={index}>{title}</li>
        ))}
      </Box>
      <Typography variant="body2" color="textSecondary">
        Cancel to leave them as needs-attention rows you can resolve later.
      </Typography>
    </QuestionDialog>
  )
}
