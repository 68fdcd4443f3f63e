import Box from '@mui/material/Box'
import Checkbox from '@mui/material/Checkbox'
import { pollOptionKeys } from '../../content/components/questionSlots.ts'
import type { OptionId } from '../../content/quickCreate/kindState.ts'
import { usualSeconds, type TriviaRow } from './triviaText.ts'
import { WordsField } from './WordsField.tsx'

const cardColors: Record<string, { paper: string; tile: string; ring: string }> = {
  hd: { paper: '#14172b', tile: '#2b3160', ring: '#69db7c' },
  'orvane-fluid': { paper: '#1b1b1f', tile: '#3b3b45', ring: '#8ce99a' },
}

export function TriviaQuestionCard({ row, formatId }: { row: TriviaRow; formatId: string }) {
  const { paper, tile, ring } = cardColors[formatId] ?? cardColors['hd']!
  return (
    <Box
      aria-hidden
      sx={{
        width: 150,
        height: 84,
        p: 0.75,
        display: 'grid',
        gridTemplateColumns: formatId === 'hd' ? '1fr 1fr' : '1fr',
        gap: '3px',
        fontSize: 9,
        lineHeight: 1.2,
        textAlign: 'center',
        color: '#fff',
        bgcolor: paper,
        borderRadius: 1,
      }}
    >
      <Box
        sx={{
          gridColumn: '1 / -1',
          alignSelf: 'center',
          fontWeight: 600,
          overflow: 'hidden',
          display: '-webkit-box',
          WebkitLineClamp: 2,
          WebkitBoxOrient: 'vertical',
        }}
      >
        {row.prompt || 'Your question here?'}
      </Box>
      {pollOptionKeys.map((id) => (
        <Box
          key={id}
          sx={{
            alignContent: 'center',
            overflow: 'hidden',
            whiteSpace: 'nowrap',
            textOverflow: 'ellipsis',
            bgcolor: tile,
            borderRadius: 0.5,
            boxShadow: id === row.correct ? `0 0 0 1.5px ${ring}` : 'none',
          }}
        >
          {row[id] || id.toUpperCase()}
        </Box>
      ))}
    </Box>
  )
}

export function TriviaFields({ row, onCommit }: { row: TriviaRow; onCommit: (row: TriviaRow) => void }) {
  const mark = (letter: OptionId, isCorrect: boolean) => {
    const correctOptions = pollOptionKeys.filter((id) => (id === letter ? isCorrect : row.correctOptions.includes(id)))
    if (correctOptions[0]) onCommit({ ...row, correct: correctOptions[0], correctOptions })
  }
  const time = (text: string) =>
    onCommit({ ...row, seconds: Math.round(Number(text)) > 0 ? Math.round(Number(text)) : usualSeconds })
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 1.5 }}>
      <Box sx={{ gridColumn: '1 / -1', display: 'grid', gridTemplateColumns: '1fr 90px', gap: 1.5 }}>
        <WordsField label="Question" value={row.prompt} onCommit={(prompt) => onCommit({ ...row, prompt })} />
        <WordsField label="Seconds" value={`${row.seconds}`} onCommit={time} />
      </Box>
      {pollOptionKeys.map((id) => (
        <Box key={id} sx={{ display: 'flex', alignItems: 'center' }}>
          <Checkbox
            size="small"
            color="success"
            checked={row.correctOptions.includes(id)}
            onChange={(_event, isCorrect) => mark(id, isCorrect)}
            slotProps={{ input: { 'aria-label': `${id.toUpperCase()} is correct` } }}
          />
          <WordsField
            label={id.toUpperCase()}
            value={row[id]}
            onCommit={(answer) => onCommit({ ...row, [id]: answer })}
          />
        </Box>
      ))}
    </Box>
  )
}
