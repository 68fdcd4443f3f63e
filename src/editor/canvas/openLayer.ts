import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Fill } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import { pixelSelectionStore } from './areas/pixelSelection.ts'
import { hasEditMode, openModeHandle } from './editModes.ts'
import { layerUnder, type CanvasInput } from './canvasInput.ts'
import { finishPenAtDoubleClick, isPenDrawing } from './tools/penTool.ts'

const state = () => useEditorStore.getState()
const isShown = ({ visible }: Fill) => visible !== false

/** Opens what a layer is made of; the first that it has wins. */
export function openLayer(layer: Layer): void {
  if (layer.type === 'text') return state().beginTextEdit(layer.id)
  if (openMedia(layer)) return
  if (layer.vector?.pathData && hasEditMode('path')) state().enterActiveMode('path', layer.id)
}

function openMedia(layer: Layer): boolean {
  const fills = layer.shape?.fills ?? layer.text?.fills ?? layer.vector?.fills ?? []
  const video = fills.find(
    (fill) => fill.type === 'video' && isShown(fill) && !fill.video?.source && !fill.video?.liveInput,
  )
  if (video && hasEditMode('trim')) {
    state().openTrimModal({ layerId: layer.id, fillId: video.id })
    return true
  }
  if (!hasEditMode('fill-mask-transform')) return false
  const at = fills.findIndex((fill) => (fill.type === 'image' || fill.type === 'video') && isShown(fill))
  const legacy = layer.shape?.['imageFill'] as { src?: string } | undefined
  if (at >= 0) state().enterFillEditMode(layer.id, at, fills[at]!.id)
  else if (legacy?.src) void state().enterFillEditModeLegacy(layer.id)
  return at >= 0 || Boolean(legacy?.src)
}

/** After a double-click. */
export function openUnderPointer(input: CanvasInput, event: MouseEvent): void {
  if (isPenDrawing()) return finishPenAtDoubleClick()
  if (pixelSelectionStore.getPolygon().length) return pixelSelectionStore.closePolygon()
  if (openModeHandle(state().activeMode.kind, event) || state().activeTool !== 'select') return
  const hit = layerUnder(input, event)
  if (!hit) return
  // The presses before it have chosen its group.
  state().selectLayer(hit.id, false, false)
  openLayer(hit)
}
