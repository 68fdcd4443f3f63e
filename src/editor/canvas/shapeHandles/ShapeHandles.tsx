import Box from '@mui/material/Box'
import Slider from '@mui/material/Slider'
import type { Point } from '../../../fills/fill.ts'
import type { ShapeParameters } from '../../../geometry/shapeKinds.ts'
import { cornersOf } from '../../../geometry/transform.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { isInEditMode, loneLayer } from '../handleDrag.ts'
import { BarBelow, Grip, useOverlaidLayer, type ShownLayer } from '../overlays/Grip.tsx'
import { handlesForShapeType } from './handleTable.ts'
import { boxHandlePoints } from './pointedShapes.ts'
import { cornerRadiusTarget } from './shapeDrags.ts'

const handlePx = 10
/** Handles nearer to each other than this can't be told apart by a hand. */
const clearPx = 12

const paramLook = { background: '#ff9800', border: '1.5px solid #ffffff', cursor: 'pointer' }
const radiusLook = { background: '#ffffff', border: '1.5px solid #2196f3', cursor: 'pointer' }

/** A handle that would hide under another one steps towards the middle of its shape. */
function stepAside(at: Point, taken: readonly Point[], middle: Point): Point {
  const way = Math.hypot(middle.x - at.x, middle.y - at.y)
  const isHidden = taken.some(({ x, y }) => Math.hypot(x - at.x, y - at.y) < clearPx * 0.6)
  if (!isHidden || way < 2 * clearPx) return at
  return { x: at.x + ((middle.x - at.x) * clearPx) / way, y: at.y + ((middle.y - at.y) * clearPx) / way }
}

function ParamHandles({ layer: { shape, width, height }, onStage }: ShownLayer) {
  const taken = boxHandlePoints(width, height).map(onStage)
  const middle = onStage({ x: width / 2, y: height / 2 })
  return handlesForShapeType(shape?.type).map(({ id, label, pos }) => {
    const place = pos(width, height, shape as ShapeParameters)
    if (!place) return null
    const at = stepAside(onStage(place), taken, middle)
    taken.push(at)
    const look = label === 'Corner radius' ? radiusLook : paramLook
    return <Grip key={id} id={`shape-${id}`} title={label} at={at} sizePx={handlePx} look={look} />
  })
}

function CornerRadiusHandle({ layer, zoom, onStage }: ShownLayer) {
  const target = cornerRadiusTarget(layer)
  if (!target) return null
  const inset = Math.min(Math.max(clearPx / zoom, target.radius), layer.width / 2, layer.height / 2)
  return (
    <Grip
      id="corner-radius-nw"
      title="Corner radius"
      at={onStage({ x: inset, y: inset })}
      sizePx={handlePx}
      look={radiusLook}
    />
  )
}

const counts = {
  polygon: { label: 'Sides', key: 'numSides', most: 12, fallback: 6 },
  star: { label: 'Points', key: 'numPoints', most: 20, fallback: 5 },
} as const

function ShapeParamPopup({ layer, onStage }: ShownLayer) {
  const { id, shape, width, height } = layer
  if (shape?.type !== 'polygon' && shape?.type !== 'star') return null
  const { label, key, most, fallback } = counts[shape.type]
  const count = shape[key] || fallback
  const state = useEditorStore.getState()
  return (
    <BarBelow name={label} points={cornersOf({ x: 0, y: 0, width, height }).map(onStage)}>
      {label}
      <Slider
        data-shape-param-popup=""
        size="small"
        aria-label={`Number of ${label.toLowerCase()}`}
        min={3}
        max={most}
        value={count}
        onChange={(_event, value) => state.updateLayer(id, { shape: { ...shape, [key]: value } })}
        onChangeCommitted={() => state.pushHistory(true)}
        sx={{ width: 96, mx: 0.5 }}
      />
      <Box sx={{ width: 16 }}>{count}</Box>
    </BarBelow>
  )
}

function Handles({ layerId }: { layerId: string }) {
  const shown = useOverlaidLayer(layerId)
  const isHeld = useEditorStore((state) => state.isDragging || state.transformInProgress !== null)
  if (!shown) return null
  return (
    <>
      <CornerRadiusHandle {...shown} />
      {shown.layer.type === 'shape' && <ParamHandles {...shown} />}
      {!isHeld && <ShapeParamPopup {...shown} />}
    </>
  )
}

function handledId(state: EditorState): string | undefined {
  const layer = loneLayer(state)
  if (!layer || isInEditMode(state) || state.interactionMode === 'interact') return undefined
  return layer.type === 'shape' || (layer.type === 'text' && !layer.text?.['warp']) ? layer.id : undefined
}

/** The numbers of the chosen shape, as points on it. */
export function ShapeHandles() {
  const layerId = useEditorStore(handledId)
  return layerId ? <Handles layerId={layerId} /> : null
}
