import Button from '@mui/material/Button'
import { evaluateMeshWarp } from '../../../geometry/warp.ts'
import { restWarpEnvelope } from '../../../geometry/warpEnvelope.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { EditMode } from '../editModes.ts'
import { isInEditMode, loneLayer } from '../handleDrag.ts'
import { BarBelow, Grip, Lines, pointList, useOverlaidLayer } from '../overlays/Grip.tsx'
import { envelopeOf, handlesOfCorner, pressMeshPoint } from './warpMesh.ts'

const violet = '#a855f7'
const thirds = [0, 1 / 3, 2 / 3, 1]
const samples = Array.from({ length: 17 }, (_, step) => step / 16)

const roles = [
  {
    points: [0, 3, 12, 15],
    sizePx: 11,
    title: 'Corner — drags its handles with it',
    look: { background: violet, borderRadius: 2 },
  },
  { points: Object.values(handlesOfCorner).flat(), sizePx: 9, title: 'Bezier handle', look: {} },
  { points: [5, 6, 9, 10], sizePx: 7, title: 'Interior point', look: {} },
]

function resetMesh({ id, text }: Layer): void {
  const state = useEditorStore.getState()
  state.updateLayer(id, { text: { ...text!, warp: { ...(text!['warp'] as object), envelope: [...restWarpEnvelope] } } })
  state.pushHistory(true)
}

function MeshWarpEditor({ layerId }: { layerId: string }) {
  const shown = useOverlaidLayer(layerId)
  const envelope = envelopeOf(shown?.layer)
  if (!shown || !envelope) return null
  const { layer, onStage } = shown
  const place = ([x, y]: number[]) => onStage({ x: x! * layer.width, y: y! * layer.height })
  const points = Array.from({ length: 16 }, (_, index) => place(envelope.slice(index * 2, index * 2 + 2)))
  const curve = (at: (along: number) => [u: number, v: number]) =>
    pointList(samples.map((along) => place(evaluateMeshWarp(envelope, ...at(along), [0, 0]))))
  return (
    <div data-active-mode="warp">
      <Lines>
        {thirds.map((share) => (
          <g key={share} stroke={violet} {...(share % 1 ? { opacity: 0.45 } : { strokeWidth: 1.5 })}>
            <polyline points={curve((along) => [along, share])} />
            <polyline points={curve((along) => [share, along])} />
          </g>
        ))}
        {Object.entries(handlesOfCorner).map(([corner, [one, other]]) => (
          <polyline
            key={corner}
            points={pointList([points[one!]!, points[Number(corner)]!, points[other!]!])}
            stroke={violet}
            opacity={0.8}
            strokeDasharray="3 2"
          />
        ))}
      </Lines>
      {roles.flatMap(({ points: indices, look, ...role }) =>
        indices.map((index) => (
          <Grip
            key={index}
            id={`warp-${index}`}
            at={points[index]!}
            {...role}
            look={{ background: '#0b1220', border: `2px solid ${violet}`, ...look }}
          />
        )),
      )}
      <BarBelow name="Mesh" points={points}>
        <Button size="small" color="inherit" onClick={() => resetMesh(layer)}>
          Reset mesh
        </Button>
      </BarBelow>
    </div>
  )
}

function WarpMode() {
  const layerId = useEditorStore((state) =>
    !isInEditMode(state) && envelopeOf(loneLayer(state)) ? loneLayer(state)!.id : null,
  )
  return layerId && <MeshWarpEditor layerId={layerId} />
}

export default { kind: 'warp', Overlay: WarpMode, handles: ['warp-', pressMeshPoint] } satisfies EditMode
