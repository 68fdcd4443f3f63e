import Box from '@mui/material/Box'
import { useState, type PointerEvent } from 'react'
import type { Point } from '../../fills/fill.ts'
import type { Rect } from '../../geometry/transform.ts'
import type { Guide } from '../../hooks/editorStore/guidesSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Size } from '../../layers/mask.ts'
import { followPointer, guidePosition, isOnCanvas } from './guideDrag.ts'
import { rulerTicks } from './rulerTicks.ts'

const thicknessPx = 20
const markPx = { major: 10, minor: 5 }
const looks = {
  position: 'absolute',
  inset: 0,
  pointerEvents: 'none',
  zIndex: 6,
  '& [data-ruler], & .corner': {
    position: 'absolute',
    overflow: 'hidden',
    bgcolor: 'var(--bg-paper)',
    color: 'text.secondary',
    pointerEvents: 'auto',
    touchAction: 'none',
  },
  '& [data-ruler=top]': { cursor: 'row-resize', borderBottom: '1px solid var(--border-strong)' },
  '& [data-ruler=left]': { cursor: 'col-resize', borderRight: '1px solid var(--border-strong)' },
  '& svg': { position: 'absolute', inset: 0, width: '100%', height: '100%' },
  '& text': { fontSize: 9, fill: 'currentColor', userSelect: 'none' },
  '& path': { stroke: 'currentColor', opacity: 0.7 },
  '& .pointer': { stroke: '#19b6e6', opacity: 1 },
} as const

interface RulerProps {
  axis: 'x' | 'y'
  /** From where the slide begins to where the ruler does, in pixels. */
  offset: number
  length: number
  zoom: number
  pointer: number | null
}

/** Its marks stand on the edge that touches the slide. */
function Marks({ axis, offset, length, zoom, pointer }: RulerProps) {
  const ticks = rulerTicks(zoom, offset / zoom, (offset + length) / zoom)
  const isTop = axis === 'x'
  const mark = (at: number, size: number) =>
    isTop ? `M${at} ${thicknessPx}v${-size}` : `M${thicknessPx} ${at}h${-size}`
  const inRuler = (at: number) => Math.round(at * zoom - offset) + 0.5
  const path = ticks.map(({ at, isMajor }) => mark(inRuler(at), isMajor ? markPx.major : markPx.minor)).join('')
  return (
    <svg aria-hidden>
      <path d={path} />
      {ticks
        .filter(({ isMajor }) => isMajor)
        .map(({ at }) =>
          isTop ? (
            <text key={at} x={inRuler(at) + 2} y={9}>
              {at}
            </text>
          ) : (
            <text key={at} transform={`translate(9 ${inRuler(at) - 2}) rotate(-90)`}>
              {at}
            </text>
          ),
        )}
      {pointer !== null && <path className="pointer" d={mark(pointer - offset, thicknessPx)} />}
    </svg>
  )
}

interface Pulled {
  axis: Guide['axis']
  position: number
}

/** Shows where the guide would come to stand. Outside the slide it would be none. */
function PulledGuide({ pulled: { axis, position }, stage, zoom }: { pulled: Pulled; stage: Rect; zoom: number }) {
  const place =
    axis === 'x'
      ? { left: stage.x + position * zoom, top: stage.y, width: 1, height: stage.height }
      : { left: stage.x, top: stage.y + position * zoom, width: stage.width, height: 1 }
  const opacity = isOnCanvas(axis, position) ? 1 : 0.4
  return <div data-pulled-guide="" style={{ position: 'absolute', background: '#19b6e6', opacity, ...place }} />
}

interface Props {
  stage: Rect
  viewport: Size
  /** Where panels end. */
  left: number
  zoom: number
}

/** Along the slide's upper and left edge, and never out of sight. Guides are pulled out of them. */
export function CanvasRulers({ stage, viewport, left, zoom }: Props) {
  const isShown = useEditorStore((state) => state.rulersVisible)
  const [pointer, setPointer] = useState<Point | null>(null)
  const [pulled, setPulled] = useState<Pulled | null>(null)
  if (!isShown) return null
  const from = { x: Math.max(stage.x, left), y: Math.max(stage.y, thicknessPx) }
  const width = Math.max(0, Math.min(stage.x + stage.width, viewport.width) - from.x)
  const height = Math.max(0, Math.min(stage.y + stage.height, viewport.height) - from.y)
  const pull = (axis: Guide['axis']) => (event: PointerEvent<HTMLElement>) => {
    if (event.button !== 0) return
    event.preventDefault()
    const area = event.currentTarget.parentElement!.getBoundingClientRect()
    const origin = { left: area.left + stage.x, top: area.top + stage.y }
    const positionAt = (at: Pick<MouseEvent, 'clientX' | 'clientY'>) => guidePosition(axis, at, origin, false)
    const show = (at: Pick<MouseEvent, 'clientX' | 'clientY'>) => setPulled({ axis, position: positionAt(at) })
    show(event)
    followPointer(show, (at) => {
      setPulled(null)
      const position = at && positionAt(at)
      const state = useEditorStore.getState()
      if (position === null || !isOnCanvas(axis, position)) return
      state.addGuide(state.activeFormatId, axis, Math.round(position))
      // Else what was just pulled out would vanish.
      if (!state.guidesVisible) state.toggleGuidesVisible()
    })
  }
  const follow = (event: PointerEvent<HTMLElement>) => {
    const area = event.currentTarget.getBoundingClientRect()
    setPointer({ x: event.clientX - area.left - stage.x, y: event.clientY - area.top - stage.y })
  }
  return (
    <Box data-canvas-rulers="" sx={looks} onPointerMove={follow} onPointerLeave={() => setPointer(null)}>
      <div
        data-ruler="top"
        title="Drag down to place a guide"
        onPointerDown={pull('y')}
        style={{ left: from.x, top: from.y - thicknessPx, width, height: thicknessPx }}
      >
        <Marks axis="x" offset={from.x - stage.x} length={width} zoom={zoom} pointer={pointer && pointer.x} />
      </div>
      <div
        data-ruler="left"
        title="Drag to the right to place a guide"
        onPointerDown={pull('x')}
        style={{ left: from.x - thicknessPx, top: from.y, width: thicknessPx, height }}
      >
        <Marks axis="y" offset={from.y - stage.y} length={height} zoom={zoom} pointer={pointer && pointer.y} />
      </div>
      <div
        className="corner"
        style={{ left: from.x - thicknessPx, top: from.y - thicknessPx, width: thicknessPx, height: thicknessPx }}
      />
      {pulled && <PulledGuide pulled={pulled} stage={stage} zoom={zoom} />}
    </Box>
  )
}
