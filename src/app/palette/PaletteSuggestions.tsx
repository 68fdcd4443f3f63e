import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'

export const PaletteSuggestions = ({ words, choose }: { words: readonly string[]; choose: (word: string) => void }) => (
  <Box sx={{ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 0.75, p: 1 }}>
    <Box sx={{ mr: 0.5, fontSize: 'var(--font-size-sm)', color: 'text.secondary' }}>Try a search</Box>
    {words.map((word) => (
      <Chip
        key={word}
        size="small"
        label={word}
        // The keys stay with the search field.
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => choose(word)}
      />
    ))}
  </Box>
)
