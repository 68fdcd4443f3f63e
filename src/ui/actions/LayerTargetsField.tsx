import Box from '@mui/material/Box'
import MenuItem from '@mui/material/MenuItem'
import Select from '@mui/material/Select'
import type { ContentFlags, LayerTargets } from '../../hooks/editorStore/consoleRecords.ts'
import type { OptionChoice } from '../../services/providers/records.ts'

const flags = [
  ['showOverlays', 'Overlays'],
  ['showBackgrounds', 'Backgrounds'],
  ['showAnimations', 'Animations'],
] as const
const wishes = { undefined: 'As it is', true: 'Show', false: 'Hide' }

interface Props {
  screens: readonly OptionChoice[]
  targets: LayerTargets
  onChange: (targets: LayerTargets) => void
}
/** What each kind of screen is to show or hide. */
export function LayerTargetsField({ screens, targets, onChange }: Props) {
  const set = (screen: string | number, flag: keyof ContentFlags, wish: string) => {
    const { [flag]: _before, ...others } = targets[screen] ?? {}
    onChange({ ...targets, [screen]: wish === 'undefined' ? others : { ...others, [flag]: wish === 'true' } })
  }
  const cell = ({ id, label }: OptionChoice, [flag, name]: (typeof flags)[number]) => (
    <Select
      key={`${id} ${flag}`}
      size="small"
      value={String(targets[id]?.[flag])}
      onChange={({ target }) => set(id, flag, target.value)}
      inputProps={{ 'aria-label': `${name} on ${label}` }}
      sx={{ fontSize: 12, height: 28 }}
    >
      {Object.entries(wishes).map(([wish, text]) => (
        <MenuItem key={wish} value={wish} dense>
          {text}
        </MenuItem>
      ))}
    </Select>
  )
  return (
    <Box
      sx={{
        gridColumn: '1 / -1',
        display: 'grid',
        gridTemplateColumns: 'auto repeat(3, minmax(0, 104px))',
        gap: 0.75,
        alignItems: 'center',
        fontSize: 12,
        color: 'text.secondary',
      }}
    >
      <span />
      {flags.map(([flag, name]) => (
        <span key={flag}>{name}</span>
      ))}
      {screens.map((screen) => [
        <span key={screen.id}>{screen.label}</span>,
        ...flags.map((flag) => cell(screen, flag)),
      ])}
    </Box>
  )
}
