import Divider from '@mui/material/Divider'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'

interface Props {
  anchorPosition: { top: number; left: number }
  hasSelection: boolean
  onClose: () => void
  onAddToCanvas: () => void
  onSetBackground: () => void
  onReplaceSelected: () => void
  onProperties: () => void
  onRevealInProject?: () => void
}

export function MediaTileMenu({ anchorPosition, hasSelection, onClose, ...actions }: Props) {
  const entry = (label: string, act: () => void, isDisabled = false) => (
    <MenuItem
      disabled={isDisabled}
      onClick={() => {
        act()
        onClose()
      }}
    >
      {label}
    </MenuItem>
  )
  return (
    <Menu
      open
      anchorReference="anchorPosition"
      anchorPosition={anchorPosition}
      onClose={onClose}
      transitionDuration={0}
    >
      {entry('Add to canvas', actions.onAddToCanvas)}
      {entry('Set as slide background', actions.onSetBackground)}
      {entry("Replace selected layer's media", actions.onReplaceSelected, !hasSelection)}
      <Divider />
      {entry('Properties', actions.onProperties)}
      {actions.onRevealInProject && entry('Reveal in project folder', actions.onRevealInProject)}
    </Menu>
  )
}
