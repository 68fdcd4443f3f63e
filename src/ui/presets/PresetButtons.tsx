import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import { Caption } from '../fields/fieldLayout.tsx'

interface Props<Preset> {
  presets: readonly Preset[]
  active?: Preset | undefined
  onApply: (preset: Preset) => void
}

/** A few presets that come with the program, each one press away. */
export const PresetButtons = <Preset extends { name: string }>({ presets, active, onApply }: Props<Preset>) =>
  presets.length > 0 && (
    <>
      <Caption>Presets</Caption>
      <Box role="group" aria-label="Presets" sx={{ display: 'flex', flexWrap: 'wrap', gap: 0.5 }}>
        {presets.map((preset) => (
          <Chip
            key={preset.name}
            size="small"
            label={preset.name}
            aria-pressed={preset === active}
            color={preset === active ? 'primary' : 'default'}
            onClick={() => onApply(preset)}
          />
        ))}
      </Box>
    </>
  )
