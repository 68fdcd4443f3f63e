import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import Link from '@mui/material/Link'
import { hasFacets, noFacets, type FontFacets } from './fontChoices.ts'
import { fontFeelings, fontStructures } from './fontClasses.ts'

interface FacetsProps {
  facets: FontFacets
  onChange: (facets: FontFacets) => void
}
const rows = [
  { key: 'structures', label: 'Structure', options: fontStructures },
  { key: 'feelings', label: 'Feeling', options: fontFeelings },
] as const

const toggled = (values: readonly string[], value: string): string[] =>
  values.includes(value) ? values.filter((one) => one !== value) : [...values, value]

export const FontPickerFacets = ({ facets, onChange }: FacetsProps) => (
  <Box sx={{ px: 1, pb: 1, display: 'grid', gap: 0.5 }}>
    {rows.map(({ key, label, options }) => (
      <Box
        key={key}
        role="group"
        aria-label={label}
        sx={{ display: 'flex', gap: 0.5, overflowX: 'auto', scrollbarWidth: 'none' }}
      >
        {options.map(({ value, label: name }) => {
          const isOn = facets[key].includes(value)
          return (
            <Chip
              key={value}
              size="small"
              label={name}
              aria-pressed={isOn}
              color={isOn ? 'primary' : 'default'}
              variant={isOn ? 'filled' : 'outlined'}
              onClick={() => onChange({ ...facets, [key]: toggled(facets[key], value) })}
            />
          )
        })}
      </Box>
    ))}
    {hasFacets(facets) && (
      <Link
        component="button"
        type="button"
        variant="caption"
        onClick={() => onChange(noFacets)}
        sx={{ justifySelf: 'start' }}
      >
        Clear filters
      </Link>
    )}
  </Box>
)
