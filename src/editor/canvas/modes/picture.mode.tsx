import { useEffect, type CSSProperties } from 'react'
import { isInDialog, isEditableTarget, onKeys } from '../../../ui/keys/keyRouter.ts'
import type { Fill } from '../../../fills/fill.ts'
import { uncroppedBox } from '../../../geometry/contentFrame.ts'
import { appliedTransformPatch, type FillMaskEditingState } from '../../../hooks/editorStore/fillMaskEditing.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { getLayerFills } from '../../../layers/fillLists.ts'
import type { Layer } from '../../../layers/layer.ts'
import { layerFramePlacement } from '../layerFramePlacement.ts'
import { dragOverlay, type OverlayPatch } from '../dragOverlay.ts'
import type { EditMode } from '../editModes.ts'
import { resizeHandles, turnCursor } from '../overlays/handleLooks.ts'
import { drawnSize, startPicturePlacement } from './placePicture.ts'

const blue = '#2196f3'
const handlePx = 10
const turnPx = 24
const store = () => useEditorStore.getState()

const VideoPosterFrame = ({ src, posterTime, style }: { src: string; posterTime: number; style: CSSProperties }) => (
  <video src={`${src}#t=${posterTime}`} muted playsInline preload="metadata" style={style} />
)

/** A frame of a clip, or the picture: its parts outside the layer show faintly. */
function Medium({ layer, editing }: { layer: Layer; editing: FillMaskEditingState }) {
  const look = { position: 'absolute', inset: 0, width: '100%', height: '100%', opacity: 0.3 } as const
  const fill: Fill | undefined = getLayerFills(layer).find(({ id }) => id === editing.fillId)
  const fillEditMediaSource = fill?.video
  if (editing.mediaImage) return <img src={editing.mediaImage.src} alt="" draggable={false} style={look} />
  if (!fillEditMediaSource?.src) return null
  const { src, posterTime, startTime } = fillEditMediaSource
  return <VideoPosterFrame src={src} posterTime={posterTime ?? startTime ?? 0} style={look} />
}

/** The change shows on the slide at once, and is written when the mode ends. */
function useShownPlacement(layer: Layer | undefined, editing: FillMaskEditingState): void {
  useEffect(() => {
    if (!layer) return
    dragOverlay.replace(layer.id, appliedTransformPatch(layer, editing) as OverlayPatch)
    return () => dragOverlay.clear(layer.id)
  }, [layer, editing])
}

function useEndKeys(hasLayer: boolean): void {
  useEffect(() => {
    if (!hasLayer) return store().exitFillMaskEditMode(false)
    return onKeys('overlay', ({ key, target }) => {
      if ((key !== 'Escape' && key !== 'Enter') || isEditableTarget(target) || isInDialog(target)) return false
      store().exitFillMaskEditMode(key === 'Enter')
      return true
    })
  }, [hasLayer])
}

/** Places a picture inside its layer, while all of it can be seen. */
function FillTransformOverlay() {
  const editing = useEditorStore((state) => state.fillMaskEditingState)
  const layers = useEditorStore((state) => state.layers)
  const zoom = useEditorStore((state) => state.cameraZoom)
  const { transform, mediaDimensions: media } = editing
  const layer = layers.find(({ id }) => id === editing.layerId)
  useShownPlacement(layer, editing)
  useEndKeys(layer !== undefined)
  if (!layer || !media) return null
  const { width, height } = drawnSize(transform, media)
  const content = uncroppedBox(layer) ?? { x: 0, y: 0 }
  const place = {
    left: (content.x + transform.cx - width / 2) * zoom,
    top: (content.y + transform.cy - height / 2) * zoom,
    width: width * zoom,
    height: height * zoom,
    transform: `rotate(${transform.rotation ?? 0}deg)`,
  }
  const around = (x: number, y: number, size: number) => ({
    position: 'absolute' as const,
    width: size,
    height: size,
    left: `calc(${x * 100}% - ${size / 2}px)`,
    top: `calc(${y * 100}% - ${size / 2}px)`,
  })
  return (
    <div data-picture-placement="" style={{ position: 'absolute', ...layerFramePlacement(layer, layers, zoom) }}>
      <div style={{ position: 'absolute', inset: 0, outline: `1px solid ${blue}` }} />
      <div style={{ position: 'absolute', ...place }}>
        <Medium layer={layer} editing={editing} />
        <div
          data-handle-id="fill-mask-drag"
          style={{ position: 'absolute', inset: 0, outline: `2px dashed ${blue}`, cursor: 'move' }}
        />
        {resizeHandles
          .filter(([id]) => id.length === 2)
          .map(([id, x, y]) => (
            <div
              key={id}
              data-handle-id={`fill-mask-rot-${id}`}
              style={{ ...around(x, y, turnPx), cursor: turnCursor }}
            />
          ))}
        {resizeHandles.map(([id, x, y, cursor]) => (
          <div
            key={id}
            data-handle-id={`fill-mask-${id}`}
            style={{
              ...around(x, y, handlePx),
              boxSizing: 'border-box',
              background: '#ffffff',
              border: `1.5px solid ${blue}`,
              borderRadius: id.length === 2 ? 2 : '50%',
              cursor,
            }}
          />
        ))}
      </div>
    </div>
  )
}

function PictureMode() {
  const isOpen = useEditorStore((state) => state.fillMaskEditingState.isEditing)
  return isOpen && <FillTransformOverlay />
}

export default {
  kind: 'fill-mask-transform',
  Overlay: PictureMode,
  handles: ['fill-mask-', startPicturePlacement],
  leave: () => store().exitFillMaskEditMode(true),
} satisfies EditMode
