import ContentCopy from '@mui/icons-material/ContentCopy'
import DeleteOutlined from '@mui/icons-material/DeleteOutlined'
import DragIndicator from '@mui/icons-material/DragIndicator'
import Tune from '@mui/icons-material/Tune'
import VisibilityOff from '@mui/icons-material/VisibilityOffOutlined'
import Visibility from '@mui/icons-material/VisibilityOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import type { KeyboardEvent } from 'react'
import { resolveStrokePaint } from '../../../renderer/geometry/strokeSpec.ts'
import { ColorSwatch } from '../../../ui/colors/ColorSwatch.tsx'
import { IconToggle } from '../../../ui/fields/IconToggle.tsx'
import { NumberField } from '../../../ui/fields/NumberField.tsx'
import { recolored } from '../layerPaint.ts'
import { Pair } from '../SectionFrame.tsx'
import { StrokeDetails, type StrokeProps } from './StrokeDetails.tsx'

interface GripProps {
  /** Of the row, counted from 1 at the bottom. */
  place: number
  count: number
  onDragStart: () => void
  /** By rows, downwards. */
  onStep: (rows: number) => void
}
interface Props extends StrokeProps {
  /** Null for the only stroke. */
  grip: GripProps | null
  isDragged: boolean
  onDragOver: () => void
  isOpen: boolean
  onToggleOpen: () => void
  onDuplicate: () => void
  onDelete: () => void
}

/** A slider, so that the arrow keys are its own and don't move the layer. */
function Grip({ place, count, onDragStart, onStep }: GripProps) {
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return
    event.preventDefault()
    onStep(event.key === 'ArrowUp' ? -1 : 1)
  }
  return (
    <ButtonBase
      role="slider"
      aria-orientation="vertical"
      aria-valuemin={1}
      aria-valuemax={count}
      aria-valuenow={place}
      aria-label="Reorder stroke"
      title="Drag to reorder, or press the up and down arrows"
      onKeyDown={onKeyDown}
      onPointerDown={({ button, target, pointerId }) => {
        // A finger is captured by what it touches, and would enter no other row.
        ;(target as Element).releasePointerCapture(pointerId)
        if (button === 0) onDragStart()
      }}
      sx={{
        height: 28,
        cursor: 'grab',
        touchAction: 'none',
        '&:focus-visible': { outline: '2px solid var(--accent-main)' },
      }}
    >
      <DragIndicator sx={{ fontSize: 16, color: 'text.secondary' }} />
    </ButtonBase>
  )
}

function Summary({ stroke, grip, isOpen, onChange, pushHistory, onToggleOpen, onDragOver }: Props) {
  const isEnabled = stroke.enabled !== false
  const toggle = () => {
    onChange({ ...stroke, enabled: !isEnabled })
    pushHistory()
  }
  return (
    <Box onPointerEnter={onDragOver} sx={{ display: 'flex', alignItems: 'center', gap: 0.5, '& > label': { flex: 1 } }}>
      {grip && <Grip {...grip} />}
      <ColorSwatch
        label="Stroke color"
        sizePx={28}
        color={resolveStrokePaint(stroke, (_reference, color) => color).color}
        colorRef={stroke.paint.colorRef}
        onChange={(color, colorRef) => onChange({ ...stroke, paint: recolored(stroke.paint, color, colorRef) })}
        onChangeComplete={pushHistory}
      />
      <NumberField
        label="Stroke width"
        shortLabel="Width"
        value={stroke.width}
        min={0}
        decimals={1}
        onChange={(width) => onChange({ ...stroke, width })}
        onCommit={pushHistory}
      />
      <IconToggle name={isEnabled ? 'Disable stroke' : 'Enable stroke'} onClick={toggle}>
        {isEnabled ? <Visibility /> : <VisibilityOff color="disabled" />}
      </IconToggle>
      <IconToggle name="Stroke options" isOn={isOpen} onClick={onToggleOpen}>
        <Tune />
      </IconToggle>
    </Box>
  )
}

export const StrokeRow = (props: Props) => (
  <Box role="group" aria-label="Stroke" sx={{ display: 'grid', gap: 0.75, opacity: props.isDragged ? 0.5 : 1 }}>
    <Summary {...props} />
    {props.isOpen && (
      <>
        <StrokeDetails {...props} />
        <Box sx={{ pb: 0.75, borderBottom: '1px solid var(--border-subtle)' }}>
          <Pair>
            <Button
              size="small"
              color="inherit"
              aria-label="Duplicate stroke"
              startIcon={<ContentCopy />}
              onClick={props.onDuplicate}
            >
              Duplicate
            </Button>
            <Button
              size="small"
              color="inherit"
              aria-label="Delete stroke"
              startIcon={<DeleteOutlined />}
              onClick={props.onDelete}
            >
              Delete
            </Button>
          </Pair>
        </Box>
      </>
    )}
  </Box>
)
