import AddIcon from '@mui/icons-material/Add'
import CloseIcon from '@mui/icons-material/Close'
import DeleteOutlinedIcon from '@mui/icons-material/DeleteOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import IconButton from '@mui/material/IconButton'
import MenuItem from '@mui/material/MenuItem'
import Switch from '@mui/material/Switch'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { pollOptionKeys } from '../../content/components/questionSlots.ts'
import {
  correctOptionsOf,
  emptyQuestionRow,
  leastOptions,
  type QuestionRow,
} from '../../content/quickCreate/kindState.ts'
import type { QuickCreateForm } from './useQuickCreateForm.ts'

interface Option {
  text: string
  isCorrect: boolean
}

function OptionListEditor({
  options,
  showCorrect,
  onChange,
}: {
  options: Option[]
  showCorrect: boolean
  onChange: (options: Option[]) => void
}) {
  return (
    <Box sx={{ display: 'grid', gap: 1 }}>
      {options.map((option, at) => (
        <Box key={at} sx={{ display: 'flex', alignItems: 'center', gap: 0.5 }}>
          {showCorrect && (
            <Checkbox
              size="small"
              color="success"
              checked={option.isCorrect}
              slotProps={{ input: { 'aria-label': `Option ${at + 1} is correct` } }}
              onChange={(_event, isCorrect) => onChange(options.with(at, { ...option, isCorrect }))}
            />
          )}
          <TextField
            fullWidth
            size="small"
            placeholder={`Option ${at + 1}`}
            value={option.text}
            slotProps={{ htmlInput: { 'aria-label': `Option ${at + 1}` } }}
            onChange={(event) => onChange(options.with(at, { ...option, text: event.target.value }))}
          />
          {options.length > leastOptions && (
            <IconButton
              size="small"
              aria-label={`Remove option ${at + 1}`}
              onClick={() => onChange(options.toSpliced(at, 1))}
            >
              <CloseIcon fontSize="small" />
            </IconButton>
          )}
        </Box>
      ))}
      {options.length < pollOptionKeys.length && (
        <Button
          size="small"
          startIcon={<AddIcon />}
          onClick={() => onChange([...options, { text: '', isCorrect: false }])}
          sx={{ justifySelf: 'start' }}
        >
          Add option
        </Button>
      )}
    </Box>
  )
}

function QuestionOptionsEditor({
  row,
  showCorrect,
  onChange,
}: {
  row: QuestionRow
  showCorrect: boolean
  onChange: (row: QuestionRow) => void
}) {
  const [wanted, setWanted] = useState(leastOptions)
  const count = Math.max(wanted, pollOptionKeys.findLastIndex((id) => row[id]) + 1)
  const options = pollOptionKeys
    .slice(0, count)
    .map((id) => ({ text: row[id], isCorrect: correctOptionsOf(row).includes(id) }))
  const write = (next: Option[]) => {
    setWanted(next.length)
    const texts = Object.fromEntries(pollOptionKeys.map((id, at) => [id, next[at]?.text ?? '']))
    onChange({ ...row, ...texts, correctOptions: pollOptionKeys.filter((_id, at) => next[at]?.isCorrect) })
  }
  return <OptionListEditor options={options} showCorrect={showCorrect} onChange={write} />
}

const answerSeconds = [5, 10, 15, 20, 30, 60]
const secondsItems = answerSeconds.map((seconds) => (
  <MenuItem key={seconds} value={seconds}>{`${seconds} seconds`}</MenuItem>
))

/** For the question that needs longer than the others. */
function OwnTimeField({ row, onChange }: { row: QuestionRow; onChange: (row: QuestionRow) => void }) {
  return (
    <TextField
      select
      size="small"
      label="Time for this question"
      value={row.seconds ?? 0}
      onChange={(event) => onChange({ ...row, seconds: Number(event.target.value) || undefined })}
    >
      <MenuItem value={0}>As the others</MenuItem>
      {secondsItems}
    </TextField>
  )
}

/** One question with its options; a quiz has as many as are added, and knows the right answers. */
export function QuestionFields({ form }: { form: QuickCreateForm }) {
  const { mode, rows, showResults, defaultQuestionMs, basePoints } = form.kindState!
  const isQuiz = mode === 'trivia'
  const put = (at: number, row: QuestionRow) => form.setKindState({ rows: rows.with(at, row) })
  return (
    <>
      {rows.map((row, at) => (
        <Box
          key={at}
          role="group"
          aria-label={`Question number ${at + 1}`}
          sx={{ display: 'grid', gap: 1.5, pb: 2, borderBottom: 1, borderColor: 'divider' }}
        >
          <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5 }}>
            <TextField
              autoFocus={at === rows.length - 1}
              fullWidth
              multiline
              size="small"
              label={isQuiz ? `Question ${at + 1}` : 'Question'}
              value={row.prompt}
              onChange={(event) => put(at, { ...row, prompt: event.target.value })}
            />
            {rows.length > 1 && (
              <IconButton
                size="small"
                aria-label={`Remove question ${at + 1}`}
                onClick={() => form.setKindState({ rows: rows.toSpliced(at, 1) })}
              >
                <DeleteOutlinedIcon fontSize="small" />
              </IconButton>
            )}
          </Box>
          <QuestionOptionsEditor row={row} showCorrect={isQuiz} onChange={(next) => put(at, next)} />
          {isQuiz && rows.length > 1 && <OwnTimeField row={row} onChange={(next) => put(at, next)} />}
          {isQuiz && row.prompt.trim() && !correctOptionsOf(row).some((id) => row[id].trim()) && (
            <Typography variant="caption" color="warning">
              Tick the right answer, or nobody can score here.
            </Typography>
          )}
        </Box>
      ))}
      {isQuiz && (
        <>
          <Button
            variant="outlined"
            startIcon={<AddIcon />}
            onClick={() => form.setKindState({ rows: [...rows, emptyQuestionRow()] })}
          >
            Add question
          </Button>
          <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 1.5 }}>
            <TextField
              select
              size="small"
              label="Time to answer"
              value={defaultQuestionMs / 1000}
              onChange={(event) => form.setKindState({ defaultQuestionMs: Number(event.target.value) * 1000 })}
            >
              {secondsItems}
            </TextField>
            <TextField
              select
              size="small"
              label="Points"
              value={basePoints}
              onChange={(event) => form.setKindState({ basePoints: Number(event.target.value) })}
            >
              {[100, 500, 1000, 2000].map((points) => (
                <MenuItem key={points} value={points}>
                  {points}
                </MenuItem>
              ))}
            </TextField>
          </Box>
        </>
      )}
      {mode !== 'static' && (
        <FormControlLabel
          label="Show the votes"
          control={
            <Switch
              size="small"
              checked={showResults}
              onChange={(_event, isOn) => form.setKindState({ showResults: isOn })}
            />
          }
          sx={{ m: 0, gap: 0.5 }}
        />
      )}
    </>
  )
}
