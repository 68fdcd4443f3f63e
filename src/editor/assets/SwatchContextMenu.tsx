import Check from '@mui/icons-material/Check'
import Divider from '@mui/material/Divider'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import { roleSlotsOf } from '../../fills/resolveValue.ts'
import type { Swatch } from '../../fills/swatchRef.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { themeRoleSlots } from '../../layers/swatches/swatchPanelLists.ts'

type Operation = (() => void) | undefined
interface Props extends Partial<
  Record<
    | 'onApply'
    | 'onReplace'
    | 'onEdit'
    | 'onDelete'
    | 'onTogglePin'
    | 'onDuplicate'
    | 'onPromote'
    | 'onToggleUnlock'
    | 'onAssignRole',
    Operation
  >
> {
  open: boolean
  anchorPosition: { left: number; top: number }
  swatch: Swatch
  canEdit?: boolean
  isThemeProject?: boolean
  onClose: () => void
}

function entriesOf(props: Props): { label: string; run: Operation; isOff?: boolean }[] {
  const { swatch, isThemeProject, canEdit = swatch.permissions.editable } = props
  const apply = { label: 'Apply', run: props.onApply }
  if (swatch.ephemeral) return [apply, { label: 'Lock', run: props.onPromote }]
  const takesRoles = swatch.kind === 'color' || swatch.kind === 'font'
  return [
    apply,
    { label: 'Replace', run: props.onReplace, isOff: !swatch.permissions.replaceable },
    { label: 'Edit', run: canEdit ? props.onEdit : undefined },
    {
      label: roleSlotsOf(swatch).length ? 'Change roles…' : 'Assign role…',
      run: takesRoles ? props.onAssignRole : undefined,
    },
    { label: 'Duplicate', run: props.onDuplicate },
    { label: swatch.pinned ? 'Unlock' : 'Lock', run: props.onTogglePin },
    {
      label: swatch.unlocked ? 'Re-lock editing' : 'Unlock to edit',
      run: isThemeProject ? props.onToggleUnlock : undefined,
    },
  ]
}

export function SwatchContextMenu(props: Props) {
  const { open, anchorPosition, swatch, onClose, onDelete } = props
  const closing = (run: Operation) => () => {
    onClose()
    run?.()
  }
  const deletes = onDelete && !swatch.ephemeral
  return (
    <Menu
      {...{ open, anchorPosition, onClose }}
      anchorReference="anchorPosition"
      slotProps={{ list: { dense: true, 'aria-label': swatch.name } }}
    >
      {entriesOf(props)
        .filter(({ run }) => run)
        .map(({ label, run, isOff = false }) => (
          <MenuItem key={label} disabled={isOff} onClick={closing(run)}>
            {label}
          </MenuItem>
        ))}
      {deletes && <Divider />}
      {deletes && (
        <MenuItem onClick={closing(onDelete)} sx={{ color: 'warning.main' }}>
          Delete
        </MenuItem>
      )}
    </Menu>
  )
}

/** Stays open, as a swatch can fill several slots. */
export function RoleSlotMenu({
  swatchId,
  anchorPosition,
  onClose,
}: Pick<Props, 'anchorPosition' | 'onClose'> & { swatchId: string }) {
  const swatch = useEditorStore((state) => state.swatches[swatchId])
  if (!swatch) return null
  const store = useEditorStore.getState()
  const toggle = (slot: string) => {
    // A slot that two swatches fill would be the one or the other by chance.
    for (const other of Object.values(store.swatches))
      if (other.id === swatchId || roleSlotsOf(other).includes(slot)) store.toggleRoleSlot(other.id, slot)
  }
  return (
    <Menu
      open
      {...{ anchorPosition, onClose }}
      anchorReference="anchorPosition"
      slotProps={{ list: { dense: true, 'aria-label': 'Roles' } }}
    >
      {themeRoleSlots
        .filter(({ kind }) => kind === swatch.kind)
        .map(({ id, label }) => (
          <MenuItem
            key={id}
            role="menuitemcheckbox"
            aria-checked={roleSlotsOf(swatch).includes(id)}
            onClick={() => toggle(id)}
          >
            <Check sx={{ fontSize: 16, mr: 1, opacity: Number(roleSlotsOf(swatch).includes(id)) }} />
            {label}
          </MenuItem>
        ))}
      <Divider />
      <MenuItem onClick={() => (store.assignRoleSlot(swatchId, null), onClose())}>No role</MenuItem>
    </Menu>
  )
}
