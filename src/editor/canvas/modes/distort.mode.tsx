import Button from '@mui/material/Button'
import { useState } from 'react'
import { distortCornerPoints, distortCornerValue, type Corner, type Distort } from '../../../geometry/distort.ts'
import { cornersOf } from '../../../geometry/transform.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { EditMode } from '../editModes.ts'
import { dragInBox, type HandlePress } from '../handleDrag.ts'
import { BarBelow, Grip, Lines, pointList, useOverlaidLayer } from '../overlays/Grip.tsx'
import { openLayerMode, useEndKeys, useModeLayer } from './useModeLayer.ts'

const amber = '#f59e0b'
const corners: readonly Corner[] = ['tl', 'tr', 'br', 'bl']
const store = () => useEditorStore.getState()

const quadOf = ({ distort, width, height }: Layer) =>
  distortCornerPoints(distort as Distort | undefined, width || 1, height || 1)

const pressCorner: HandlePress = (input, press, corner) =>
  dragInBox(input, press, (layer, by) => {
    const { x, y } = quadOf(layer)[corner as Corner]
    const value = distortCornerValue(
      corner as Corner,
      { x: x + by.x, y: y + by.y },
      layer.width || 1,
      layer.height || 1,
    )
    return { distort: { ...(layer.distort as Distort), [corner]: value } }
  })

const leave = () => openLayerMode('_distortEditLayerId', null)

function FreeDistortEditor({ layerId }: { layerId: string }) {
  const shown = useOverlaidLayer(layerId)
  const [atEntry] = useState(shown?.layer.distort)
  useEndKeys((key) => {
    if (key === 'Escape') {
      store().setLayerDistort(layerId, atEntry)
      store().pushHistory(true)
    }
    leave()
  })
  if (!shown) return null
  const { layer, onStage } = shown
  const points = corners.map((corner) => onStage(quadOf(layer)[corner]))
  const box = cornersOf({ x: 0, y: 0, width: layer.width, height: layer.height }).map(onStage)
  const look = { background: '#0b1220', border: `2px solid ${amber}`, borderRadius: 0, cursor: 'crosshair' }
  return (
    <div data-active-mode="free-distort">
      <Lines>
        <polygon points={pointList(box)} stroke={amber} opacity={0.3} strokeDasharray="4 4" />
        <polygon points={pointList(points)} stroke={amber} strokeWidth={2} />
      </Lines>
      {corners.map((corner, index) => (
        <Grip key={corner} id={`free-distort-${corner}`} at={points[index]!} sizePx={13} look={look} />
      ))}
      <BarBelow name="Free Distort" mode="free-distort" points={points}>
        <Button
          size="small"
          color="inherit"
          disabled={layer.distort === undefined}
          onClick={() => store().resetLayerDistort([layerId])}
        >
          Reset
        </Button>
        <Button
          size="small"
          variant="contained"
          onClick={leave}
          sx={{ my: 0.25, py: 0.25, bgcolor: amber, color: '#0b1220' }}
        >
          Done
        </Button>
      </BarBelow>
    </div>
  )
}

function DistortMode() {
  const layerId = useModeLayer('_distortEditLayerId')
  return layerId && <FreeDistortEditor key={layerId} layerId={layerId} />
}

export default { kind: 'distort', Overlay: DistortMode, handles: ['free-distort-', pressCorner] } satisfies EditMode
