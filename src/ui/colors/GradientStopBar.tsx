import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { useRef, useState, type PointerEvent } from 'react'
import type { ColorStop } from '../../fills/fill.ts'
import { followPointer, shareAcross } from '../fields/followPointer.ts'
import { checkerboard } from './ColorSquare.tsx'
import { GradientStopEditor, type ColorMode } from './GradientStopEditor.tsx'
import { addStop, changeStop, rampCss, resolveStops, type ChosenStop } from './gradientStops.ts'
import { PickerPopover } from './PickerPopover.tsx'
import { useFillSwatchContext } from './useBoundColor.ts'

interface Props {
  stops: readonly ColorStop[]
  /** Off for a gradient map. */
  hasOpacity?: boolean
  onChange: (stops: ColorStop[]) => void
  onCommit: () => void
}

const handleLook = {
  position: 'absolute',
  top: -3,
  bottom: -3,
  width: 14,
  ml: '-7px',
  border: '2px solid #fff',
  borderRadius: '4px',
  boxShadow: '0 0 0 1px #000a',
  cursor: 'ew-resize',
  touchAction: 'none',
  '&[aria-expanded=true], &:focus-visible': { borderColor: 'var(--accent-main)' },
}
const barLook = { position: 'relative', height: 22, mx: '7px', my: 0.5, borderRadius: '3px', cursor: 'copy' }

/** The colours of a gradient along a bar: a press adds one, a drag moves one, a press on one opens it. */
export function GradientStopBar({ stops, hasOpacity = true, onChange, onCommit }: Props) {
  const [bar, setBar] = useState<HTMLElement | null>(null)
  const [edited, setEdited] = useState<number | null>(null)
  const [mode, setMode] = useState<ColorMode>('hex')
  const wasDragged = useRef(false)
  const shown = resolveStops(stops, useFillSwatchContext())
  const offsetAt = (clientX: number) => Math.round(100 * shareAcross(bar!.getBoundingClientRect(), clientX)) / 100
  const drag = (press: PointerEvent, from: ChosenStop, onEnd: (hasMoved: boolean) => void) => {
    const onMove = ({ clientX }: { clientX: number }) =>
      onChange(changeStop(from.stops, from.index, { offset: offsetAt(clientX) }).stops)
    if (press.button === 0) followPointer(press, { onMove, onEnd })
  }
  const add = (press: PointerEvent) => {
    if (press.button !== 0 || press.target !== bar) return
    const added = addStop(shown, offsetAt(press.clientX))
    onChange(added.stops)
    drag(press, added, onCommit)
  }
  const move = (press: PointerEvent, index: number) =>
    drag(press, { stops: [...stops], index }, (hasMoved) => {
      wasDragged.current = hasMoved
      if (hasMoved) onCommit()
    })
  const edit = (index: number, patch: Partial<ColorStop>) => {
    const changed = changeStop(stops, index, patch)
    onChange(changed.stops)
    setEdited((now) => (now === null ? null : changed.index))
  }
  const remove = (index: number) => {
    setEdited(null)
    onChange(stops.toSpliced(index, 1))
    onCommit()
  }
  return (
    <>
      <Box
        ref={setBar}
        role="group"
        aria-label="Gradient stops"
        title="Click to add a stop"
        onPointerDown={add}
        sx={barLook}
        style={{ background: `${rampCss(shown)}, ${checkerboard}` }}
      >
        {shown.map(({ offset, color }, index) => (
          <ButtonBase
            // Stops have no names of their own.
            // eslint-disable-next-line react/no-array-index-key
            key={index}
            aria-label={`Stop ${index + 1}: ${color} at ${Math.round(offset * 100)}%`}
            title="Drag to move, click to edit"
            aria-expanded={edited === index}
            onPointerDown={(press) => move(press, index)}
            onClick={({ detail }) => (!detail || !wasDragged.current) && setEdited(index)}
            sx={handleLook}
            style={{ left: `${offset * 100}%`, background: color }}
          />
        ))}
      </Box>
      {bar && edited !== null && shown[edited] && (
        <PickerPopover anchor={bar} label="Gradient stop" widthPx={260} onClose={() => setEdited(null)}>
          <GradientStopEditor
            {...{ hasOpacity, mode, onCommit }}
            stop={shown[edited]}
            onModeChange={setMode}
            onChange={(patch) => edit(edited, patch)}
            onDelete={stops.length > 2 ? () => remove(edited) : undefined}
          />
        </PickerPopover>
      )}
    </>
  )
}
