import ChevronRight from '@mui/icons-material/ChevronRight'
import ExpandMore from '@mui/icons-material/ExpandMore'
import Box from '@mui/material/Box'
import Checkbox from '@mui/material/Checkbox'
import Chip from '@mui/material/Chip'
import FormControlLabel from '@mui/material/FormControlLabel'
import IconButton from '@mui/material/IconButton'
import MenuItem from '@mui/material/MenuItem'
import Select from '@mui/material/Select'
import { FormatShape } from '../../ui/formats/FormatShape.tsx'
import type { OfferedFormat } from '../offeredFormats.ts'
import { resolutions, type FormatChoices, type Resolution } from './useFormatChoices.ts'

interface RowProps {
  format: OfferedFormat
  choices: FormatChoices
  /** Documents have a resolution of their own. */
  hasResolution: boolean
}

function Variants({ format, choices }: Omit<RowProps, 'hasResolution'>) {
  const isSelected = choices.isSelected(format.id)
  return (
    <Box sx={{ pl: 6, pb: 0.5, display: 'grid', opacity: isSelected ? 1 : 0.5 }}>
      {format.variants.map(({ id, name }) => {
        const isOn = choices.variantIdsOf(format.id).includes(id)
        return (
          <FormControlLabel
            key={id}
            label={name}
            disabled={!isSelected}
            sx={{ '& .MuiFormControlLabel-label': { opacity: isOn ? 1 : 0.6 } }}
            control={
              <Checkbox
                size="small"
                checked={isOn}
                onChange={() => choices.toggleVariant(format.id, id)}
                sx={{ py: 0.25 }}
              />
            }
          />
        )
      })}
    </Box>
  )
}

function FormatRow({ format, choices, hasResolution }: RowProps) {
  const { id, label, width, height, variants } = format
  const [isSelected, isOpen] = [choices.isSelected(id), choices.isOpen(id)]
  const chosen = choices.variantIdsOf(id).length
  const hasVariants = variants.length > 1
  const isMixed = hasVariants && isSelected && chosen > 0 && chosen < variants.length
  return (
    <Box sx={{ borderRadius: 1, bgcolor: isSelected ? 'action.selected' : 'transparent' }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, pr: 1, minHeight: 40 }}>
        <IconButton
          size="small"
          aria-label={`Variants of ${label}`}
          aria-expanded={isOpen}
          disabled={!hasVariants}
          onClick={() => choices.toggleOpen(id)}
          sx={{ visibility: hasVariants ? 'visible' : 'hidden', mr: -1 }}
        >
          {isOpen ? <ExpandMore fontSize="small" /> : <ChevronRight fontSize="small" />}
        </IconButton>
        <FormControlLabel
          sx={{ flex: 1, minWidth: 0, mr: 0, '& .MuiFormControlLabel-label': { minWidth: 0 } }}
          control={
            <Checkbox
              size="small"
              checked={isSelected}
              indeterminate={isMixed}
              onChange={() => choices.toggleFormat(id)}
            />
          }
          label={
            <Box sx={{ display: 'flex', alignItems: 'center', gap: 1 }}>
              <FormatShape format={format} />
              <Box component="span" sx={{ overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' }}>
                {label}
              </Box>
              {hasVariants && <Chip size="small" label={`${chosen}/${variants.length}`} sx={{ height: 20 }} />}
            </Box>
          }
        />
        <Box sx={{ fontSize: 12, color: 'text.secondary', fontVariantNumeric: 'tabular-nums' }}>
          {`${width}×${height}`}
        </Box>
        {hasResolution && (
          <Select
            size="small"
            value={choices.resolutionOf(id)}
            disabled={!isSelected}
            slotProps={{ input: { 'aria-label': `Resolution of ${label}` } }}
            onChange={({ target }) => choices.setResolution(id, target.value as Resolution)}
            sx={{ width: 104, '& .MuiSelect-select': { py: 0.5, fontSize: 13 } }}
          >
            {resolutions.map((one) => (
              <MenuItem key={one.value} value={one.value}>
                {one.label}
              </MenuItem>
            ))}
          </Select>
        )}
      </Box>
      {isOpen && hasVariants && <Variants format={format} choices={choices} />}
    </Box>
  )
}

interface Props {
  formats: readonly OfferedFormat[]
  choices: FormatChoices
  hasResolution: boolean
}
export const FormatRows = ({ formats, choices, hasResolution }: Props) => (
  <Box sx={{ display: 'grid', gap: 0.5 }}>
    {formats.map((format) => (
      <FormatRow key={format.id} format={format} choices={choices} hasResolution={hasResolution} />
    ))}
  </Box>
)
