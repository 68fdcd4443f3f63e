import Box from '@mui/material/Box'

const mostDots = 8

interface Props {
  /** Clicks that the slide takes until everything shows. */
  count: number
  /** How many of them have been made, where slides are presented. */
  revealed?: number
}

export function SlideBuildDots({ count, revealed }: Props) {
  const shown = Math.min(Math.max(0, Math.floor(count)), mostDots)
  if (!shown) return null
  const clicks = `${count} click${count === 1 ? '' : 's'}`
  return (
    <Box
      role="img"
      aria-label={revealed === undefined ? clicks : `${revealed} of ${clicks} revealed`}
      sx={{ display: 'flex', justifyContent: 'center', alignItems: 'center', gap: '4px', pt: 0.5, fontSize: 9 }}
    >
      {Array.from({ length: shown }, (_, index) => {
        const isRevealed = revealed !== undefined && index < revealed
        return (
          <Box
            key={index}
            component="span"
            data-revealed={isRevealed}
            sx={{
              width: 5,
              height: 5,
              borderRadius: '50%',
              ...(isRevealed ? { bgcolor: 'primary.main' } : { border: '1px solid #8a8a8a' }),
            }}
          />
        )
      })}
      {count > shown && `+${count - shown}`}
    </Box>
  )
}
