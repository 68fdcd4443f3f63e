import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import { useState, type MouseEvent } from 'react'
import { ColorPickerPanel, type ColorEdits } from './ColorPickerPanel.tsx'
import type { ColorRef } from './colorRefLabel.ts'
import { BoundBadge, checkerboard, squareLook } from './ColorSquare.tsx'
import { PickerPopover } from './PickerPopover.tsx'
import { toHexColor } from './toHexColor.ts'
import { useBoundColor, useColorRefLabel } from './useBoundColor.ts'

export interface ColorSwatchProps extends ColorEdits {
  color: string
  /**
   * What the colour follows. An owner that keeps references gives this property, also while it is undefined: only then
   * are swatches offered.
   */
  colorRef?: ColorRef | undefined
  /** What the colour belongs to, for people who can't see the square. */
  label: string
  sizePx?: number
  /** Offers "None". */
  onSetNone?: (() => void) | undefined
  onOpen?: () => void
  onRightClick?: () => void
  /** A frame of the colour around an empty square, as for a line. */
  showBorder?: boolean
  popoverPlacement?: 'bottom' | 'right'
  disabled?: boolean
}

/** A square of the colour that opens the picker. */
export function ColorSwatch(props: ColorSwatchProps) {
  const { label, colorRef, sizePx = 24, onChange, onChangeComplete, onSetNone, onRightClick } = props
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const color = useBoundColor(props.color, colorRef)
  const follows = useColorRefLabel(colorRef)
  const isNone = color === 'transparent'
  const open = (event: MouseEvent<HTMLElement>) => {
    event.stopPropagation()
    setAnchor(event.currentTarget)
    props.onOpen?.()
  }
  const rightClick = (event: MouseEvent) => {
    if (!onRightClick) return
    event.preventDefault()
    onRightClick()
  }
  const setNone = () => {
    setAnchor(null)
    onSetNone?.()
  }
  const paint =
    props.showBorder && !isNone
      ? { boxShadow: `inset 0 0 0 3px ${color}` }
      : { background: isNone ? checkerboard : color }
  return (
    <>
      <ButtonBase
        aria-label={`${label}: ${isNone ? 'none' : toHexColor(color)}`}
        title={follows ? `${label} — ${follows}` : label}
        aria-haspopup="dialog"
        aria-expanded={anchor !== null}
        disabled={props.disabled}
        onClick={open}
        onContextMenu={rightClick}
        sx={{ ...squareLook, width: sizePx, height: sizePx }}
        style={paint}
      >
        {follows && <BoundBadge sidePx={sizePx} />}
      </ButtonBase>
      {anchor && (
        <PickerPopover anchor={anchor} label={label} placement={props.popoverPlacement} onClose={() => setAnchor(null)}>
          <ColorPickerPanel {...{ color, onChange, onChangeComplete }} offersSwatches={'colorRef' in props} />
          {onSetNone && (
            <Button size="small" color="inherit" onClick={setNone}>
              None
            </Button>
          )}
        </PickerPopover>
      )}
    </>
  )
}
