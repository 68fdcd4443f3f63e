import { useSyncExternalStore } from 'react'
import { isNearPenStart, PEN_CLOSE_PX, penDraftToPathData, penDraftOverlay } from '../../../geometry/penDraft.ts'
import type { ShapeParameters } from '../../../geometry/shapeKinds.ts'
import { wholeOutline } from '../../../geometry/shapePaths.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { createShapeLayer } from '../../../layers/factories.ts'
import { useCreationOverlay, type Creation } from '../creationOverlay.ts'
import { gradientDragLine } from '../gradientDragLine.ts'
import { pencilOverlay } from '../pencilOverlay.ts'
import { scaled } from './GestureMarks.tsx'

const blue = '#2196f3'
const tint = 'rgba(33, 150, 243, 0.12)'
const strokePx = 1.5
const round = { fill: 'none', strokeLinecap: 'round', strokeLinejoin: 'round' } as const
const overAll = { position: 'absolute', inset: 0, width: '100%', height: '100%', overflow: 'visible' } as const

/** What letting go would make, in the outline that it will have. */
function ShapeGhost({ creation, zoom }: { creation: Creation; zoom: number }) {
  const kind = useEditorStore((state) => state.activeShapeType)
  const last = useEditorStore((state) => state.lastShapeParamsByType[kind]) as ShapeParameters | undefined
  const box = scaled(creation, zoom)
  const [width, height] = [Math.max(1, box.width - strokePx), Math.max(1, box.height - strokePx)]
  const { shape } = createShapeLayer(0, 0, kind)
  const look = { stroke: blue, strokeWidth: strokePx }
  const [left, right] = creation.isFalling ? [0, height] : [height, 0]
  return (
    <svg data-creation-ghost="" style={{ ...box, overflow: 'visible' }}>
      <g transform={`translate(${strokePx / 2} ${strokePx / 2})`}>
        {kind === 'line' ? (
          <line x1={0} y1={left} x2={width} y2={right} {...look} />
        ) : (
          <path d={wholeOutline(shape!.type, width, height, { ...shape, ...last })} fill={tint} {...look} />
        )}
      </g>
    </svg>
  )
}

/** The box that a tool is dragging out. */
export function CreationGhost() {
  const creation = useCreationOverlay()
  const zoom = useEditorStore((state) => state.cameraZoom)
  const tool = useEditorStore((state) => state.activeTool)
  if (!creation || (creation.width * zoom < 1 && creation.height * zoom < 1)) return null
  if (tool === 'shape') return <ShapeGhost creation={creation} zoom={zoom} />
  const border = `1px ${tool === 'frame' ? 'dashed' : 'solid'} ${blue}`
  return <div data-creation-ghost="" style={{ ...scaled(creation, zoom), border, background: tint }} />
}

export function PencilGhost() {
  const stroke = useSyncExternalStore(pencilOverlay.subscribe, pencilOverlay.get)
  const zoom = useEditorStore((state) => state.cameraZoom)
  if (!stroke || stroke.points.length < 2) return null
  const points = stroke.points.map(({ x, y }) => `${(x * zoom).toFixed(2)},${(y * zoom).toFixed(2)}`).join(' ')
  return (
    <svg data-pencil-ghost="" style={overAll}>
      <polyline points={points} stroke={stroke.color} strokeWidth={Math.max(1, stroke.width * zoom)} {...round} />
    </svg>
  )
}

/** The path drawn so far, its points, and the stretch to the pointer. */
export function PenGhost() {
  const drawn = useSyncExternalStore(penDraftOverlay.subscribe, penDraftOverlay.get)
  const zoom = useEditorStore((state) => state.cameraZoom)
  if (!drawn) return null
  const { draft, cursor, color, width } = drawn
  const closes = cursor !== undefined && isNearPenStart(draft, cursor.x, cursor.y, PEN_CLOSE_PX / (zoom || 1))
  const path = penDraftToPathData(draft, cursor ?? null, zoom)
  return (
    <svg data-pen-ghost="" style={overAll}>
      {draft.anchors.length + (cursor ? 1 : 0) > 1 && (
        <path d={path} stroke={color} strokeWidth={Math.max(1, width * zoom)} {...round} />
      )}
      {draft.anchors.map((anchor, index) => {
        const at = { cx: anchor.x * zoom, cy: anchor.y * zoom }
        const isEnd = closes && index === 0
        return (
          <g key={index}>
            <circle {...at} r={isEnd ? 6 : 3} fill={isEnd ? color : '#ffffff'} stroke={color} strokeWidth={1.5} />
            {isEnd && <circle {...at} r={PEN_CLOSE_PX} fill="none" stroke={color} opacity={0.5} />}
          </g>
        )
      })}
    </svg>
  )
}

/** The line along which a layer is being faded out. */
export function GradientGhost() {
  const line = useSyncExternalStore(gradientDragLine.subscribe, gradientDragLine.get)
  const zoom = useEditorStore((state) => state.cameraZoom)
  if (!line) return null
  const [x1, y1, x2, y2] = [line.start.x, line.start.y, line.end.x, line.end.y].map((value) => value * zoom)
  const ends = { x1, y1, x2, y2 }
  return (
    <svg style={overAll}>
      <line {...ends} stroke="rgba(0,0,0,0.6)" strokeWidth={3} />
      <line {...ends} stroke="#ffffff" />
      <circle cx={x1} cy={y1} r={4} fill="#ffffff" stroke="#000000" />
      <circle cx={x2} cy={y2} r={4} fill="#000000" stroke="#ffffff" />
    </svg>
  )
}
