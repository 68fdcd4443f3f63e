import Autocomplete from '@mui/material/Autocomplete'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { filterSlideTypeOptions, type SlideTypeOption } from '../../content/quickCreate/slideTypes.ts'

interface Props {
  options: readonly SlideTypeOption[]
  value: string
  onChange: (id: string) => void
}

export function QuickCreateTypePicker({ options, value, onChange }: Props) {
  /** Null while the list is closed. */
  const [search, setSearch] = useState<string | null>(null)
  const selected = options.find(({ id }) => id === value) ?? options[0]
  return (
    <Autocomplete
      disableClearable
      autoHighlight
      size="small"
      options={options}
      value={selected}
      inputValue={search ?? selected?.label ?? ''}
      isOptionEqualToValue={(a, b) => a.id === b.id}
      filterOptions={(all) => filterSlideTypeOptions(all, search ?? '')}
      noOptionsText="No matching slide type"
      onOpen={() => setSearch((typed) => typed ?? '')}
      onClose={() => setSearch(null)}
      onInputChange={(_event, text, reason) => reason === 'input' && setSearch(text)}
      onChange={(_event, option) => onChange(option.id)}
      renderInput={(field) => <TextField {...field} label="Type" placeholder="Find a type" />}
      sx={{ width: 220 }}
    />
  )
}
