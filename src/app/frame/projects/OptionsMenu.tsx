import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import { useRef } from 'react'

export interface MenuOption {
  label: string
  act: () => unknown
  isRisky?: boolean
  isDisabled?: boolean | undefined
}
interface Props {
  entries: MenuOption[]
  anchor: HTMLElement | null
  close: () => void
}
/** What can be done with one card of a list. */
export function OptionsMenu({ entries, anchor, close }: Props) {
  const chosen = useRef<MenuOption | null>(null)
  // The closing menu gives the focus back to its button, and would take it from a field that opens before.
  const act = () => {
    const entry = chosen.current
    chosen.current = null
    entry?.act()
  }
  return (
    <Menu open={anchor !== null} anchorEl={anchor} onClose={close} slotProps={{ transition: { onExited: act } }}>
      {entries.map((entry) => (
        <MenuItem
          key={entry.label}
          disabled={entry.isDisabled ?? false}
          onClick={() => {
            chosen.current = entry
            close()
          }}
          sx={entry.isRisky ? { color: 'error.main' } : {}}
        >
          {entry.label}
        </MenuItem>
      ))}
    </Menu>
  )
}
