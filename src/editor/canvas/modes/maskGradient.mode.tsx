import { useEffect } from 'react'
import type { Point } from '../../../fills/fill.ts'
import { getActiveCanvasSize } from '../../../hooks/editorStore/canvasSize.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { GradientMaskSource } from '../../../layers/mask.ts'
import { slidePoint } from '../canvasInput.ts'
import type { EditMode } from '../editModes.ts'
import { dragLayer, type HandlePress } from '../handleDrag.ts'
import { maskGround } from '../maskGround.ts'
import { Grip, Lines, pointList, useOverlaidLayer } from '../overlays/Grip.tsx'
import { fraction } from '../shapeHandles/shapeHandle.ts'
import { useEndKeys } from './useModeLayer.ts'

const leave = () => useEditorStore.getState().exitGradientMaskEdit()

function editedGradient(layers: readonly Layer[], editing: EditorState['gradientMaskEditing']) {
  const layer = layers.find(({ id }) => id === editing?.layerId)
  const mask = layer?.masks?.find(({ id, type }) => id === editing?.maskId && type === 'gradient')
  return layer && mask?.gradientSource ? { layer, mask, source: mask.gradientSource } : null
}

/** The ramp after one of its grips went by so much, in the mask's own space. */
function draggedRamp(source: GradientMaskSource, grip: string, by: Point): GradientMaskSource {
  const { start, end, midpoint = 0.5 } = source
  const moved = ({ x, y }: Point) => ({ x: x + by.x, y: y + by.y })
  if (grip !== 'mid')
    return { ...source, start: grip === 'end' ? start : moved(start), end: grip === 'start' ? end : moved(end) }
  const [x, y] = [end.x - start.x, end.y - start.y]
  return x || y
    ? { ...source, midpoint: fraction(midpoint + (by.x * x + by.y * y) / (x * x + y * y), [0.05, 0.95]) }
    : source
}

const pressGrip: HandlePress = (input, press, grip) => {
  const { layers, gradientMaskEditing } = useEditorStore.getState()
  const edited = editedGradient(layers, gradientMaskEditing)
  if (!edited) return null
  const { layer, mask, source } = edited
  const { toMask } = maskGround(layer, layers, input.design)
  const pointAt = (event: PointerEvent) => toMask(slidePoint(input, event), source.originalBounds ?? null)
  return dragLayer(layer.id, pointAt, press, (by) => {
    const gradientSource = draggedRamp(source, grip, by)
    return { masks: layer.masks!.map((one) => (one === mask ? { ...mask, gradientSource } : one)) }
  })
}

const grips = [
  ['start', 'Gradient start — drag to move', { background: '#ffffff' }],
  ['mid', 'Midpoint — drag along the ramp', { background: '#9ecbff', borderRadius: 2, rotate: '45deg' }],
  ['end', 'Gradient end — drag to move', { background: '#111111' }],
] as const

function MaskGradientEditor({ editing }: { editing: NonNullable<EditorState['gradientMaskEditing']> }) {
  const shown = useOverlaidLayer(editing.layerId)
  const edited = shown && editedGradient(shown.layers, editing)
  const isGone = !edited
  useEndKeys(leave)
  useEffect(() => {
    if (isGone) leave()
  }, [isGone])
  if (!edited) return null
  const { start, end, midpoint = 0.5, originalBounds = null } = edited.source
  const { toSlide } = maskGround(edited.layer, shown.layers, getActiveCanvasSize(useEditorStore.getState()))
  const along = (share: number) => {
    const { x, y } = toSlide(
      { x: start.x + (end.x - start.x) * share, y: start.y + (end.y - start.y) * share },
      originalBounds,
    )
    return { x: x * shown.zoom, y: y * shown.zoom }
  }
  const places = { start: along(0), mid: along(midpoint), end: along(1) }
  const line = pointList([places.start, places.end])
  return (
    <>
      <Lines>
        <polyline points={line} stroke="rgba(0,0,0,0.6)" strokeWidth={4} />
        <polyline points={line} stroke="#ffffff" strokeWidth={1.5} />
        <polyline
          points={line}
          data-handle-id="mask-gradient-line"
          data-mask-gradient-handle="line"
          stroke="transparent"
          strokeWidth={12}
          cursor="move"
        />
      </Lines>
      {grips.map(([name, title, look]) => (
        <Grip
          key={name}
          id={`mask-gradient-${name}`}
          marks={{ 'data-mask-gradient-handle': name }}
          title={title}
          at={places[name]}
          sizePx={14}
          look={{ border: '2px solid #ffffff', cursor: 'grab', ...look }}
        />
      ))}
    </>
  )
}

function GradientMode() {
  const editing = useEditorStore((state) =>
    state.activeMode.kind === 'mask-gradient' ? state.gradientMaskEditing : null,
  )
  return editing && <MaskGradientEditor editing={editing} />
}

export default {
  kind: 'mask-gradient',
  Overlay: GradientMode,
  leave,
  handles: ['mask-gradient-', pressGrip],
} satisfies EditMode
