import Box from '@mui/material/Box'
import Popover, { type PopoverActions } from '@mui/material/Popover'
import { useEffect, useEffectEvent, useRef, useState, type ReactNode } from 'react'
import { stackLook } from '../fields/fieldLayout.tsx'
import { useEyedropperArmed } from './EyedropperButton.tsx'
import { usePopoverDragGuard } from './usePopoverDragGuard.ts'

interface Props {
  anchor: HTMLElement
  label: string
  placement?: 'bottom' | 'right' | undefined
  widthPx?: number
  onClose: () => void
  children: ReactNode
}

const origins = {
  bottom: { vertical: 'bottom', horizontal: 'left' },
  right: { vertical: 'top', horizontal: 'right' },
} as const
const pickerLook = {
  '& .react-colorful': { width: '100%', height: 160 },
  '& .react-colorful__hue, & .react-colorful__alpha': { height: 14 },
  // Larger ones would be cut off at the edge of the window around them.
  '& .react-colorful__pointer': { width: 18, height: 18 },
}

/** Around controls that are dragged, and that have an eye dropper. */
export function PickerPopover({ anchor, label, placement = 'bottom', widthPx = 224, onClose, children }: Props) {
  const guard = usePopoverDragGuard(onClose)
  const isArmed = useEyedropperArmed()
  const close = useEffectEvent(onClose)
  // The slide must be reachable for the press that gives the colour.
  useEffect(() => {
    if (isArmed) close()
  }, [isArmed])
  // Swatches arrive after it has opened, and would hang below the edge of the window.
  const actions = useRef<PopoverActions>(null)
  const [staysInSight] = useState(() => (content: HTMLElement) => {
    const observer = new ResizeObserver(() => actions.current?.updatePosition())
    observer.observe(content)
    return () => observer.disconnect()
  })
  return (
    <Popover
      open
      action={actions}
      anchorEl={anchor}
      // While it grows, a press for the field below would land in the picker.
      transitionDuration={0}
      onClose={guard.onClose}
      anchorOrigin={origins[placement]}
      // A press in here is none on the row that holds the colour.
      onClick={(event) => event.stopPropagation()}
      onContextMenu={(event) => event.stopPropagation()}
      // It lies over panels of its own colour.
      sx={{ '& .MuiPopover-paper': { border: '1px solid var(--border-strong)' } }}
      slotProps={{ paper: { onMouseDown: guard.markPointerDown, 'aria-label': label, role: 'dialog', tabIndex: -1 } }}
    >
      <Box ref={staysInSight} sx={{ ...stackLook, ...pickerLook, gap: 1, p: 1.25, width: widthPx }}>
        {children}
      </Box>
    </Popover>
  )
}
