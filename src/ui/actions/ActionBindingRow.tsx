import type { SvgIconComponent } from '@mui/icons-material'
import ArrowDownward from '@mui/icons-material/ArrowDownward'
import ArrowDropDown from '@mui/icons-material/ArrowDropDown'
import ArrowUpward from '@mui/icons-material/ArrowUpward'
import Close from '@mui/icons-material/Close'
import DragIndicator from '@mui/icons-material/DragIndicator'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import IconButton from '@mui/material/IconButton'
import Popover from '@mui/material/Popover'
import { useState, type ReactNode } from 'react'
import {
  defaultOptions,
  describeAction,
  findProvider,
  useProviderBinding,
  type ProviderBinding,
} from '../../services/providers/index.ts'
import { ActionOptionFields } from './ActionOptionFields.tsx'
import { ProviderItemPicker, type PickedItem } from './ProviderItemPicker.tsx'

export const emptyAction: ProviderBinding = { providerId: '', actionId: '', options: {} }

interface ActionFieldProps {
  action: ProviderBinding
  onChange: (action: ProviderBinding) => void
  before?: ReactNode
  after?: ReactNode
}
/** One action: which, and its options. */
export function ActionField({ action, onChange, before, after }: ActionFieldProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const { action: offered } = useProviderBinding(action)
  const pick = (item: PickedItem | null) => {
    setAnchor(null)
    const picked = item && findProvider(item.providerId)?.actions.get(item.itemId)
    // What its fields show is stored: the first of a list may be another one next week.
    if (picked) onChange({ providerId: item.providerId, actionId: picked.id, options: defaultOptions(picked) })
  }
  return (
    <Box sx={{ p: 0.5, border: '1px solid var(--border-default)', borderRadius: 'var(--radius-md)' }}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.25 }}>
        {before}
        <Button
          color="inherit"
          aria-haspopup="listbox"
          endIcon={<ArrowDropDown />}
          onClick={({ currentTarget }) => setAnchor(currentTarget)}
          sx={{ flex: 1, minWidth: 0, justifyContent: 'start', textAlign: 'left' }}
        >
          {describeAction(action)}
        </Button>
        {after}
      </Box>
      {anchor && (
        <Popover
          open
          anchorEl={anchor}
          onClose={() => setAnchor(null)}
          anchorOrigin={{ vertical: 'bottom', horizontal: 'left' }}
          transitionDuration={0}
          slotProps={{ paper: { sx: { width: 300 } } }}
        >
          <ProviderItemPicker
            autoFocus
            type="action"
            selected={{ providerId: action.providerId, itemId: action.actionId }}
            onChange={pick}
          />
        </Popover>
      )}
      {offered && offered.options.length > 0 && (
        <Box sx={{ p: 1, pt: 1.5 }}>
          <ActionOptionFields
            fields={offered.options}
            values={action.options}
            onChange={(options) => onChange({ ...action, options })}
          />
        </Box>
      )}
      {action.actionId && !offered && (
        <Box sx={{ px: 1, pb: 0.5, fontSize: 12, color: 'warning.main' }}>Not available now. It is kept as it is.</Box>
      )}
    </Box>
  )
}

const RowButton = (props: { label: string; Icon: SvgIconComponent; disabled?: boolean; onClick: () => void }) => (
  <IconButton
    size="small"
    aria-label={props.label}
    title={props.label}
    disabled={props.disabled}
    onClick={props.onClick}
  >
    <props.Icon fontSize="small" />
  </IconButton>
)

export interface ActionBindingRowProps extends Pick<ActionFieldProps, 'action' | 'onChange'> {
  index: number
  count: number
  onRemove: () => void
  onMove: (to: number) => void
  onDragStart: () => void
}
/** An action as one of a list. */
export function ActionBindingRow({ index, count, onRemove, onMove, onDragStart, ...field }: ActionBindingRowProps) {
  const grip = count > 1 && (
    <Box
      role="img"
      aria-label="Reorder action"
      draggable
      onDragStart={onDragStart}
      sx={{ display: 'flex', cursor: 'grab' }}
    >
      <DragIndicator fontSize="small" color="disabled" />
    </Box>
  )
  const buttons = (
    <>
      <RowButton label="Move action up" Icon={ArrowUpward} disabled={!index} onClick={() => onMove(index - 1)} />
      <RowButton
        label="Move action down"
        Icon={ArrowDownward}
        disabled={index === count - 1}
        onClick={() => onMove(index + 1)}
      />
      {(count > 1 || field.action.providerId) && (
        <RowButton label={count > 1 ? 'Remove action' : 'Clear action'} Icon={Close} onClick={onRemove} />
      )}
    </>
  )
  return <ActionField {...field} before={grip} after={buttons} />
}
