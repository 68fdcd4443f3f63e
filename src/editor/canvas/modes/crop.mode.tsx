import { useEffect } from 'react'
import { isInDialog, isEditableTarget, onKeys } from '../../../ui/keys/keyRouter.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { EditMode } from '../editModes.ts'
import { LayerFrames } from '../overlays/LayerFrames.tsx'
import { startCrop } from './cropDrag.ts'

const barPx = { length: 24, thickness: 8 }
const bars = [
  ['n', 0.5, 0],
  ['e', 1, 0.5],
  ['s', 0.5, 1],
  ['w', 0, 0.5],
] as const

const leave = () => useEditorStore.getState().exitActiveMode()

function CropHandles() {
  const id = useEditorStore(({ activeMode, layers }) =>
    activeMode.kind === 'crop' ? layers.find((layer) => layer.id === activeMode.layerId)?.id : undefined,
  )
  const isOpen = useEditorStore(({ activeMode }) => activeMode.kind === 'crop')
  useEffect(() => {
    // Its layer is gone, with another slide or an undone step.
    if (isOpen && !id) leave()
    if (!id) return
    return onKeys('overlay', ({ key, target }) => {
      if ((key !== 'Escape' && key !== 'Enter') || isEditableTarget(target) || isInDialog(target)) return false
      leave()
      return true
    })
  }, [id, isOpen])
  if (!id) return null
  return (
    <LayerFrames layerIds={[id]} mark="data-crop-frame" className="selection-box">
      {bars.map(([side, x, y]) => {
        const isUpright = side === 'e' || side === 'w'
        const width = isUpright ? barPx.thickness : barPx.length
        const height = isUpright ? barPx.length : barPx.thickness
        return (
          <div
            key={side}
            className="resize-handle"
            data-handle-id={`crop-${side}`}
            style={{
              position: 'absolute',
              width,
              height,
              left: `calc(${x * 100}% - ${width / 2}px)`,
              top: `calc(${y * 100}% - ${height / 2}px)`,
              cursor: isUpright ? 'ew-resize' : 'ns-resize',
            }}
          />
        )
      })}
    </LayerFrames>
  )
}

export default { kind: 'crop', Overlay: CropHandles, leave, handles: ['crop-', startCrop] } satisfies EditMode
