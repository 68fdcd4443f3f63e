import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { isActionLayer } from '../../../layers/actionLayers.ts'
import { isInEditMode } from '../handleDrag.ts'
import { envelopeOf } from '../modes/warpMesh.ts'
import { resizeHandles, turnCursor } from './handleLooks.ts'
import { LayerFrames } from './LayerFrames.tsx'

const resizePx = 10
const turnPx = 22
/** From the corner to the middle of the zone in which a drag turns the layer, along both axes. */
const turnOffsetPx = 14

const corners = resizeHandles.filter(([id]) => id.length === 2)

/** `size` pixels around a point of the box, moved out by `offset` pixels. */
const around = (x: number, y: number, size: number, offset = 0) => ({
  position: 'absolute' as const,
  width: size,
  height: size,
  left: `calc(${x * 100}% + ${(x * 2 - 1) * offset - size / 2}px)`,
  top: `calc(${y * 100}% + ${(y * 2 - 1) * offset - size / 2}px)`,
})

/** The one chosen layer, when it can be taken by its box. */
function heldId(state: EditorState): string | null {
  const { layers, selectedLayerIds, activeTool, interactionMode } = state
  const [id] = selectedLayerIds
  // Under any other tool a press there would begin something new.
  if (selectedLayerIds.length !== 1 || isInEditMode(state) || activeTool !== 'select') return null
  if (state.textEditTargetId === id || state.editingLayerIds.has(id!)) return null
  const layer = layers.find((one) => one.id === id)
  if (!layer || layer.type === 'adjustment' || layer.locked) return null
  return interactionMode === 'interact' && isActionLayer(layer) ? null : layer.id
}

/** Warped letters reach beyond their box, which is drawn dashed; an envelope of theirs has handles of its own. */
function warpOfText(layer: Layer | undefined): { hasWarp: boolean; hasEnvelope: boolean } {
  const warp = layer?.type === 'text' ? (layer.text?.['warp'] as object | undefined) : undefined
  return { hasWarp: Boolean(warp), hasEnvelope: envelopeOf(layer) !== null }
}

/** They only mark where a drag begins: the press goes on to the canvas, which reads the handle's id. */
export function TransformHandles() {
  const id = useEditorStore(heldId)
  const layer = useEditorStore((state) => state.layers.find((one) => one.id === id))
  if (!id) return null
  const { hasWarp, hasEnvelope } = warpOfText(layer)
  return (
    <LayerFrames layerIds={[id]} mark="data-transform-handles" {...(hasWarp && { className: 'warped' })}>
      {corners.map(([corner, x, y]) => (
        <div
          key={corner}
          data-handle-id={`rotate-${corner}`}
          style={{ ...around(x, y, turnPx, turnOffsetPx), cursor: turnCursor }}
        />
      ))}
      {(hasEnvelope ? [] : resizeHandles).map(([handle, x, y, cursor]) => (
        <div
          key={handle}
          className="resize-handle"
          data-handle-id={handle}
          style={{ ...around(x, y, resizePx), cursor }}
        />
      ))}
    </LayerFrames>
  )
}
