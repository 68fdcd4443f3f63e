import Divider from '@mui/material/Divider'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import { canRun, findCommand, runCommand, type ListedCommand } from '../../ui/commands/registry.ts'
import { showKeys } from '../../ui/keys/chords.ts'
import type { Point } from '../../fills/fill.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'

const groups: readonly (readonly string[])[] = [
  ['cut', 'copy', 'paste', 'duplicate', 'delete', 'move-to-new-slide'],
  ['copy-text-style', 'paste-text-style', 'slide-from-words'],
  ['copy-layer-style', 'paste-layer-style', 'save-style-swatch', 'extract-palette'],
  ['stretch-to-canvas', 'fit-text-to-width'],
  ['bring-to-front', 'bring-forward', 'send-backward', 'send-to-back'],
  ['group', 'ungroup', 'wrap-in-frame', 'flip-horizontal', 'flip-vertical', 'lock'],
  ['crop-picture', 'place-picture'],
  ['convert-to-outlines', 'convert-to-path', 'convert-to-masking-group', 'save-as-component', 'update-component'],
  ['export-layer-png', 'export-layer-svg'],
]

export interface ContextMenuPlace extends Point {
  /** It can't be chosen, so nothing else leads to it. */
  lockedLayerId?: string
}
interface Props {
  place: ContextMenuPlace | null
  onClose: () => void
}

/** What can be done with the chosen layers, by the same commands as in the menus. */
export function CanvasContextMenu({ place, onClose }: Props) {
  if (!place) return null
  const state = useEditorStore.getState()
  const offered = groups
    .map((ids) => ids.flatMap((id) => findCommand(id) ?? []).filter((command) => canRun(command, state)))
    .filter((commands) => commands.length)
  const run = (command: ListedCommand) => () => {
    onClose()
    runCommand(command.id)
  }
  const unlock = () => {
    onClose()
    state.updateLayer(place.lockedLayerId!, { locked: false })
    state.pushHistory(true)
    state.selectLayer(place.lockedLayerId!, false, false)
  }
  return (
    <Menu
      open
      transitionDuration={0}
      onClose={onClose}
      onContextMenu={(event) => event.preventDefault()}
      anchorReference="anchorPosition"
      anchorPosition={{ left: place.x, top: place.y }}
      slotProps={{ list: { dense: true, 'aria-label': 'Layer' } }}
    >
      {place.lockedLayerId && <MenuItem onClick={unlock}>Unlock</MenuItem>}
      {offered.flatMap((commands, index) => [
        ...(index ? [<Divider key={`line ${index}`} />] : []),
        ...commands.map((command) => (
          <MenuItem key={command.id} onClick={run(command)} sx={{ justifyContent: 'space-between', gap: 4 }}>
            {command.title}
            {command.keys[0] && <small aria-hidden>{showKeys(command.keys[0])}</small>}
          </MenuItem>
        )),
      ])}
      {!offered.length && !place.lockedLayerId && <MenuItem disabled>Nothing is chosen</MenuItem>}
    </Menu>
  )
}
