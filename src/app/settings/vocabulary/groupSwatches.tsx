import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import TextField from '@mui/material/TextField'
import Tooltip from '@mui/material/Tooltip'
import { useState } from 'react'
import { HexColorPicker } from 'react-colorful'
import { squareLook } from '../../../ui/colors/ColorSquare.tsx'
import { PickerPopover } from '../../../ui/colors/PickerPopover.tsx'
import { useThrottledCallback } from '../../../ui/colors/useThrottledCallback.ts'

const writeEveryMs = 200
const unsetColor = '#888888'

interface PickerProps {
  value: string | undefined
  name: string
  tip: string
  onChange: (color: string) => void
  /** Given where the colour may be missing. */
  onClear?: () => void
}
function Picker({ value, onChange, onClear }: PickerProps) {
  const [text, setText] = useState(value ?? '')
  // Every change is a write to the disk.
  const { call: send } = useThrottledCallback(onChange, writeEveryMs)
  const colorOf = (typed: string) => /^#?([\da-f]{6})$/i.exec(typed.trim())?.[1]?.replace(/^/, '#')
  const take = (typed: string) => {
    setText(typed)
    const color = colorOf(typed)
    if (color) send(color.toLowerCase())
    else if (!typed.trim()) onClear?.()
  }
  return (
    <>
      <HexColorPicker color={colorOf(text) ?? value ?? unsetColor} onChange={take} />
      <TextField
        size="small"
        placeholder="#RRGGBB"
        value={text}
        onChange={({ target }) => take(target.value)}
        slotProps={{ htmlInput: { 'aria-label': 'Hex color', spellCheck: false } }}
      />
    </>
  )
}

function Swatch(props: PickerProps) {
  const { value, name, tip } = props
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const empty = { border: '1px dashed var(--text-disabled)', boxShadow: 'none' }
  return (
    <>
      <Tooltip title={tip} describeChild disableInteractive>
        <ButtonBase
          aria-label={name}
          aria-haspopup="dialog"
          onClick={({ currentTarget }) => setAnchor(currentTarget)}
          sx={{ ...squareLook, width: 24, height: 24, flex: 'none', ...(!value && empty) }}
          style={{ background: value }}
        />
      </Tooltip>
      {anchor && (
        <PickerPopover anchor={anchor} label={tip} onClose={() => setAnchor(null)}>
          <Picker {...props} />
        </PickerPopover>
      )}
    </>
  )
}

export const ColorSwatchPicker = (props: { value: string; title: string; onChange: (color: string) => void }) => (
  <Swatch value={props.value} name={props.title} tip={props.title} onChange={props.onChange} />
)

const clearLook = {
  position: 'absolute',
  top: -6,
  right: -8,
  p: '1px',
  borderRadius: '50%',
  bgcolor: 'var(--border-strong)',
}
export function ExportColorSwatch({
  value,
  onChange,
}: {
  value: string | undefined
  onChange: (color?: string) => void
}) {
  return (
    <Box sx={{ position: 'relative', display: 'flex', justifySelf: 'center' }}>
      <Swatch
        value={value}
        name={value ? 'Export color' : 'Set export color (currently PP default)'}
        tip={value ? 'Export color' : 'PP default — ProPresenter picks a color on export'}
        onChange={onChange}
        onClear={() => onChange()}
      />
      {value && (
        <ButtonBase aria-label="Clear export color" onClick={() => onChange()} sx={clearLook}>
          <Close sx={{ fontSize: 12 }} />
        </ButtonBase>
      )}
    </Box>
  )
}
