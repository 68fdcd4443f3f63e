import Box from '@mui/material/Box'
import List from '@mui/material/List'
import ListItemButton from '@mui/material/ListItemButton'
import ListSubheader from '@mui/material/ListSubheader'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import type { ControlSurfaceProvider } from '../../services/providers/records.ts'
import { useProviders } from '../../services/providers/useProviders.ts'

export interface PickedItem {
  providerId: string
  itemId: string
}
export interface ProviderItemPickerProps {
  type: 'action' | 'feedback' | 'variable'
  selected: PickedItem | null | undefined
  /** Null when the selected item was clicked again. */
  onChange: (item: PickedItem | null) => void
  autoFocus?: boolean
}

/** A short list is read faster than a search is typed. */
const SEARCH_FROM_ITEMS = 20
const note = { p: 1.5, fontSize: 13, color: 'text.secondary' }

/** The actions, feedbacks or variables that there are, under their providers. */
export function ProviderItemPicker({ type, selected, onChange, autoFocus = false }: ProviderItemPickerProps) {
  const [query, setQuery] = useState('')
  const providers = [...useProviders().values()]
  const itemsOf = (provider: ControlSurfaceProvider) => [...provider[`${type}s`].values()]
  const count = providers.flatMap(itemsOf).length
  const rowsOf = (provider: ControlSurfaceProvider) => {
    const items = itemsOf(provider).filter(({ name }) =>
      `${provider.label} ${name}`.toLowerCase().includes(query.trim().toLowerCase()),
    )
    const rows = items.map(({ id, name }) => {
      const isSelected = selected?.providerId === provider.id && selected.itemId === id
      const pick = () => onChange(isSelected ? null : { providerId: provider.id, itemId: id })
      return (
        <ListItemButton
          key={`${provider.id} ${id}`}
          role="option"
          aria-selected={isSelected}
          selected={isSelected}
          onClick={pick}
          sx={{ fontSize: 13 }}
        >
          {name}
        </ListItemButton>
      )
    })
    const heading = (
      <ListSubheader
        key={provider.id}
        component="div"
        disableSticky
        sx={{ bgcolor: 'transparent', fontSize: 11, lineHeight: '28px', textTransform: 'uppercase' }}
      >
        {provider.label}
      </ListSubheader>
    )
    return rows.length ? [heading, ...rows] : []
  }
  const rows = providers.flatMap(rowsOf)
  if (!count) return <Box sx={note}>{`No source offers any ${type}s.`}</Box>
  return (
    <>
      {count >= SEARCH_FROM_ITEMS && (
        <Box sx={{ p: 1, pb: 0 }}>
          <TextField
            size="small"
            fullWidth
            autoFocus={autoFocus}
            placeholder="Search…"
            value={query}
            onChange={({ target }) => setQuery(target.value)}
          />
        </Box>
      )}
      <List
        dense
        component="div"
        role="listbox"
        aria-label={`Choose ${type}`}
        sx={{ maxHeight: 'min(440px, 60vh)', overflowY: 'auto' }}
      >
        {rows.length ? rows : <Box sx={note}>No matches</Box>}
      </List>
    </>
  )
}
