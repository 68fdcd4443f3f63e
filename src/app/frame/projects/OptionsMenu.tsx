import Check from '@mui/icons-material/Check'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import { useRef } from 'react'

export interface MenuOption {
  /** Where labels can be alike. */
  id?: string
  label: string
  act: () => unknown
  isRisky?: boolean
  /** For an entry that is one of several choices. */
  isOn?: boolean
  isDisabled?: boolean | undefined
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
          disabled={entry.isDisabled ?? false}
          onClick={() => {
            chosen.current = entry
            close()
          }}
          sx={entry.isRisky ? { color: 'error.main' } : {}}
        >
          {entry.isOn !== undefined && <Check sx={{ mr: 1, fontSize: 16, opacity: entry.isOn ? 1 : 0 }} />}
          {entry.label}
        </MenuItem>
      ))}
    </Menu>
  )
}
