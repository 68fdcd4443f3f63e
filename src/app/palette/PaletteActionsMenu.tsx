import ListItemIcon from '@mui/material/ListItemIcon'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import type { PaletteAction } from '../../ui/palette/types.ts'

interface Props {
  anchor: HTMLElement
  actions: readonly PaletteAction[]
  run: (action: PaletteAction) => void
  close: () => void
}
/** What else can be done with a result. */
export const PaletteActionsMenu = ({ anchor, actions, run, close }: Props) => (
  <Menu
    open
    anchorEl={anchor}
    onClose={close}
    anchorOrigin={{ vertical: 'bottom', horizontal: 'right' }}
    transformOrigin={{ vertical: 'top', horizontal: 'right' }}
  >
    {actions.map((action) => (
      <MenuItem key={action.id} onClick={() => run(action)}>
        <ListItemIcon>
          <action.Icon sx={{ fontSize: 18 }} />
        </ListItemIcon>
        {action.label}
      </MenuItem>
    ))}
  </Menu>
)
