import ChevronRight from '@mui/icons-material/ChevronRight'
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Collapse from '@mui/material/Collapse'
import IconButton from '@mui/material/IconButton'
import Switch from '@mui/material/Switch'
import { useState, type ReactNode } from 'react'

interface Props {
  label: string
  /** Said beside the label, such as an opacity. */
  note?: string
  enabled: boolean
  onToggle: (isOn: boolean) => void
  isExpanded: boolean
  onExpand: () => void
  onDelete: () => void
  children: ReactNode
}

const titleLook = {
  flex: 1,
  minWidth: 0,
  height: 32,
  gap: 0.25,
  justifyContent: 'start',
  fontSize: 'var(--font-size-sm)',
  '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: -2 },
}

/** One adjustment, style or effect of a layer, which opens to its controls. */
export const AdjustmentRow = ({ label, note, enabled, onToggle, isExpanded, onExpand, onDelete, children }: Props) => (
  <Box
    role="group"
    aria-label={label}
    sx={{ minWidth: 0, border: '1px solid var(--border-default)', borderRadius: 'var(--radius-sm)' }}
  >
    <Box sx={{ display: 'flex', alignItems: 'center', bgcolor: enabled ? 'rgba(74, 158, 255, 0.1)' : undefined }}>
      <ButtonBase
        aria-expanded={isExpanded}
        onClick={onExpand}
        sx={{ ...titleLook, color: enabled ? 'text.primary' : 'text.disabled' }}
      >
        <ChevronRight
          sx={{ fontSize: 18, transition: 'transform 0.2s', transform: isExpanded ? 'rotate(90deg)' : 'none' }}
        />
        {label}
      </ButtonBase>
      {note && <Box sx={{ fontSize: 'var(--font-size-xs)', color: 'text.secondary', mr: 0.5 }}>{note}</Box>}
      <IconButton
        size="small"
        aria-label={`Remove ${label}`}
        onClick={onDelete}
        sx={{ '&:hover': { color: 'error.main' } }}
      >
        <DeleteOutlined sx={{ fontSize: 17 }} />
      </IconButton>
      <Switch
        size="small"
        checked={enabled}
        onChange={(_event, isOn) => onToggle(isOn)}
        slotProps={{ input: { 'aria-label': `Show ${label}` } }}
      />
    </Box>
    <Collapse in={isExpanded} unmountOnExit>
      <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)', gap: 0.75, p: 1, '&:empty': { p: 0 } }}>
        {children}
      </Box>
    </Collapse>
  </Box>
)

/** Which rows of a section are open. */
export function useExpandedRows() {
  const [expanded, setExpanded] = useState<readonly string[]>([])
  return {
    open: (id: string) => setExpanded([...expanded, id]),
    propsOf: (id: string) => ({
      isExpanded: expanded.includes(id),
      onExpand: () => setExpanded(expanded.includes(id) ? expanded.filter((one) => one !== id) : [...expanded, id]),
    }),
  }
}
