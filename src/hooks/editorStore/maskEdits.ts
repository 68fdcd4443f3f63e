import type { Layer } from '../../layers/layer.ts'
import type { LayerMask, MaskStroke, Size } from '../../layers/mask.ts'
import { getLayerContentFrame } from '../../geometry/contentFrame.ts'
import { isPaintableMask } from '../../layers/layerMasks.ts'
import { getActiveCanvasSize } from './canvasSize.ts'
import type { EditorGet, EditorSet } from './state.ts'
import { writeLayers, type LayerChange } from './write.ts'

export type NewStroke = Omit<MaskStroke, 'id' | 'timestamp'>

export const findLayer = (get: EditorGet, layerId: string): Layer | undefined =>
  get().layers.find((layer) => layer.id === layerId)

/** The size in which new strokes and gradients of a layer are recorded. */
export function contentSize(get: EditorGet, layer: Layer): Size {
  const { contentWidth: width, contentHeight: height } = getLayerContentFrame(layer, getActiveCanvasSize(get()))
  return { width, height }
}

/** A layer has either masks or no such field. */
export const masksPatch = (id: string, masks: LayerMask[]): LayerChange => ({
  kind: 'patch',
  id,
  patch: { masks: masks.length ? masks : undefined },
})

export function changeMasks(
  set: EditorSet,
  get: EditorGet,
  layerId: string,
  change: (masks: LayerMask[], layer: Layer) => LayerMask[],
): void {
  const layer = findLayer(get, layerId)
  if (!layer) return
  const before = layer.masks ?? []
  const after = change(before, layer)
  if (after !== before) writeLayers(set, get, masksPatch(layerId, after))
}

export function changeMask(
  set: EditorSet,
  get: EditorGet,
  layerId: string,
  maskId: string,
  change: (mask: LayerMask, layer: Layer) => LayerMask,
): void {
  changeMasks(set, get, layerId, (masks, layer) => {
    const index = masks.findIndex((mask) => mask.id === maskId)
    const after = index < 0 ? null : change(masks[index]!, layer)
    return after && after !== masks[index] ? masks.with(index, after) : masks
  })
}

/** Strokes that nothing would draw must not seem to be taken. */
export function appendStroke(
  set: EditorSet,
  get: EditorGet,
  place: { layerId: string; maskId: string; action: string },
  stroke: NewStroke,
  sourceOf: (mask: LayerMask, layer: Layer) => Partial<NonNullable<LayerMask['brushSource']>>,
): void {
  const { layerId, maskId, action } = place
  changeMask(set, get, layerId, maskId, (mask, layer) => {
    if (!isPaintableMask(mask)) {
      console.warn(
        `[maskSlice] ${action}: mask "${maskId}" is type "${mask.type}", which has no brush overlay in its composite path — stroke rejected, not silently dropped.`,
      )
      return mask
    }
    const timestamp = Date.now()
    const strokes = [...(mask.brushSource?.strokes ?? []), { ...stroke, id: `stroke_${timestamp}`, timestamp }]
    return { ...mask, brushSource: { ...sourceOf(mask, layer), strokes } as LayerMask['brushSource'] }
  })
}
