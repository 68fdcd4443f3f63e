import ExpandMore from '@mui/icons-material/ExpandMore'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Divider from '@mui/material/Divider'
import IconButton from '@mui/material/IconButton'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import Tooltip from '@mui/material/Tooltip'
import { useState, type ComponentType, type MouseEvent, type ReactNode } from 'react'

/** So that the text keeps its cursor and its selection. */
export const keepFocus = (press: MouseEvent): void => press.preventDefault()

export const ToolbarRow = ({ label, children }: { label: string; children: ReactNode }) => (
  <Box
    role="toolbar"
    aria-label={label}
    sx={{
      display: 'flex',
      flexWrap: 'wrap',
      alignItems: 'center',
      gap: 0.25,
      minHeight: 38,
      px: 1,
      bgcolor: 'var(--bg-paper)',
      borderBottom: '1px solid var(--border-default)',
    }}
  >
    {children}
  </Box>
)
export const ToolbarGap = () => <Divider orientation="vertical" flexItem sx={{ mx: 0.5, my: 1 }} />

interface ToolButtonProps {
  label: string
  Icon: ComponentType<{ sx?: object }>
  isOn?: boolean
  disabled?: boolean
  onClick: () => unknown
}
export const ToolButton = ({ label, Icon, isOn, disabled, onClick }: ToolButtonProps) => (
  <Tooltip title={label} describeChild disableInteractive>
    <span>
      <IconButton
        size="small"
        aria-label={label}
        aria-pressed={isOn}
        disabled={disabled}
        onMouseDown={keepFocus}
        onClick={() => onClick()}
        sx={{ borderRadius: 1, ...(isOn && { color: 'primary.main', bgcolor: 'action.selected' }) }}
      >
        <Icon sx={{ fontSize: 18 }} />
      </IconButton>
    </span>
  </Tooltip>
)

interface ToolChoiceProps<Value> {
  label: string
  value: Value
  options: readonly { value: Value; label: string }[]
  /** In place of the chosen option's label. */
  shown?: ReactNode
  width?: number
  onChange: (value: Value) => unknown
}
export function ToolChoice<Value>({ label, value, options, shown, width, onChange }: ToolChoiceProps<Value>) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const choose = (chosen: Value) => {
    setAnchor(null)
    onChange(chosen)
  }
  return (
    <>
      <Button
        size="small"
        color="inherit"
        title={label}
        aria-label={label}
        aria-haspopup="menu"
        endIcon={<ExpandMore />}
        onMouseDown={keepFocus}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
        sx={{ minWidth: width ?? 0, px: 0.75, justifyContent: 'space-between', '& .MuiButton-endIcon': { ml: 0 } }}
      >
        {shown ?? options.find((option) => option.value === value)?.label}
      </Button>
      <Menu open={anchor !== null} anchorEl={anchor} onClose={() => setAnchor(null)} transitionDuration={0}>
        {options.map((option) => (
          <MenuItem key={option.label} dense selected={option.value === value} onClick={() => choose(option.value)}>
            {option.label}
          </MenuItem>
        ))}
      </Menu>
    </>
  )
}
