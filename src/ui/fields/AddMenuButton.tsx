import Add from '@mui/icons-material/Add'
import Button from '@mui/material/Button'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import { useState, type ReactNode } from 'react'
import type { MenuRow } from './SearchMenu.tsx'

type Props = { label: string; disabled?: boolean } & (
  | { rows: readonly Pick<MenuRow, 'key' | 'label' | 'icon' | 'refusal' | 'choose'>[] }
  | { menu: (anchor: HTMLElement, close: () => void) => ReactNode }
)

/** At the foot of a list: what can be added to it, as a few rows or in a menu of the owner's making. */
export function AddMenuButton(props: Props) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const close = () => setAnchor(null)
  return (
    <>
      <Button
        size="small"
        color="inherit"
        startIcon={<Add />}
        aria-haspopup="menu"
        disabled={props.disabled || ('rows' in props && !props.rows.length)}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
        sx={{ justifySelf: 'start', whiteSpace: 'nowrap' }}
      >
        {props.label}
      </Button>
      {anchor && 'menu' in props && props.menu(anchor, close)}
      {anchor && 'rows' in props && (
        <Menu open transitionDuration={0} anchorEl={anchor} onClose={close} slotProps={{ list: { dense: true } }}>
          {props.rows.map(({ key, label, icon, refusal, choose }) => (
            <MenuItem
              key={key}
              aria-label={label}
              title={refusal}
              disabled={!!refusal}
              // Or nobody would learn why.
              style={{ pointerEvents: 'auto' }}
              sx={{ gap: 1, minWidth: 180, '& > svg': { fontSize: 17, color: 'text.secondary' } }}
              onClick={() => {
                if (refusal) return
                close()
                choose()
              }}
            >
              {icon}
              {label}
            </MenuItem>
          ))}
        </Menu>
      )}
    </>
  )
}
