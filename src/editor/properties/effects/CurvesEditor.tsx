import { useState, type KeyboardEvent, type PointerEvent } from 'react'
import { sampleCurve, toneChannels, type ToneChannel, type TonePoint } from '../../../fills/toneTables.ts'
import { Hint } from '../../../ui/fields/fieldLayout.tsx'
import { followPointer } from '../../../ui/fields/followPointer.ts'
import { SegmentedControl } from '../../../ui/fields/SegmentedControl.tsx'
import { addPoint, isEndPoint, movePoint, pointsOf } from './curvePoints.ts'
import {
  binsOf,
  channelLooks,
  HistogramBars,
  plotLook,
  useLayerHistograms,
  type ToneEditorProps,
} from './toneChannels.tsx'

interface PlotProps {
  points: TonePoint[]
  color: string
  bins: number[] | undefined
  onChange: (points: TonePoint[]) => void
  onCommit: () => void
}

/** Room for the points at the ends. */
const margin = 10
const side = 255 + 2 * margin
const grid = [64, 128, 191].map((at) => `M${at} 0v255M0 ${at}h255`).join('')
const steps: Record<string, [number, number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, 1],
  ArrowDown: [0, -1],
}

const placeIn = (
  { left, bottom, width, height }: DOMRect,
  { clientX, clientY }: { clientX: number; clientY: number },
) => ({
  input: ((clientX - left) / width) * side - margin,
  output: ((bottom - clientY) / height) * side - margin,
})

function CurvePlot({ points, color, bins, onChange, onCommit }: PlotProps) {
  const [dragged, setDragged] = useState<number | null>(null)
  const press = (event: PointerEvent<SVGElement>, grabbed?: number) => {
    const box = event.currentTarget.closest('svg')!.getBoundingClientRect()
    const from = grabbed === undefined ? addPoint(points, placeIn(box, event)) : { points, index: grabbed }
    if (event.button !== 0 || !from) return
    if (from.points !== points) onChange(from.points)
    setDragged(from.index)
    followPointer(event, {
      onMove: (move) => onChange(movePoint(from.points, from.index, placeIn(box, move))),
      onEnd: (hasMoved) => {
        setDragged(null)
        if (hasMoved || from.points !== points) onCommit()
      },
    })
  }
  const remove = (index: number) => {
    if (isEndPoint(points, index)) return
    onChange(points.toSpliced(index, 1))
    onCommit()
  }
  const actByKey = ({ key, shiftKey }: KeyboardEvent, index: number) => {
    const [across, up] = (steps[key] ?? []).map((step) => step * (shiftKey ? 10 : 1))
    const { input, output } = points[index]!
    if (across !== undefined) onChange(movePoint(points, index, { input: input + across, output: output + up! }))
    if (key === 'Delete' || key === 'Backspace') remove(index)
  }
  const line = sampleCurve(points).map((output, input) => `${input},${255 - output}`)
  return (
    <svg
      aria-label="Curve"
      viewBox={`${-margin} ${-margin} ${side} ${side}`}
      style={{ ...plotLook, cursor: 'crosshair', touchAction: 'none', userSelect: 'none' }}
      onPointerDown={press}
    >
      {bins && <HistogramBars bins={bins} scale="linear" stroke={color} opacity={0.25} />}
      <path d={`M0 0h255v255h-255z${grid}`} fill="none" stroke="#fff" opacity={0.12} />
      <path d="M0 255L255 0" stroke="#fff" strokeDasharray="4 4" opacity={0.25} />
      <polyline points={line.join(' ')} fill="none" stroke={color} strokeWidth={2} />
      {points.map(({ input, output }, index) => (
        <circle
          // A point is the same while its place changes.
          // eslint-disable-next-line react/no-array-index-key
          key={index}
          role="slider"
          tabIndex={0}
          aria-label={`Point ${index + 1}`}
          aria-valuenow={output}
          aria-valuetext={`${input} becomes ${output}`}
          cx={input}
          cy={255 - output}
          r={dragged === index ? 7 : 5}
          fill={color}
          stroke="transparent"
          strokeWidth={18}
          style={{ cursor: isEndPoint(points, index) ? 'ns-resize' : 'move' }}
          onPointerDown={(event) => press(event, index)}
          onDoubleClick={() => remove(index)}
          onKeyDown={(event) => actByKey(event, index)}
          onKeyUp={({ key }) => key in steps && onCommit()}
        />
      ))}
    </svg>
  )
}

const channelOptions = toneChannels.map((value) => ({ value, label: channelLooks[value].label }))

/** `values` holds a list of points for each channel that has one of its own. */
export function CurvesEditor({
  layerId,
  values,
  onChange,
  onCommit,
  isOneChannel,
}: ToneEditorProps & { isOneChannel?: boolean }) {
  const [channel, setChannel] = useState<ToneChannel>('composite')
  const bins = binsOf(useLayerHistograms(layerId), channel)
  return (
    <>
      {!isOneChannel && (
        <SegmentedControl label="Channel" value={channel} options={channelOptions} onChange={setChannel} />
      )}
      <CurvePlot
        points={pointsOf(values[channel] ?? values['composite'])}
        color={channelLooks[channel].color}
        bins={bins}
        onChange={(points) => onChange({ [channel]: points })}
        onCommit={onCommit}
      />
      <Hint>Click to add | Double-click to remove | Drag to adjust</Hint>
    </>
  )
}
