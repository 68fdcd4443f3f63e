import CheckCircle from '@mui/icons-material/CheckCircle'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import type { QuickCreateSubmission } from '../../content/quickCreate/submission.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import { usePouredSlides, useSlidePicture } from './usePreviews.ts'

interface Props {
  submission: QuickCreateSubmission
  onToggle: (formatId: string) => void
}
const offeredFormatIds = ['hd', 'stage', 'broadcast', 'square', 'vertical']
const heightPx = 54

function FormatButton({ formatId, submission, onToggle }: Props & { formatId: string }) {
  const { width, height, label, shortLabel, ratio } = getCanvasFormat(formatId)!
  const isSelected = submission.formatIds.includes(formatId)
  // Well after the large preview, which the user is looking at.
  const poured = usePouredSlides(submission, formatId, { delayMs: 900, mostSlides: 1 })
  const { answer: picture, isPending } = useSlidePicture(poured.answer, 0, 160)
  return (
    <ButtonBase
      aria-label={`${label} ${ratio}`}
      aria-pressed={isSelected}
      onClick={() => onToggle(formatId)}
      sx={{
        flexDirection: 'column',
        gap: 0.5,
        p: 0.5,
        borderRadius: 1,
        border: 1,
        borderColor: isSelected ? 'primary.main' : 'transparent',
        bgcolor: isSelected ? 'rgba(74,158,255,0.10)' : undefined,
        opacity: isSelected ? 1 : 0.6,
        '&:hover': { opacity: 1 },
        '&:focus-visible': { outline: '2px solid var(--accent-main)', opacity: 1 },
      }}
    >
      <Box
        sx={{
          height: heightPx,
          display: 'grid',
          placeItems: 'center',
          color: '#ffffffaa',
          fontSize: 10,
          bgcolor: '#050506',
          backgroundSize: 'cover',
          filter: isSelected ? 'none' : 'grayscale(1)',
        }}
        style={{
          width: Math.round((heightPx * width) / height),
          backgroundImage: picture ? `url(${picture})` : undefined,
        }}
      >
        {!picture && (poured.isPending || isPending ? <CircularProgress size={14} aria-hidden /> : ratio)}
      </Box>{' '}
      {isSelected && <CheckCircle color="primary" sx={{ position: 'absolute', top: 2, right: 2, fontSize: 15 }} />}
      <Typography variant="caption" sx={{ lineHeight: 1.2 }}>
        {shortLabel}
        <Box component="span" sx={{ display: 'block', color: 'text.secondary' }}>
          {ratio}
        </Box>
      </Typography>
    </ButtonBase>
  )
}

export const FormatSizePicker = (props: Props) => (
  <Box role="group" aria-label="Sizes">
    <Typography variant="overline" component="h3" sx={{ color: 'text.secondary' }}>
      Sizes
    </Typography>
    <Box sx={{ display: 'flex', flexWrap: 'wrap', alignItems: 'flex-end', gap: 0.25 }}>
      {offeredFormatIds.map((formatId) => (
        <FormatButton key={formatId} formatId={formatId} {...props} />
      ))}
    </Box>
  </Box>
)
