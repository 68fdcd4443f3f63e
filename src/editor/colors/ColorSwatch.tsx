import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import Popover from '@mui/material/Popover'
import { useEffect, useRef, useState } from 'react'
import { HexColorPicker } from 'react-colorful'
import { CommitTextField } from '../inspector/CommitTextField.tsx'
import { EyedropperButton, useEyedropperArmed } from './EyedropperButton.tsx'
import { toHexColor } from './toHexColor.ts'
import { usePopoverDragGuard } from './usePopoverDragGuard.ts'
import { useThrottledCallback } from './useThrottledCallback.ts'

const checkerboard = 'repeating-conic-gradient(#808080 0% 25%, #b0b0b0 0% 50%) 0 0 / 8px 8px'

interface Props {
  color: string
  /** What the colour belongs to, for people who can't see the square. */
  label: string
  /** Each new colour, also while somebody drags. */
  onChange: (color: string) => void
  /** Once at the end of an edit. */
  onChangeComplete?: () => void
  sizePx?: number
  /** Offers "None". */
  onSetNone?: () => void
}

function useEditedColor({ color, onChange, onChangeComplete }: Props) {
  const [edited, setEdited] = useState(() => toHexColor(color))
  const isOwed = useRef(false)
  const send = useThrottledCallback(onChange)
  return {
    edited,
    drag: (next: string) => {
      setEdited(next)
      isOwed.current = true
      send.call(next)
    },
    type: (next: string) => {
      setEdited(next)
      isOwed.current = true
      onChange(next)
    },
    pick: (next: string) => {
      setEdited(next)
      isOwed.current = false
      onChange(next)
      onChangeComplete?.()
    },
    finish: () => {
      send.flush()
      if (isOwed.current) onChangeComplete?.()
      isOwed.current = false
    },
  }
}

function ColorPopover(props: Props & { anchor: HTMLElement; onClose: () => void }) {
  const { anchor, onClose, onSetNone, label } = props
  const colour = useEditedColor(props)
  const close = () => {
    colour.finish()
    onClose()
  }
  const guard = usePopoverDragGuard(close)
  const isArmed = useEyedropperArmed()
  // The slide must be reachable for the press that gives the colour.
  useEffect(() => {
    if (isArmed) onClose()
  }, [isArmed, onClose])
  return (
    <Popover
      open
      anchorEl={anchor}
      // While it grows, a press for the field below would land in the picker.
      transitionDuration={0}
      onClose={guard.onClose}
      anchorOrigin={{ vertical: 'bottom', horizontal: 'left' }}
      slotProps={{ paper: { onMouseDown: guard.markPointerDown, 'aria-label': label, role: 'dialog', tabIndex: -1 } }}
    >
      <Box
        sx={{
          display: 'grid',
          gap: 1,
          p: 1.25,
          width: 224,
          '& .react-colorful': { width: '100%', height: 160 },
          // Larger ones would be cut off at the edge of the window around them.
          '& .react-colorful__pointer': { width: 18, height: 18 },
        }}
      >
        <HexColorPicker color={colour.edited} onChange={colour.drag} />
        <Box sx={{ display: 'flex', gap: 0.5, '& > label': { flex: 1 } }}>
          <CommitTextField
            label="Hex color"
            showsLabel={false}
            placeholder="#1A2B3C"
            commitOnValidHex
            value={colour.edited}
            onChange={colour.type}
          />
          <EyedropperButton onColorPick={colour.pick} />
        </Box>
        {onSetNone && (
          <Button
            size="small"
            color="inherit"
            onClick={() => {
              onClose()
              onSetNone()
            }}
          >
            None
          </Button>
        )}
      </Box>
    </Popover>
  )
}

/** A square of the colour that opens the picker. */
export function ColorSwatch(props: Props) {
  const { color, label, sizePx = 24 } = props
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [close] = useState(() => () => setAnchor(null))
  const isNone = color === 'transparent'
  return (
    <>
      <ButtonBase
        aria-label={`${label}: ${isNone ? 'none' : toHexColor(color)}`}
        aria-haspopup="dialog"
        aria-expanded={anchor !== null}
        onClick={({ currentTarget }) => setAnchor(currentTarget)}
        sx={{
          flexShrink: 0,
          width: sizePx,
          height: sizePx,
          border: '1px solid var(--border-strong)',
          borderRadius: 'var(--radius-sm)',
          '&:hover': { borderColor: 'var(--accent-hover)' },
          '&:focus-visible': { outline: '2px solid var(--accent-main)', outlineOffset: 1 },
        }}
        style={{ background: isNone ? checkerboard : color }}
      />
      {anchor && <ColorPopover {...props} anchor={anchor} onClose={close} />}
    </>
  )
}
