import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Divider from '@mui/material/Divider'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import { useEffect, useState, type KeyboardEvent } from 'react'
import {
  createSlideGroup,
  newSlideGroupId,
  refreshSlideGroups,
} from '../../services/projectFolder/library/slideGroups.ts'
import { useSlideGroups } from '../../services/projectFolder/library/useSlideGroups.ts'

interface Props {
  /** Where the menu opens; closed without one. */
  place: { left: number; top: number } | null
  onClose: () => void
  currentGroupId: string | null
  onAssign: (groupId: string | null) => void
}
const firstColor = '#2196f3'

const Swatch = ({ color }: { color: string }) => (
  <Box component="span" sx={{ width: 12, height: 12, mr: 1, borderRadius: '3px' }} style={{ background: color }} />
)

function NewGroupForm({ onAdd, onCancel }: { onAdd: (name: string, color: string) => void; onCancel: () => void }) {
  const [name, setName] = useState('')
  const [color, setColor] = useState(firstColor)
  const trimmed = name.trim()
  const add = () => trimmed && onAdd(trimmed, color)
  const onKeyDown = (event: KeyboardEvent) => {
    // The menu would take letters as a search and Escape as its end.
    event.stopPropagation()
    if (event.key === 'Escape') onCancel()
    if (event.key === 'Enter' && (event.target as HTMLElement).tagName === 'INPUT') add()
  }
  return (
    <Box component="li" role="none" onKeyDown={onKeyDown} sx={{ display: 'grid', gap: 1, px: 1.5, py: 1 }}>
      <Box sx={{ display: 'flex', gap: 1, alignItems: 'center' }}>
        <Box
          component="input"
          type="color"
          aria-label="New group color"
          value={color}
          onChange={({ currentTarget }) => setColor(currentTarget.value)}
          sx={{ width: 28, height: 28, p: 0, border: 0, bgcolor: 'transparent' }}
        />
        <Box
          component="input"
          // eslint-disable-next-line jsx-a11y/no-autofocus
          autoFocus
          aria-label="New group name"
          placeholder="Group name"
          value={name}
          onChange={({ currentTarget }) => setName(currentTarget.value)}
          sx={{
            width: 140,
            p: 0.75,
            font: 'inherit',
            color: 'text.primary',
            bgcolor: 'var(--bg-elevated)',
            border: '1px solid var(--border-default)',
            borderRadius: 'var(--radius-sm)',
          }}
        />
      </Box>
      <Box sx={{ display: 'flex', justifyContent: 'end', gap: 1 }}>
        <Button size="small" color="inherit" onClick={onCancel}>
          Cancel
        </Button>
        <Button size="small" variant="contained" disabled={!trimmed} onClick={add}>
          Add
        </Button>
      </Box>
    </Box>
  )
}

/** The part of a song, or whatever else a slide belongs to. */
export function SlideGroupPickerMenu({ place, onClose, currentGroupId, onAssign }: Props) {
  const groups = useSlideGroups()
  const [isAdding, setIsAdding] = useState(false)
  const isOpen = place !== null
  // The menu is there as long as the panel, and others add groups meanwhile.
  useEffect(() => {
    if (isOpen) void refreshSlideGroups()
  }, [isOpen])
  const close = () => {
    setIsAdding(false)
    onClose()
  }
  const assign = (groupId: string | null) => () => {
    onAssign(groupId)
    close()
  }
  const add = async (name: string, displayColor: string) => {
    try {
      const { id } = await createSlideGroup({ id: newSlideGroupId(), name, displayColor })
      onAssign(id)
    } catch (error) {
      console.error('[SlideGroupPickerMenu] Failed to create group', error)
    }
    close()
  }
  return (
    <Menu
      open={isOpen}
      onClose={close}
      anchorReference="anchorPosition"
      {...(place && { anchorPosition: place })}
      disableAutoFocusItem
      slotProps={{ paper: { sx: { minWidth: 180 } }, list: { dense: true, 'aria-label': 'Group' } }}
    >
      {!groups.length && <MenuItem disabled>No groups defined</MenuItem>}
      {groups.map(({ id, name, displayColor }) => (
        <MenuItem key={id} onClick={assign(id)} sx={{ fontWeight: id === currentGroupId ? 700 : 400 }}>
          <Swatch color={displayColor} />
          {id === currentGroupId ? `${name} ✓` : name}
        </MenuItem>
      ))}
      <Divider />
      <MenuItem onClick={assign(null)}>No group</MenuItem>
      <Divider />
      {isAdding ? (
        <NewGroupForm onAdd={(name, color) => void add(name, color)} onCancel={() => setIsAdding(false)} />
      ) : (
        <MenuItem onClick={() => setIsAdding(true)}>New Group…</MenuItem>
      )}
    </Menu>
  )
}
