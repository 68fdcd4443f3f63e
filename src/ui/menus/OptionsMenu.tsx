import Check from '@mui/icons-material/Check'
import ListItemText from '@mui/material/ListItemText'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import { useEffect, useRef, useState, type SyntheticEvent } from 'react'

export interface MenuOption {
  /** Where labels can be alike. */
  id?: string
  label: string
  act: () => unknown
  isRisky?: boolean
  /** For an entry that is one of several choices. */
  isOn?: boolean
  isDisabled?: boolean | undefined
  /** A second, smaller line. */
  note?: string
  /** A line is drawn below it. */
  endsGroup?: boolean
}
interface Props {
  entries: MenuOption[]
  /** Its button, or the pointer's place. */
  anchor: HTMLElement | { left: number; top: number } | null
  /** A menu at the pointer keeps its place while it fades. */
  isOpen?: boolean
  close: () => void
}
/** What can be done with one card of a list. */
export function OptionsMenu({ entries, anchor, isOpen = anchor !== null, close }: Props) {
  const chosen = useRef<MenuOption | null>(null)
  // The closing menu gives the focus back to its button, and would take it from a field that opens before.
  const act = () => {
    const entry = chosen.current
    chosen.current = null
    entry?.act()
  }
  const place =
    anchor && 'left' in anchor
      ? { anchorReference: 'anchorPosition' as const, anchorPosition: anchor }
      : { anchorEl: anchor }
  return (
    <Menu open={isOpen} {...place} onClose={close} slotProps={{ transition: { onExited: act } }}>
      {entries.map((entry) => (
        <MenuItem
          key={entry.id ?? entry.label}
          {...(entry.isOn !== undefined && { role: 'menuitemradio', 'aria-checked': entry.isOn })}
          divider={entry.endsGroup ?? false}
          disabled={entry.isDisabled ?? false}
          onClick={() => {
            chosen.current = entry
            close()
          }}
          sx={entry.isRisky ? { color: 'error.main' } : {}}
        >
          {entry.isOn !== undefined && <Check sx={{ mr: 1, fontSize: 16, opacity: entry.isOn ? 1 : 0 }} />}
          {entry.note ? <ListItemText primary={entry.label} secondary={entry.note} /> : entry.label}
        </MenuItem>
      ))}
    </Menu>
  )
}

const closeAfterMs = 150

/** A menu that opens under a resting pointer, and waits a moment for it to cross the gap to the menu. */
export function useHoverMenu(openAfterMs = 0) {
  const [anchorEl, setAnchorEl] = useState<Element | null>(null)
  const timers = useRef<Partial<Record<'open' | 'close', number>>>({})
  const drop = (name: 'open' | 'close') => window.clearTimeout(timers.current[name])
  const close = () => {
    drop('open')
    drop('close')
    setAnchorEl(null)
  }
  const open = (event: SyntheticEvent) => {
    drop('open')
    drop('close')
    setAnchorEl(event.currentTarget)
  }
  useEffect(() => {
    const pending = timers.current
    return () => Object.values(pending).forEach((timer) => window.clearTimeout(timer))
  }, [])
  return {
    anchorEl,
    open,
    openOnHover(event: SyntheticEvent) {
      if (!openAfterMs) return open(event)
      const { currentTarget } = event
      drop('open')
      timers.current.open = window.setTimeout(() => setAnchorEl(currentTarget), openAfterMs)
    },
    cancelHoverOpen: () => drop('open'),
    closeOnSiblingHover() {
      drop('close')
      timers.current.close = window.setTimeout(close, closeAfterMs)
    },
    keepOpen: () => drop('close'),
    close,
  }
}
