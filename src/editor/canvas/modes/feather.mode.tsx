import { cornersOf } from '../../../geometry/transform.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { EdgeFeather } from '../../../renderer/styles/edgeFeather.ts'
import type { EditMode } from '../editModes.ts'
import { dragInBox, type HandlePress } from '../handleDrag.ts'
import { Grip, Lines, pointList, useOverlaidLayer } from '../overlays/Grip.tsx'
import { fraction } from '../shapeHandles/shapeHandle.ts'
import { openLayerMode, useEndKeys, useModeLayer } from './useModeLayer.ts'

const FEATHER_MAX = 0.5
const cyan = '#22d3ee'
const edges = ['top', 'right', 'bottom', 'left'] as const
type Edge = (typeof edges)[number]
type Feather = Record<Edge, number>

const featherOf = ({ edgeFeather }: Layer): Feather => ({
  top: 0,
  right: 0,
  bottom: 0,
  left: 0,
  ...(edgeFeather as EdgeFeather),
})

/** With Shift at the press, all four edges take the dragged one's depth. */
const pressEdge: HandlePress = (input, press, edge) =>
  dragInBox(input, press, (layer, by) => {
    const [across, down] = [by.x / (layer.width || 1), by.y / (layer.height || 1)]
    const inwards = { top: down, right: -across, bottom: -down, left: across }[edge as Edge]
    const before = featherOf(layer)
    const depth = fraction(before[edge as Edge] + inwards, [0, FEATHER_MAX])
    const changed = press.shiftKey ? edges : [edge]
    return { edgeFeather: { ...before, ...Object.fromEntries(changed.map((one) => [one, depth])) } }
  })

const leave = () => openLayerMode('_featherEditLayerId', null)

function EdgeFeatherEditor({ layerId }: { layerId: string }) {
  const shown = useOverlaidLayer(layerId)
  useEndKeys(leave)
  if (!shown) return null
  const { layer, onStage } = shown
  const { width: w, height: h } = layer
  const feather = featherOf(layer)
  const corners = cornersOf({ x: 0, y: 0, width: w, height: h }).map(onStage)
  const along = (edge: Edge, share: number) => {
    const depth = edge === 'top' || edge === 'left' ? feather[edge] : 1 - feather[edge]
    return onStage(
      edge === 'top' || edge === 'bottom' ? { x: w * share, y: h * depth } : { x: w * depth, y: h * share },
    )
  }
  return (
    <div data-active-mode="edge-feather">
      <Lines>
        <polygon points={pointList(corners)} stroke={cyan} strokeWidth={2} strokeDasharray="6 4" />
        {edges.map(
          (edge) =>
            feather[edge] > 0 && (
              <polyline key={edge} points={pointList([along(edge, 0), along(edge, 1)])} stroke={cyan} opacity={0.5} />
            ),
        )}
      </Lines>
      {edges.map((edge) => (
        <Grip
          key={edge}
          id={`edge-feather-${edge}`}
          title="Drag inwards to soften this edge. With Shift, all four."
          at={along(edge, 0.5)}
          sizePx={14}
          look={{
            background: '#0b1220',
            border: `2px solid ${cyan}`,
            cursor: edge === 'top' || edge === 'bottom' ? 'ns-resize' : 'ew-resize',
          }}
        />
      ))}
    </div>
  )
}

function FeatherMode() {
  const layerId = useModeLayer('_featherEditLayerId')
  return layerId && <EdgeFeatherEditor layerId={layerId} />
}

export default { kind: 'edge-feather', Overlay: FeatherMode, handles: ['edge-feather-', pressEdge] } satisfies EditMode
