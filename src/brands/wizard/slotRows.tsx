import Close from '@mui/icons-material/Close'
import EditOutlined from '@mui/icons-material/EditOutlined'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import IconButton from '@mui/material/IconButton'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useState, type ReactNode } from 'react'
import type { GradientFill } from '../../fills/fill.ts'
import { fillGradientToGradientValue, gradientValueToFillGradient } from '../../layers/swatches/propagateSwatch.ts'
import { ColorPickerPanel } from '../../ui/colors/ColorPickerPanel.tsx'
import { GradientPicker } from '../../ui/colors/GradientPicker.tsx'
import { gradientCss } from '../../ui/colors/gradientStops.ts'
import { PickerPopover } from '../../ui/colors/PickerPopover.tsx'
import { CommitTextField } from '../../ui/fields/CommitTextField.tsx'
import { checkerboard } from './mediaParts.tsx'

interface RowProps<Value> {
  label: string
  value: Value | undefined
  onValue: (value: Value) => void
  onClear: () => void
  onRename?: (name: string) => void
}
interface FrameProps extends Omit<RowProps<unknown>, 'onValue'> {
  paint: string | undefined
  text: string
  textName: string
  pickerWidthPx?: number
  children: ReactNode
}

function SlotLabel({ label, onRename }: Pick<FrameProps, 'label' | 'onRename'>) {
  const [isRenaming, setRenaming] = useState(false)
  if (!onRename)
    return (
      <Typography noWrap sx={{ flex: 1 }}>
        {label}
      </Typography>
    )
  if (isRenaming)
    return (
      <Box
        sx={{ flex: 1 }}
        onBlur={() => setRenaming(false)}
        ref={(box: HTMLElement | null) => box?.querySelector('input')?.focus()}
      >
        <CommitTextField
          label={`Name of ${label}`}
          value={label}
          onChange={onRename}
          onCommit={() => setRenaming(false)}
        />
      </Box>
    )
  return (
    <Box sx={{ flex: 1, minWidth: 0, display: 'flex', alignItems: 'center' }}>
      <Tooltip title="Click to rename" describeChild>
        <Typography noWrap onClick={() => setRenaming(true)} sx={{ cursor: 'text' }}>
          {label}
        </Typography>
      </Tooltip>
      <IconButton size="small" aria-label={`Rename ${label}`} onClick={() => setRenaming(true)}>
        <EditOutlined sx={{ fontSize: 14 }} />
      </IconButton>
    </Box>
  )
}

function SlotRow(props: FrameProps) {
  const { label, value, paint, text, textName, pickerWidthPx = 224, onClear, children } = props
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const open = ({ currentTarget }: { currentTarget: HTMLElement }) => setAnchor(currentTarget.parentElement)
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, minWidth: 0 }}>
      <ButtonBase
        aria-label={`Pick ${label}`}
        onClick={open}
        sx={{
          width: 28,
          height: 28,
          flex: 'none',
          borderRadius: 1,
          border: '1px solid var(--border-default)',
          background: paint ?? checkerboard,
        }}
      />
      <SlotLabel {...props} />
      <ButtonBase
        aria-label={`${label} ${textName}`}
        onClick={open}
        sx={{ flex: 'none', font: '12px monospace', opacity: value ? 0.9 : 0.45 }}
      >
        {text}
      </ButtonBase>
      <IconButton
        size="small"
        aria-label={`Clear ${label}`}
        onClick={onClear}
        sx={{ p: 0.25, visibility: value ? 'visible' : 'hidden' }}
      >
        <Close sx={{ fontSize: 14 }} />
      </IconButton>
      {anchor && (
        <PickerPopover anchor={anchor} label={label} widthPx={pickerWidthPx} onClose={() => setAnchor(null)}>
          {children}
        </PickerPopover>
      )}
    </Box>
  )
}

export const newColor = '#888888'
export const ColorSlotRow = ({ onValue, ...row }: RowProps<string>) => (
  <SlotRow {...row} paint={row.value} text={row.value?.toUpperCase() ?? 'Not set'} textName="hex value">
    <ColorPickerPanel color={row.value ?? newColor} offersSwatches={false} onChange={(hex) => onValue(hex)} />
  </SlotRow>
)

export function GradientSlotRow({ onValue, fallback, ...row }: RowProps<GradientFill> & { fallback: GradientFill }) {
  const shown = gradientValueToFillGradient(row.value ?? fallback)
  return (
    <SlotRow
      {...row}
      paint={row.value && gradientCss(shown)}
      text={`${shown.type} · ${shown.colorStops.length} stops`}
      textName="value"
      pickerWidthPx={280}
    >
      <GradientPicker
        value={shown}
        onChange={(gradient) => onValue(fillGradientToGradientValue(gradient))}
        onCommit={() => {}}
      />
    </SlotRow>
  )
}
