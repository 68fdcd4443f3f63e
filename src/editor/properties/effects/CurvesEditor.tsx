import Button from '@mui/material/Button'
import { useRef, useState, type PointerEvent, type ReactNode } from 'react'
import { sampleCurve, type TonePoint } from '../../../fills/toneTables.ts'
import { NumberField } from '../../inspector/NumberField.tsx'
import { Pair } from '../SectionFrame.tsx'
import { movePoint, pointAt, pointInWidestGap, pointsOf } from './curvePoints.ts'
import { plotLook, useToneChannel, type ToneEditorProps } from './toneEditors.tsx'

interface PlotProps {
  points: TonePoint[]
  index: number
  onEdit: (points: TonePoint[], index: number) => void
  onChoose: (index: number) => void
  onCommit: () => void
  children: ReactNode
}

/** Room for the points at the ends. */
const MARGIN = 8
const SIDE = 255 + 2 * MARGIN

function placeOf({ currentTarget, clientX, clientY }: PointerEvent): TonePoint {
  const { left, bottom, width, height } = currentTarget.getBoundingClientRect()
  return { input: ((clientX - left) / width) * SIDE - MARGIN, output: ((bottom - clientY) / height) * SIDE - MARGIN }
}

function CurvePlot({ points, index, onEdit, onChoose, onCommit, children }: PlotProps) {
  const isDragging = useRef(false)
  const press = (event: PointerEvent) => {
    if (event.button !== 0) return
    event.currentTarget.setPointerCapture(event.pointerId)
    isDragging.current = true
    const found = pointAt(points, placeOf(event))
    onEdit(found.points, found.index)
  }
  const drag = (event: PointerEvent) => isDragging.current && onEdit(movePoint(points, index, placeOf(event)), index)
  const release = () => {
    isDragging.current = false
    onCommit()
  }
  const line = sampleCurve(points).map((output, input) => `${input},${255 - output}`)
  return (
    <svg
      aria-label="Curve"
      viewBox={`${-MARGIN} ${-MARGIN} ${SIDE} ${SIDE}`}
      style={{ ...plotLook, cursor: 'crosshair', touchAction: 'none' }}
      onPointerDown={press}
      onPointerMove={drag}
      onLostPointerCapture={release}
    >
      {children}
      <path d="M0 255L255 0M128 0v255M0 128h255" stroke="currentColor" opacity={0.15} />
      <polyline points={line.join(' ')} fill="none" stroke="currentColor" strokeWidth={2} />
      {points.map(({ input, output }, at) => (
        <circle
          key={input}
          tabIndex={0}
          aria-label={`Point ${at + 1}`}
          onFocus={() => onChoose(at)}
          cx={input}
          cy={255 - output}
          r={6}
          fill={at === index ? 'var(--accent-main)' : 'currentColor'}
        />
      ))}
    </svg>
  )
}

export function CurvesEditor({ layerId, values, onChange, onCommit }: ToneEditorProps) {
  const { channel, chooser, histogram } = useToneChannel(layerId)
  const [chosen, setChosen] = useState(0)
  const points = pointsOf(values[channel])
  const index = Math.min(chosen, points.length - 1)
  const edit = (next: TonePoint[], at: number) => {
    onChange({ [channel]: next })
    setChosen(at)
  }
  const commit = (next: { points: TonePoint[]; index: number }) => {
    edit(next.points, next.index)
    onCommit()
  }
  const field = (label: string, side: keyof TonePoint) => (
    <NumberField
      label={label}
      value={points[index]![side]}
      min={0}
      max={255}
      onChange={(level) => edit(movePoint(points, index, { ...points[index]!, [side]: level }), index)}
      onCommit={onCommit}
    />
  )
  return (
    <>
      {chooser}
      <CurvePlot points={points} index={index} onEdit={edit} onChoose={setChosen} onCommit={onCommit}>
        {histogram}
      </CurvePlot>
      <Pair>
        {field('Input', 'input')}
        {field('Output', 'output')}
        <Button size="small" onClick={() => commit(pointInWidestGap(points, sampleCurve(points)))}>
          Add point
        </Button>
        <Button
          size="small"
          disabled={points.length <= 2}
          onClick={() => commit({ points: points.toSpliced(index, 1), index })}
        >
          Delete point
        </Button>
      </Pair>
    </>
  )
}
