import Search from '@mui/icons-material/Search'
import Box from '@mui/material/Box'
import InputBase from '@mui/material/InputBase'
import ListItemText from '@mui/material/ListItemText'
import ListSubheader from '@mui/material/ListSubheader'
import MenuItem from '@mui/material/MenuItem'
import { useState, type KeyboardEvent } from 'react'
import type { AdjustmentId } from '../../../layers/adjustments.ts'
import { AddButton, captionLook } from './AddButton.tsx'
import { adjustmentKinds, findAdjustments } from './adjustmentKinds.ts'

/** The menu would take letters as a jump to one of its rows. */
function searchKeys(event: KeyboardEvent<HTMLElement>): void {
  if (event.key === 'Escape' || event.key === 'Tab') return
  event.stopPropagation()
  if (event.key !== 'ArrowDown' && event.key !== 'Enter') return
  event.preventDefault()
  const first = event.currentTarget.closest('[role=menu]')?.querySelector<HTMLElement>('[role=menuitem]')
  if (event.key === 'Enter') first?.click()
  else first?.focus()
}

export function AdjustmentPicker({
  offered,
  onSelect,
}: {
  offered: readonly AdjustmentId[]
  onSelect: (id: AdjustmentId) => void
}) {
  const [query, setQuery] = useState('')
  const groups = findAdjustments(offered, query)
  const search = (
    <Box key="search" sx={{ px: 2, pb: 0.5 }}>
      <InputBase
        autoFocus
        fullWidth
        placeholder="Search adjustments…"
        inputProps={{ 'aria-label': 'Search adjustments' }}
        startAdornment={<Search sx={{ fontSize: 17, mr: 1, color: 'text.secondary' }} />}
        value={query}
        onChange={({ target }) => setQuery(target.value)}
        onKeyDown={searchKeys}
      />
      {!groups.length && <Box sx={{ py: 1, color: 'text.secondary' }}>No adjustments match "{query.trim()}"</Box>}
    </Box>
  )
  const rows = (close: () => void) =>
    groups.flatMap(({ group, ids }) => [
      <ListSubheader key={group} sx={captionLook}>
        {group}
      </ListSubheader>,
      ...ids.map((id) => (
        <MenuItem
          key={id}
          aria-label={adjustmentKinds[id].label}
          onClick={() => {
            close()
            onSelect(id)
          }}
        >
          <ListItemText primary={adjustmentKinds[id].label} secondary={adjustmentKinds[id].hint} />
        </MenuItem>
      )),
    ])
  return (
    <AddButton
      label="Add adjustment"
      leavesFocus
      disabled={!offered.length}
      onClose={() => setQuery('')}
      rows={(close) => [search, ...rows(close)]}
    />
  )
}
