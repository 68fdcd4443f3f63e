import Box from '@mui/material/Box'
import MenuItem from '@mui/material/MenuItem'
import Select from '@mui/material/Select'
import { fontRoles, type FontRole } from '../../services/brands/brandKit.ts'
import { withFamily } from '../../services/brands/websiteImport.ts'
import { FontPicker } from '../../services/fonts/FontPicker.tsx'
import { useFonts } from '../../services/fonts/useFonts.ts'
import { Section } from '../../ui/dialogs/Section.tsx'
import { cssFamily, type StepProps } from './step.ts'

export function BrandTypographyStep({ draft, onChange, explicitFontRoles, onMarkExplicit }: StepProps) {
  const { getAvailableWeights: weightsOf } = useFonts()
  const pick = (role: FontRole, family: string) => {
    onMarkExplicit(role)
    onChange({ ...draft, fonts: withFamily(draft.fonts, role, family, explicitFontRoles, weightsOf) })
  }
  return fontRoles.map(({ key, label, sample, sizePx, weight: usual }) => {
    const { family = '', weight } = draft.fonts[key] ?? {}
    const weights = family ? weightsOf(family) : []
    return (
      <Section key={key} title={label}>
        <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr) 150px', gap: 1, alignItems: 'center' }}>
          <FontPicker value={family} onChange={(picked) => pick(key, picked)} />
          <Select
            size="small"
            displayEmpty
            disabled={!family}
            value={weights.find(({ value }) => value === weight)?.value ?? ''}
            renderValue={(chosen) => weights.find(({ value }) => value === chosen)?.label ?? '—'}
            onChange={({ target }) =>
              onChange({ ...draft, fonts: { ...draft.fonts, [key]: { family, weight: Number(target.value) } } })
            }
            slotProps={{ input: { 'aria-label': `${label} weight` } }}
          >
            {weights.map((one) => (
              <MenuItem key={one.value} value={one.value}>
                {one.label}
              </MenuItem>
            ))}
          </Select>
        </Box>
        <Box
          sx={{
            fontFamily: cssFamily(family),
            fontSize: sizePx,
            fontWeight: weight ?? usual,
            opacity: family ? 1 : 0.45,
          }}
        >
          {sample}
        </Box>
      </Section>
    )
  })
}
