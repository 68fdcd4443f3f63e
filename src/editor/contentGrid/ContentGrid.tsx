import Add from '@mui/icons-material/Add'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Typography from '@mui/material/Typography'
import { memo, useEffect, useEffectEvent, useRef, useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { opensQuickCreate } from '../../content/quickCreate/slideTypes.ts'
import { withFileMutation } from '../../hooks/editorStore/withFileMutation.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { readTextFile } from '../../services/document/import/readTextFile.ts'
import { findSlideGroup } from '../../services/projectFolder/library/slideGroups.ts'
import type { StoreSlide } from '../../model/records.ts'
import { openQuickCreateWizard } from '../quickCreate/quickCreateState.ts'
import { listOpenSlides } from '../slides/fileSlides.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { cellsOfSlide, commitCell } from './rows.ts'
import { TriviaFields, TriviaQuestionCard } from './TriviaFields.tsx'
import { commitTriviaRow, readTriviaRow } from './triviaRows.ts'
import { parsePastedTriviaRows, parseTriviaCsv, triviaRowOf, type TriviaRow } from './triviaText.ts'
import { WordsField } from './WordsField.tsx'

const close = () => useEditorStore.getState().closeContentGrid()
const rowLook = {
  display: 'grid',
  gridTemplateColumns: '160px 1fr',
  gap: 1.5,
  py: 1.25,
  borderBottom: 1,
  borderColor: 'divider',
  contentVisibility: 'auto',
  containIntrinsicSize: 'auto 72px',
}

const errorsOf = (rows: readonly TriviaRow[], fileId: string): string[] =>
  rows.map((row) => commitTriviaRow(row, fileId)).flatMap((result) => ('error' in result ? result.error : []))

interface RowProps {
  fileId: string
  slide: StoreSlide
  number: number
  onResult: (error: string | null) => void
}
const Row = memo(function Row({ fileId, slide, number, onResult }: RowProps) {
  const question = readTriviaRow(slide)
  const cells = question ? [] : cellsOfSlide(slide)
  return (
    <Box role="group" aria-label={`Slide ${number}`} sx={rowLook}>
      {question ? (
        <TriviaQuestionCard row={question} formatId="hd" />
      ) : (
        <Typography
          variant="body2"
          sx={{ pl: 1, pt: 0.75, borderLeft: 3, overflowWrap: 'anywhere' }}
          style={{ borderColor: findSlideGroup(slide.groupId)?.displayColor ?? 'transparent' }}
        >
          {`${number} · ${slide.name}`}
        </Typography>
      )}
      <Box
        sx={{
          display: 'grid',
          gap: 1.5,
          gridTemplateColumns: 'repeat(auto-fit, minmax(220px, 1fr))',
          alignItems: 'start',
        }}
      >
        {cells.map((cell) => (
          <WordsField
            key={cell.layerId}
            label={cell.label}
            value={cell.text}
            onCommit={(text) => onResult(commitCell(fileId, slide.id, cell, text))}
          />
        ))}
        {question && <TriviaFields row={question} onCommit={(row) => onResult(errorsOf([row], fileId)[0] ?? null)} />}
        {!cells.length && !question && (
          <Typography variant="body2" sx={{ pt: 0.75, color: 'text.secondary' }}>
            No words on this slide.
          </Typography>
        )}
      </Box>
    </Box>
  )
})

/** The words of all slides of the open file, to be read and corrected in one go. */
export function ContentGrid({ fileId }: { fileId: string }) {
  const slides = useEditorStore(useShallow(listOpenSlides))
  const [error, setError] = useState<string | null>(null)
  const lastRole = slides.at(-1)?.designRole ?? ''
  const file = useRef<HTMLInputElement>(null)
  const addQuestions = (rows: readonly TriviaRow[], faults: readonly string[] = []) => {
    const errors = withFileMutation(useEditorStore.getState, fileId, 'Add questions', () => errorsOf(rows, fileId))
    setError([...faults, ...new Set(errors)].join('\n') || (rows.length ? null : 'No questions found.'))
  }
  const importCsv = async (input: HTMLInputElement) => {
    const [chosen] = input.files ?? []
    const { rows, errors } = parseTriviaCsv(chosen ? await readTextFile(chosen) : '')
    input.value = ''
    addQuestions(rows, errors)
  }
  const takePaste = useEffectEvent(({ target, clipboardData }: ClipboardEvent) => {
    const rows = (target as Element).matches('textarea, input')
      ? []
      : parsePastedTriviaRows(clipboardData?.getData('text/plain') ?? '')
    if (rows.length) addQuestions(rows)
  })
  useEffect(() => {
    const listener = (event: ClipboardEvent) => takePaste(event)
    document.addEventListener('paste', listener)
    return () => document.removeEventListener('paste', listener)
  }, [])
  return (
    <DialogFrame
      title="Content Grid"
      status={
        error && (
          <Alert severity="error" sx={{ whiteSpace: 'pre-line', maxHeight: 140, overflowY: 'auto' }}>
            {error}
          </Alert>
        )
      }
      onClose={close}
      maxWidth="md"
      contentSx={{ py: 0 }}
      actions={
        <>
          <QuietButton
            startIcon={<Add />}
            onClick={() =>
              openQuickCreateWizard({ type: opensQuickCreate(lastRole) ? lastRole : 'generic', into: 'open-file' })
            }
          >
            Add rows…
          </QuietButton>
          <QuietButton startIcon={<Add />} onClick={() => addQuestions([triviaRowOf(['', 'Answer A', 'Answer B'])])}>
            Add question
          </QuietButton>
          <QuietButton
            sx={{ mr: 'auto' }}
            title="Question, A, B, C, D, Correct, Seconds. Rows of a spreadsheet can be pasted too."
            onClick={() => file.current?.click()}
          >
            Import questions (CSV)…
          </QuietButton>
          <input
            ref={file}
            hidden
            type="file"
            accept=".csv,text/csv"
            onChange={({ currentTarget }) => void importCsv(currentTarget)}
          />
          <MainButton onClick={close}>Done</MainButton>
        </>
      }
    >
      {slides.map((slide, index) => (
        <Row key={slide.id} fileId={fileId} slide={slide} number={index + 1} onResult={setError} />
      ))}
    </DialogFrame>
  )
}
