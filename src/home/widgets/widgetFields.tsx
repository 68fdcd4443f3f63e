import Box from '@mui/material/Box'
import { NumberField } from '../../ui/fields/NumberField.tsx'
import { Check } from '../../ui/surface/LayoutPanel.tsx'
import type { WidgetFieldsProps } from '../../ui/surface/surface.ts'
import { useQuickCreateCards } from './QuickCreateWidget.tsx'
import { limitOf } from './widgetParts.tsx'

export const LimitField = ({ config, change }: WidgetFieldsProps) => (
  <NumberField
    label="How many"
    min={1}
    max={48}
    decimals={0}
    value={limitOf(config)}
    onChange={(limit) => change({ limit })}
  />
)

export function CardFields({ config, change }: WidgetFieldsProps) {
  const cards = useQuickCreateCards()
  const shown = useQuickCreateCards(config).map(({ id }) => id)
  return (
    <Box role="group" aria-label="Cards" sx={{ display: 'grid' }}>
      {cards.map(({ id, label }) => (
        <Check
          key={id}
          label={label}
          isOn={shown.includes(id)}
          set={(isOn) => change({ cards: isOn ? [...shown, id] : shown.filter((one) => one !== id) })}
        />
      ))}
    </Box>
  )
}
