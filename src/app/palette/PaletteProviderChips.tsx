import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import { paletteProviders } from './providers.ts'

interface Props {
  /** Null: all of them. */
  chosenId: string | null
  choose: (id: string | null) => void
}
export function PaletteProviderChips({ chosenId, choose }: Props) {
  const chips = [{ id: null, label: 'All', Icon: null }, ...paletteProviders]
  return (
    <Box role="group" aria-label="Search in" sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.75, px: 1.5, pb: 1.25 }}>
      {chips.map(({ id, label, Icon }) => (
        <Chip
          key={label}
          size="small"
          clickable
          component="button"
          label={label}
          {...(Icon && { icon: <Icon sx={{ fontSize: 15 }} /> })}
          aria-pressed={chosenId === id}
          color={chosenId === id ? 'primary' : 'default'}
          variant={chosenId === id ? 'filled' : 'outlined'}
          onClick={() => choose(chosenId === id ? null : id)}
          sx={{ borderColor: 'var(--border-strong)' }}
        />
      ))}
    </Box>
  )
}
