import LinkOff from '@mui/icons-material/LinkOff'
import Box from '@mui/material/Box'
import MenuItem from '@mui/material/MenuItem'
import MenuList from '@mui/material/MenuList'
import Popover from '@mui/material/Popover'
import { useState } from 'react'
import {
  listBindingItems,
  rankBindingSuggestions,
  searchBindingItems,
  type BindingItem,
} from '../../services/providers/bindingItems.ts'
import { useProviders } from '../../services/providers/useProviders.ts'
import { FieldButton } from '../fields/FieldButton.tsx'
import { Caption } from '../fields/fieldLayout.tsx'
import { fieldLook, inputLook } from '../fields/fieldLook.ts'

/** Has one of the three ids, by the kind of its slot. */
export interface PickedBinding {
  providerId: string
  actionId?: string
  feedbackId?: string
  variableId?: string
}
interface Props {
  /** Null while it is closed. */
  anchorEl: HTMLElement | null
  onClose: () => void
  /** "action", "boolean", or the shape of the value that is wanted. */
  slotShape: string
  value: PickedBinding | null | undefined
  /** Null takes the binding away. */
  onChange: (binding: PickedBinding | null) => void
  /** Those that the page already uses come first. */
  pageProviderIds?: readonly string[]
  pageName?: string
  providerIdFilter?: string
}

function BindingList({ query, onQuery, ...props }: Props & { query: string; onQuery: (query: string) => void }) {
  const { slotShape, value, providerIdFilter: only } = props
  const all = listBindingItems(useProviders(), slotShape).filter(({ providerId }) => !only || providerId === only)
  const items = query
    ? searchBindingItems(all, query, slotShape)
    : rankBindingSuggestions(all, slotShape, props, only ? Infinity : 5)
  const pick = (binding: PickedBinding | null) => {
    props.onChange(binding)
    props.onClose()
  }
  const rowOf = ({ providerId, providerLabel, id, name, kind }: BindingItem) => {
    const isBound = value?.providerId === providerId && value[`${kind}Id`] === id
    return (
      <MenuItem
        key={`${providerId} ${id}`}
        selected={isBound}
        onClick={() => pick({ providerId, [`${kind}Id`]: id })}
        sx={{ display: 'block', whiteSpace: 'normal' }}
      >
        <Box
          component="span"
          sx={{ fontSize: 'var(--font-size-xs)', color: 'text.secondary' }}
        >{`${providerLabel} > `}</Box>
        <Box component="span" sx={isBound ? { fontWeight: 700, color: 'primary.main' } : {}}>
          {name}
        </Box>
      </MenuItem>
    )
  }
  const nothing = query ? 'No matches' : only ? 'No variables on this source' : 'No compatible data sources'
  const placeholder = only ? 'Search…' : 'Search all bindings...'
  return (
    <Box sx={{ width: 260 }}>
      <Box sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between', height: 30, pl: 2, pr: 1 }}>
        <Caption>{query ? 'Search Results' : 'Suggestions'}</Caption>
        {value && (
          <FieldButton name="Clear the binding" isDestructive onClick={() => pick(null)}>
            <LinkOff />
          </FieldButton>
        )}
      </Box>
      <MenuList dense sx={{ maxHeight: 200, overflowY: 'auto', py: 0 }}>
        {items.length ? (
          items.map(rowOf)
        ) : (
          <MenuItem disabled sx={{ fontStyle: 'italic' }}>
            {nothing}
          </MenuItem>
        )}
      </MenuList>
      <Box sx={{ mt: 0.5, p: 1, borderTop: '1px solid var(--border-default)' }}>
        <Box sx={fieldLook}>
          <Box
            component="input"
            autoFocus
            aria-label={placeholder}
            placeholder={placeholder}
            value={query}
            onChange={({ currentTarget }) => onQuery(currentTarget.value)}
            sx={inputLook}
          />
        </Box>
      </Box>
    </Box>
  )
}

/** Binds one slot to something that a provider offers: a few likely ones at once, all others by a search. */
export function BindingPickerPopover(props: Props) {
  const { anchorEl, onClose } = props
  const [query, setQuery] = useState('')
  return (
    <Popover
      open={anchorEl !== null}
      anchorEl={anchorEl}
      onClose={onClose}
      transitionDuration={0}
      anchorOrigin={{ vertical: 'bottom', horizontal: 'left' }}
      slotProps={{ paper: { role: 'dialog', 'aria-label': 'Bindings', tabIndex: -1 } }}
    >
      <BindingList {...props} query={query} onQuery={setQuery} />
    </Popover>
  )
}
